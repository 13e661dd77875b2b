#pragma once

#include <optional>

#include "Scripting/PackageScript.h"
#include "Utils/StringList.h"

namespace Tarvo {

// A script of an action type or of a property page. A copy of it is what one run needs.
class TKQUserScriptDef : public TPackageScript {
 public:
  // When there is a parameter of that name, it gets the type.
  void AddParam(const QString& name, TScriptParamType type = TScriptParamType::ptConst);
  void RemoveParamByName(const QString& name);

  // What makes a whole function or procedure of the code. Both are empty for a language without an engine.
  QString GetScriptHeader(const QString& language, const QString& methodPrefix = {}) const;
  QString GetScriptFooter(const QString& language) const;

  // Adds the syntax error, if there is one. Code that was valid once is not looked at again.
  void Validate(TStringList& messages, const QString& language);

 private:
  std::optional<QString> FValidCode;
};

// False, with a message, when the text does not compile. A language without an engine gives a message, too,
// but then the text counts as valid.
bool CheckDefinitionScript(const QString& name, const QString& text, const QString& language,
                           TStringList& messages);

}  // namespace Tarvo
