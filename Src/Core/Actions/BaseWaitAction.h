#pragma once

#include <chrono>

#include "Actions/Base.h"

namespace Tarvo {

// Waits until a condition holds, which it asks for again and again. Then its children run; after a time-out
// they do not.
class TBaseWaitAction : public TKQAction {
 public:
  static void Describe(TClass<TBaseWaitAction, TKQAction>& c);
  TBaseWaitAction();

  bool GetTimedOut() const override { return FTimedOut; }

 protected:
  virtual void InitialiseWaitFunction() {}
  virtual bool ExecuteWaitFunction() = 0;  // whether the condition holds
  virtual void FinalizeWaitFunction() {}   // whenever the initialisation succeeded

  static QString DescribeElapsedTime(std::chrono::seconds time);  // "2 minutes"

  bool Execute() override;
  void GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) override;

  bool FEnableTimeout = false, FFailIfTimedOut = true;
  quint32 FTimeout = 90, FPollInterval = 2;  // in seconds

 private:
  std::chrono::seconds GetElapsedTime() const;
  bool WaitAndReport();
  bool WaitForCondition();
  bool HandleTimeOut();
  bool CallOnSucceeded();

  std::chrono::steady_clock::time_point FStartTime;
  bool FTimedOut = false;
};

}  // namespace Tarvo
