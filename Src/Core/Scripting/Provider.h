#pragma once

#include <functional>

#include "Scripting/Interfaces.h"
#include "Utils/Guarded.h"
#include "Utils/NameMap.h"

namespace Tarvo {

// Knows how to make an engine of each language.
class TKQScriptEngineProvider : public IKQScriptEngineProvider {
 public:
  using TFactory = std::function<std::shared_ptr<IKQActionScriptEngine>(TKQAction& action)>;

  void RegisterEngine(const QString& language, TFactory factory);  // the first one for a language stays
  std::shared_ptr<IKQActionScriptEngine> GetScriptEngine(const QString& language, TKQAction& action) override;

 private:
  TGuarded<TNameMap<TFactory>> FFactories;
};

TKQScriptEngineProvider& ScriptEngines();

}  // namespace Tarvo
