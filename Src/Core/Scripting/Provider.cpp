#include "Scripting/Provider.h"

#include "Utils/Exceptions.h"

namespace Tarvo {

void TKQScriptEngineProvider::RegisterEngine(const QString& language, TFactory factory) {
  FFactories.Lock()->emplace(language, std::move(factory));
}

std::shared_ptr<IKQActionScriptEngine> TKQScriptEngineProvider::GetScriptEngine(const QString& language,
                                                                                TKQAction& action) {
  TFactory factory;
  if (const TFactory* const found = FindName(*FFactories.Lock(), language)) factory = *found;
  if (!factory) throw EException(u"No script engine registered for language : "_s + language);
  auto engine = factory(action);
  if (!engine) throw EException(u"No script engine available for language : "_s + language);
  return engine;
}

TKQScriptEngineProvider& ScriptEngines() {
  static TKQScriptEngineProvider provider;
  return provider;
}

IKQScriptEngineProvider& ScriptEngineProvider() { return ScriptEngines(); }

}  // namespace Tarvo
