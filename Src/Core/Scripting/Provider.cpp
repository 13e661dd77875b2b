#include "Scripting/Provider.h"

#include <algorithm>

#include "Actions/ActionScript.h"
#include "Utils/Exceptions.h"
#include "Utils/StringList.h"

namespace Tarvo {

TStringList NamesOf(const TScriptParams& params, bool disguiseVarParams) {
  TStringList names;
  for (const TScriptParam& param : params)
    names.push_back(disguiseVarParams && param.ParamType == TScriptParamType::ptVar ? param.Name + u'_'
                                                                                    : param.Name);
  return names;
}

QString GenerateParameterString(const TStringList& params, const QString& separator) {
  TStringList names;
  for (const QString& param : params)
    names.push_back(param.startsWith(u'=') ? param : param.section(u'=', 0, 0));
  return names.Join(separator);
}

void TKQScriptEngineProvider::RegisterEngineClass(std::shared_ptr<const TKQScriptEngineClass> engineClass) {
  if (!GetEngineClass(engineClass->EngineLanguage())) FClasses.Lock()->push_back(std::move(engineClass));
}

std::shared_ptr<const TKQScriptEngineClass> TKQScriptEngineProvider::GetEngineClass(
    QStringView language) const {
  const auto classes = FClasses.Lock();
  for (const auto& engineClass : *classes)
    if (SameAscii(engineClass->EngineLanguage(), language)) return engineClass;
  return nullptr;
}

std::vector<QString> TKQScriptEngineProvider::GetLanguages() const {
  std::vector<QString> languages;
  const auto classes = FClasses.Lock();
  for (const auto& engineClass : *classes) languages.push_back(engineClass->EngineLanguage());
  return languages;
}

std::shared_ptr<IKQActionScriptEngine> TKQScriptEngineProvider::GetScriptEngine(const QString& language,
                                                                                TKQAction* action) {
  const auto engineClass = GetEngineClass(language);
  if (!engineClass) {
    const auto languages = GetLanguages();
    throw EException(Format(u"No script engine registered for language : %s. There are: %s", language,
                            TStringList(languages.begin(), languages.end()).Join(u", ")));
  }

  const auto use = [&] {
    const auto uses = FUses.Lock();
    return uses->insert(uses->end(), TUse{action, {}});
  }();
  std::shared_ptr<void> end(nullptr, [this, use](void*) { FUses.Lock()->erase(use); });
  auto engine = engineClass->Create(action, use->Stop.get_token());
  if (!engine) throw EException(u"No script engine available for language : "_s + language);
  IKQActionScriptEngine* const given = engine.get();
  return {given, [engine, end](IKQActionScriptEngine*) mutable {
            engine = nullptr;
            end = nullptr;
          }};
}

bool TKQScriptEngineProvider::IsScriptRunning(const TKQAction& action) const {
  const auto uses = FUses.Lock();
  return std::ranges::find(*uses, &action, &TUse::Action) != uses->end();
}

void TKQScriptEngineProvider::InterruptScripts(const TKQAction& action) {
  std::vector<std::stop_source> stops;
  {
    const auto uses = FUses.Lock();
    for (const TUse& use : *uses)
      if (use.Action == &action) stops.push_back(use.Stop);
  }
  for (std::stop_source& stop : stops) stop.request_stop();
}

TKQScriptEngineProvider& ScriptEngines() {
  static TKQScriptEngineProvider provider;
  return provider;
}

IKQScriptEngineProvider& ScriptEngineProvider() { return ScriptEngines(); }

}  // namespace Tarvo
