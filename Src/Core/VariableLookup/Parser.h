// Finds what a text refers to:
//
//   %NAME%  $(NAME)              the value of a variable
//   %!NAME%                      the same, without expanding the references in it
//   %Project.NAME%               a variable by its namespace
//   %NAME.SubString(1, %N%)%     a function of a value
//   %OR.Path%  %FILES.File(0)%   a member of an object; brackets do as well: File[0]
//   %%  $$(                      a percent sign, and "$("
//
// An argument is a word, a text in single or double quotes (\ keeps a quote or a backslash), references, or
// several of these in a row.
#pragma once

#include <functional>

#include "VariableLookup/Descriptor.h"
#include "Variables/Interfaces.h"

namespace Tarvo {

class IKQProject;

struct TReference;

struct TFunctionCall {
  std::shared_ptr<IDescriptor> Function;
  std::vector<std::vector<TReference>> Arguments;  // each in one or more pieces
};

// A part of the text, and what takes its place: the descriptor, else the variable, else a text.
struct TReference {
  qsizetype Begin = 0, End = 0;
  QString Text;
  std::shared_ptr<IVariable> Variable;
  bool ExpandValue = true;
  bool UseDefault = false;  // one of the environment, by its namespace: as the engine has found it
  std::shared_ptr<IDescriptor>
      Descriptor;                    // an object, a member of it, or a function of the variable's value
  std::vector<TFunctionCall> Calls;  // on the way to the descriptor
};

// An error ends the search, but not at once: the reference that has it takes up some text behind it too.
struct TParsedText {
  std::vector<TReference> References;
  std::vector<QString> Errors;
};

struct TExpressionExpanderOptions {
  bool IgnoreDollarExpressions = false;
  bool IgnorePercentExpressions = false;
};

// Where the parser looks names up. It reads no values.
struct TVariableLookupResolver {
  TVariableNamespace& VariableNamespace;
  IKQProject* Project = nullptr;  // without one, there are no objects
  // What the functions of a variable work on when their turn comes.
  std::function<TVariant(const IVariable& variable)> ReadVariable;
};

TParsedText ParseReferences(const QString& text, const TVariableLookupResolver& resolver,
                            const TExpressionExpanderOptions& options = {});

}  // namespace Tarvo
