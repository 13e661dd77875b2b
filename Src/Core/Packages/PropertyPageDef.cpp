#include "Packages/PropertyPageDef.h"

#include "Scripting/Provider.h"

namespace Tarvo {

namespace {

TKQUserScriptDef PageScript(const QString& name, TKQScriptType type, TPageOwner owner) {
  TKQUserScriptDef script;
  script.Name = name;
  script.Type = type;
  if (owner == TPageOwner::Action) script.AddParam(u"Action"_s);
  script.AddParam(u"Page"_s);
  script.AddParam(u"Properties"_s);
  if (owner == TPageOwner::Package) script.AddParam(u"Action"_s);
  return script;
}

}  // namespace

// Control events.

QString TKQUserActionControlEventDef::GetScriptHeader(const QString& language,
                                                      const QString& methodPrefix) const {
  const auto engine = ScriptEngines().GetEngineClass(language);
  return engine ? engine->GetActionDefScriptProcHeader(Name, methodPrefix, Parameters) : QString();
}

QString TKQUserActionControlEventDef::GetScriptFooter(const QString& language) const {
  const auto engine = ScriptEngines().GetEngineClass(language);
  return engine ? engine->GetScriptFooter() : QString();
}

void TKQUserActionControlEventDef::Validate(TStringList& messages, const QString& language) {
  if (FValidScript == Script) return;
  const QString text =
      GetScriptHeader(language, ControlName) + u"\r\n"_s + Script + u"\r\n"_s + GetScriptFooter(language);
  FValidScript.reset();
  if (language == u"PowerShell"_s || CheckDefinitionScript(ControlName + Name, text, language, messages))
    FValidScript = Script;
}

// Pages.

TKQUserActionPropertyPageDef::TKQUserActionPropertyPageDef(TPageOwner owner)
    : Owner(owner),
      ReadDataScript(PageScript(u"ReadData"_s, TKQScriptType::stProcedure, owner)),
      WriteDataScript(PageScript(u"WriteData"_s, TKQScriptType::stProcedure, owner)),
      ValidateScript(PageScript(u"Validate"_s, TKQScriptType::stFunction, owner)) {}

TKQUserActionControlEventDef& TKQUserActionPropertyPageDef::AddControlEvent(const QString& controlName,
                                                                            const QString& eventName,
                                                                            const QString& parameters) {
  TKQUserActionControlEventDef& event = ControlEvents.emplace_back();
  event.Name = eventName;
  event.ControlName = controlName;
  event.Parameters.SetDelimitedText(parameters);
  return event;
}

TKQUserActionControlEventDef* TKQUserActionPropertyPageDef::FindControlEvent(QStringView eventName) {
  const auto found = std::ranges::find_if(
      ControlEvents, [eventName](const auto& event) { return SameAscii(event.Name, eventName); });
  return found == ControlEvents.end() ? nullptr : &*found;
}

void TKQUserActionPropertyPageDef::RenameControls(const TStringList& names) {
  for (const QString& line : names)
    for (TKQUserActionControlEventDef& event : ControlEvents)
      if (event.ControlName == line.section(u'=', 0, 0)) event.ControlName = line.section(u'=', 1);
}

void TKQUserActionPropertyPageDef::Validate(TStringList& messages, const QString& actionLanguage) {
  if (IsSharedPageProxy()) return;
  const QString& language = HasLanguage() ? ScriptLanguage : actionLanguage;
  if (Trim(Name).isEmpty()) messages.push_back(u"Property Page name is blank"_s);
  for (TKQUserScriptDef* const script : {&ReadDataScript, &WriteDataScript, &ValidateScript})
    script->Validate(messages, language);
  for (TKQUserActionControlEventDef& event : ControlEvents) event.Validate(messages, language);
}

}  // namespace Tarvo
