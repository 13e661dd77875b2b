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
  bool UseDefault = false;  // a variable of the environment, named with its namespace, has its first value
  // An object, a member of it, or a function of the variable's value; and the functions on the way there.
  std::shared_ptr<IDescriptor> Descriptor;
  std::vector<TFunctionCall> Calls;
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
