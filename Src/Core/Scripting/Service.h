#pragma once

#include <vector>

#include "Scripting/Interfaces.h"
#include "Utils/Guarded.h"
#include "Utils/NameMap.h"

namespace Tarvo {

class TCoreScriptingService : public ICoreScriptingService {
 public:
  struct TNames {
    TNameMap<TVariant> Constants;
    TNameMap<std::shared_ptr<IDispatch>> GlobalObjects;
    std::vector<std::shared_ptr<IDispatch>> GlobalWrappers;  // in the order of registration
  };

  void RegisterConstant(const QString& name, const TVariant& value) override;
  void RegisterGlobalObject(const QString& name, const std::shared_ptr<IDispatch>& object) override;
  void RegisterGlobalWrapper(const std::shared_ptr<IDispatch>& functions) override;

  // As they are registered now. A script that runs keeps the names that it began with.
  std::shared_ptr<const TNames> GetNames() const;

 private:
  struct TState {
    TNames Names;
    mutable std::shared_ptr<const TNames> Copy;  // none after a change
  };

  TGuarded<TState> FState;
};

TCoreScriptingService& ScriptNames();

}  // namespace Tarvo
