#pragma once

#include <chrono>

#include "Actions/Base.h"

namespace Tarvo {

// An error that ends a wait; its message is logged as it is. It may be empty.
class EWaitException : public EException {
 public:
  using EException::EException;
};

// Waits until a condition holds, which it asks for again and again. Then its children run; after a time-out
// they do not.
class TBaseWaitAction : public TKQAction {
 public:
  static void Describe(TClass<TBaseWaitAction, TKQAction>& c);
  TBaseWaitAction();

  bool GetTimedOut() const override { return FTimedOut; }
  void InitialiseScriptParams(const TBuildScript& script, TScriptParams& params) const override;

 protected:
  virtual void InitialiseWaitFunction() {}
  virtual bool ExecuteWaitFunction() = 0;  // whether the condition holds
  virtual void FinalizeWaitFunction() {}   // whenever the initialisation succeeded

  static QString DescribeElapsedTime(std::chrono::seconds time);  // "2 minutes"

  bool Execute() override;
  void GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) override;
  void AddActionScripts(TStringList& names) const override;

  bool FEnableTimeout = false, FFailIfTimedOut = true;
  quint32 FTimeout = 90, FPollInterval = 2;  // in seconds

 private:
  bool Attempt(const QString& frame, const std::function<void()>& work);
  std::chrono::seconds GetElapsedTime() const;
  bool WaitAndReport();
  bool WaitForCondition();
  bool HandleTimeOut();
  bool CallOnSucceeded();

  std::chrono::steady_clock::time_point FStartTime;
  bool FTimedOut = false;
};

}  // namespace Tarvo
