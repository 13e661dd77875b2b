#pragma once

#include "PlugIns/CDBurner/BaseAction.h"

namespace Tarvo {

enum class TCheckDiscActionType {
  cdatNothing,
  cdatEject,
  cdatLoad,
  cdatWait5sec,
  cdatWait10sec,
  cdatWait30sec,
  cdatWait60sec,
  cdatCheckDiscReady_Fail,
  cdatCheckDiscReady_NoFail
};

// Prepares a drive for burning, in up to eight steps. As soon as a disc is found, the others are left out.
class TKQCDCheckReadyAction : public TKQCDBurnerBaseAction {
 public:
  static void Describe(TClass<TKQCDCheckReadyAction, TKQCDBurnerBaseAction>& c);

 protected:
  bool DoAction() override;

 private:
  enum class TWotToDoNext { wtStopWithError, wtDoNextSubAct, wtSkipRestWithSuccess };

  TWotToDoNext DoAnAction(TCheckDiscActionType type);
  TWotToDoNext Pause(int seconds);
  TWotToDoNext Move(void (IRecorder::*move)(), const QString& done, const QString& failed);
  bool CheckIfReady(std::chrono::seconds timeOut);

  TCheckDiscActionType FAction1 = {}, FAction2 = {}, FAction3 = {}, FAction4 = {};
  TCheckDiscActionType FAction5 = {}, FAction6 = {}, FAction7 = {}, FAction8 = {};
};

class TKQCDEraseCDRWAction : public TKQCDBurnerBaseAction {
 public:
  static void Describe(TClass<TKQCDEraseCDRWAction, TKQCDBurnerBaseAction>& c);
  TKQCDEraseCDRWAction() { SetCanTerminate(false); }

 protected:
  bool DoAction() override;

 private:
  bool FQuickErase = false;
};

}  // namespace Tarvo
