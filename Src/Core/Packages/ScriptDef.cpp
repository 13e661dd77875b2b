#include "Packages/ScriptDef.h"

#include "Scripting/Provider.h"

namespace Tarvo {

void TKQUserScriptDef::AddParam(const QString& name, TScriptParamType type) {
  if (TScriptParam* const known = Params.FindByName(name))
    known->ParamType = type;
  else
    Params.push_back({name, type});
}

void TKQUserScriptDef::RemoveParamByName(const QString& name) {
  std::erase_if(Params, [&name](const TScriptParam& param) { return SameAscii(param.Name, name); });
}

QString TKQUserScriptDef::GetScriptHeader(const QString& language, const QString& methodPrefix) const {
  const auto engine = ScriptEngines().GetEngineClass(language);
  if (!engine || Type == TKQScriptType::stStandalone) return {};
  TStringList names;
  for (const TScriptParam& param : Params) names.push_back(param.Name);
  return Type == TKQScriptType::stFunction
             ? engine->GetActionDefScriptFunctionHeader(Name, methodPrefix, names)
             : engine->GetActionDefScriptProcHeader(Name, methodPrefix, names);
}

QString TKQUserScriptDef::GetScriptFooter(const QString& language) const {
  const auto engine = ScriptEngines().GetEngineClass(language);
  if (!engine || Type == TKQScriptType::stStandalone) return {};
  return Type == TKQScriptType::stFunction ? engine->GetScriptFunctionFooter() : engine->GetScriptFooter();
}

void TKQUserScriptDef::Validate(TStringList& messages, const QString& language) {
  if (FValidCode == Code) return;
  const QString text = GetScriptHeader(language) + u"\r\n"_s + Code + u"\r\n"_s + GetScriptFooter(language);
  FValidCode.reset();
  if (CheckDefinitionScript(Name, text, language, messages)) FValidCode = Code;
}

bool CheckDefinitionScript(const QString& name, const QString& text, const QString& language,
                           TStringList& messages) {
  if (text.isEmpty()) return true;
  std::shared_ptr<IKQActionScriptEngine> engine;
  try {
    engine = ScriptEngineProvider().GetScriptEngine(language, nullptr);
  } catch (const EException& error) {
    messages.push_back(error.GetMessage());
    return true;
  }
  engine->SetDisableDebugger(true);
  const std::optional<TScriptSyntaxError> error = engine->CheckScriptSyntax(text);
  if (error)
    messages.push_back(Format(u"%s script error at line %d, char %d: %s", name, error->Line, error->Character,
                              error->Message));
  return !error;
}

}  // namespace Tarvo
