#pragma once

#include "Actions/Facets.h"
#include "BuiltIn/ObjectActions.h"
#include "ProjectObjects/ListObject.h"

namespace Tarvo {

// Takes the items of a stack or queue one by one, until there is none or an Exit Loop ends it, and runs its
// children with each. They may push further ones. Should they define the name anew, the loop keeps its list.
class TStackQueueIteratorAction : public TObjectAction<TKQListObject>,
                                  public IKQActionNeedsRuntimeReset,
                                  public IKQIteratorAction {
 public:
  static void Describe(TClass<TStackQueueIteratorAction, TKQAction>& c);

  QString GetFormattedDescription() const override;
  void ExitLoop() override { FIsInTurn = false; }
  bool IsLoopAction() const override { return true; }
  void Reset() override;

 protected:
  bool Execute() override;
  void AfterExecute(bool result) override;
  void GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) override;

 private:
  bool TakeItem();

  QString FKQVariable;
  bool FExpandVariables = false, FVariableNotCompulsory = false, FFailIfNoIterations = false;

  std::shared_ptr<TKQListObject> FList;  // as long as the loop lasts
  std::optional<TMarkedText> FItem;      // of this attempt
  bool FIsInTurn = false;                // the children run with an item
  int FIterationCount = 0;
};

}  // namespace Tarvo
