#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// The invisible top of an action list. It holds the list's variables for all actions below it.
class TRootAction : public TKQAction {
 public:
  static void Describe(TClass<TRootAction, TKQAction>& c);

  // The project's variables count as long as there is none here. Groups with variables of their own are
  // linked to the new one.
  void SetVariableNameSpace(const std::shared_ptr<TVariableNamespace>& value);
  std::shared_ptr<TVariableNamespace> GetVariableNameSpace() const override;

 protected:
  bool Execute() override { return false; }

 private:
  std::weak_ptr<TVariableNamespace> FVariableNamespace;
};

}  // namespace Tarvo
