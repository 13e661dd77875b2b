#include "Packages/ActionDef.h"

#include <set>
#include <span>

#include "Actions/DefaultActionScripts.h"
#include "Packages/PackageDef.h"
#include "Scripting/Provider.h"
#include "Utils/Host.h"
#include "Utils/Strings.h"

namespace Tarvo {

namespace {

using enum TKQScriptType;

// The script of one event, with its parameters; "&" precedes those that the script may set.
struct TEvent {
  QStringView Name;
  TKQScriptType Type;
  QStringView Parameters;
};

constexpr TEvent StandardEvents[] = {{u"OnExecute", stFunction, u"Context"},
                                     {u"OnValidate", stFunction, u"Context"},
                                     {u"OnLoaded", stProcedure, u"Context"},
                                     {u"OnPropertiesChanged", stProcedure, u"Context"},
                                     {u"OnRenameVariables", stProcedure, u"Properties List"}};

constexpr TEvent ProgramEvents[] = {{u"OnValidate", stFunction, u"Context"},
                                    {u"GetExecutablePath", stFunction, u"Context"},
                                    {u"GetStartDir", stFunction, u"Context"},
                                    {u"GetEnvironmentBlock", stFunction, u"Context EnvironmentBlock"},
                                    {u"GetCommandLine", stFunction, u"Context CommandLine"},
                                    {u"BeforeExecute", stFunction,
                                     u"Context CommandLine &RedirectStdOut &RedirectStdErr &LiveCapture "
                                     u"&HideWindow &WaitForCompletion"},
                                    {u"OnInterpretResult", stFunction, u"Context iRes"},
                                    {u"OnSuccess", stFunction, u"Context iRes"},
                                    {u"OnFailure", stFunction, u"Context iRes"},
                                    {u"OnStdOut", stProcedure, u"Context Data"},
                                    {u"OnStdErr", stProcedure, u"Context Data"},
                                    {u"OnLoaded", stProcedure, u"Context"},
                                    {u"OnPropertiesChanged", stProcedure, u"Context"},
                                    {u"OnRenameVariables", stProcedure, u"Properties List"}};

constexpr TEvent IteratorEvents[] = {
    {u"OnValidate", stFunction, u"Context"},
    {u"OnInitialiseIterator", stFunction, u"Context IteratorList"},
    {u"OnGetCurrentValue", stFunction, u"Context IteratorList CurrentIteration"},
    {u"IsVariableCompulsory", stFunction, u"Context"},
    {u"OnLoaded", stProcedure, u"Context"},
    {u"OnPropertiesChanged", stProcedure, u"Context"},
    {u"OnRenameVariables", stProcedure, u"Properties List"}};

std::span<const TEvent> EventsOf(TKQUserActionBaseType type) {
  switch (type) {
    case TKQUserActionBaseType::ExecuteProgramAction:
      return ProgramEvents;
    case TKQUserActionBaseType::IteratorAction:
      return IteratorEvents;
    case TKQUserActionBaseType::StandardAction:
    case TKQUserActionBaseType::DecisionAction:
      break;
  }
  return StandardEvents;
}

void AddParameters(TKQUserScriptDef& script, const TEvent& event) {
  for (const QStringView name : event.Parameters.split(u' ')) {
    const bool isVar = name.startsWith(u'&');
    script.AddParam(name.sliced(isVar).toString(),
                    isVar ? TScriptParamType::ptVar : TScriptParamType::ptConst);
  }
}

TKQUserScriptDef CommonScript(const QString& language) {
  const auto engine = ScriptEngines().GetEngineClass(language);
  TKQUserScriptDef script;
  script.Name = u"CommonScript"_s;
  script.Type = stStandalone;
  script.Code = (engine ? engine->GetCommentToken() : u"#"_s) +
                u"Any script in here is available to the other script events for this action"_s;
  if (language == u"PowerShell"_s) script.Code += u", however not the UI events!"_s;
  return script;
}

// Where a new action shows the value of a property that has no default.
QString BlankValue(TKQUserActionPropertyType type) {
  switch (type) {
    case TKQUserActionPropertyType::ptInteger:
      return u"0"_s;
    case TKQUserActionPropertyType::ptBoolean:
      return u"False"_s;
    case TKQUserActionPropertyType::ptDateTime:
      return DateTimeToText({});
    case TKQUserActionPropertyType::ptDouble:
      return u"0.0"_s;
    case TKQUserActionPropertyType::ptString:
    case TKQUserActionPropertyType::ptStrings:
      break;
  }
  return {};
}

bool IsScripted(TKQUserActionImplType type) {
  return type == TKQUserActionImplType::atScript || type == TKQUserActionImplType::atRuntimeScript;
}

}  // namespace

TKQUserActionDef::TKQUserActionDef(const QString& fileName) : FileName(fileName) { ResetScripts(); }

void TKQUserActionDef::NewActionID() { ActionID = NewGUIDString(); }

// Scripts.

void TKQUserActionDef::SetActionImplType(TKQUserActionImplType type) {
  if (type == ActionImplType) return;
  ActionImplType = type;
  if (!IsScripted(type)) Scripts.clear();
}

void TKQUserActionDef::SetBaseType(TKQUserActionBaseType type) {
  if (type == BaseType && !Scripts.empty()) return;
  BaseType = type;
  ResetScripts();
}

void TKQUserActionDef::MergeScripts(std::vector<TKQUserScriptDef> stored) {
  const std::span<const TEvent> events = EventsOf(BaseType);
  const QString baseType = EnumInfo<TKQUserActionBaseType>().GetValueName(int(BaseType));
  Scripts.clear();
  if (IsScripted(ActionImplType)) {
    for (const TEvent& event : events) {
      TKQUserScriptDef& script = Scripts.emplace_back();
      script.Name = event.Name.toString();
      script.Type = event.Type;
      AddParameters(script, event);
      if (std::ranges::find(stored, script.Name, &TKQUserScriptDef::Name) == stored.end())
        script.Code = GetDefaultActionScript(ScriptLanguage, baseType, script.Name);
    }
  }
  Scripts.push_back(CommonScript(ScriptLanguage));

  std::set<QString> names;
  for (TKQUserScriptDef& script : stored) {
    if (!names.insert(script.Name).second)
      Losses.push_back(Format(u"has two scripts %s, of which only the last one counts", script.Name));
    const auto known = std::ranges::find(Scripts, script.Name, &TKQUserScriptDef::Name);
    if (known != Scripts.end()) {
      known->Code = script.Code;
      continue;
    }
    for (const TEvent& event : events)
      if (SameAscii(event.Name, script.Name)) AddParameters(script, event);
    if (script.Type != stStandalone && !Trim(script.Code).isEmpty())  // such as OnStdout
      Losses.push_back(Format(IsScripted(ActionImplType)
                                  ? u"has no event %s, so that script never runs"
                                  : u"is not of the type Script, so its script %s never runs",
                              script.Name));
    Scripts.push_back(std::move(script));
  }
}

QString TKQUserActionDef::GetStandaloneScriptText() const {
  TStringList texts;
  for (const TKQUserScriptDef& script : Scripts)
    if (script.Type == stStandalone) texts.push_back(script.Code);
  return texts.Join(u"\r\n");
}

QString TKQUserActionDef::GetUIScriptLanguage() const {
  const bool hasOwn = ActionImplType != TKQUserActionImplType::atScript;
  const bool isOptional = !IsScripted(ActionImplType) && UIScriptLanguage.isEmpty();
  return hasOwn && !isOptional ? UIScriptLanguage : ScriptLanguage;
}

void TKQUserActionDef::SetUIScriptLanguage(const QString& language) {
  (ActionImplType == TKQUserActionImplType::atScript ? ScriptLanguage : UIScriptLanguage) = language;
}

// Pages and texts.

void TKQUserActionDef::ResolveSharedPageProxies(const TKQUserActionPackageDef& package) {
  for (TKQUserActionPropertyPageDef& page : PropertyPages)
    if (page.IsSharedPageProxy())
      if (const auto* const shared = package.SharedPages.Find(page.Name)) page = *shared;
}

QString TKQUserActionDef::GetFormattedDescription() const {
  if (DescriptionFormat.isEmpty()) return Name;
  QString text = FastReplace(DescriptionFormat, u"{Action Name}", Name, false);
  for (const TKQUserActionPropertyDef& property : Properties) {
    const QString& value = property.DefaultValue;
    text = FastReplace(text, u'{' + property.Name + u'}',
                       value.isEmpty() ? BlankValue(property.PropertyType) : value, false);
  }
  return text.replace(u"\r\n"_s, u" "_s);
}

// Validation.

void TKQUserActionDef::Validate(TStringList& messages) {
  if (Trim(Name).isEmpty()) messages.push_back(u"Action name is blank"_s);
  if (ActionID.isEmpty()) messages.push_back(u"Action ID is blank"_s);
  Properties.Validate(messages, u"Duplicate property name: "_s);
  Events.Validate(messages, u"Duplicate event name: "_s);
  if (ActionImplType == TKQUserActionImplType::atDotNet && !PropertyPageFactory.isEmpty() &&
      !PropertyPages.empty())
    messages.push_back(
        u"Property pages cannot be loaded from both a Property Page Factory Class and also from Kitforge."_s);
  ValidateDescriptionFormat(messages);
  PropertyPages.Validate(messages, u"Duplicate property page name: "_s, GetUIScriptLanguage());
  for (TKQUserScriptDef& script : Scripts) script.Validate(messages, ScriptLanguage);
}

void TKQUserActionDef::ValidateDescriptionFormat(TStringList& messages) const {
  for (qsizetype start = 0; (start = DescriptionFormat.indexOf(u'{', start)) >= 0;) {
    ++start;
    if (DescriptionFormat.mid(start, 1) == u"?") continue;
    const qsizetype end = DescriptionFormat.indexOf(u'}', start);
    if (end < 0) {
      messages.push_back(u"Unterminated property name in Format string : "_s + DescriptionFormat.mid(start));
      return;
    }
    const QString name = DescriptionFormat.mid(start, end - start);
    if (!SameAscii(name, u"Action Name") && !Properties.Find(name))
      messages.push_back(u"Property not found from format string : "_s + name);
    start = end + 1;
  }
}

}  // namespace Tarvo
