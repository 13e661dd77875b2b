// An engine of one action: what tests run actions in.
#pragma once

#include "Actions/ActionScript.h"
#include "Actions/Root.h"
#include "Support.h"
#include "Utils/Objects/Rtti.h"
#include "Utils/Secrets.h"
#include "Variables/Namespace.h"

namespace Tarvo {

// Writes down what the actions send, each as one line, and lets a function stand for their scripts.
class TTestContext : public IKQActionContext {
 public:
  std::vector<QString> GetLog() const { return FLog.Get(); }
  std::function<bool(TScriptCall& call)> OnScript;

  void SendMessage(const TKQAction&, const QString& text, TStatusTag tag) override {
    Add(EnumName(tag) + u": "_s + text);
  }
  void SendProgress(const TKQAction&, const QString& text, int percent) override {
    FProgress.Lock()->push_back(text + u' ' + QString::number(percent));
  }
  std::vector<QString> GetProgress() const { return FProgress.Get(); }

  void SendMetricInt(const TKQAction&, const QString& category, const QString& name, int value,
                     bool singleton) override {
    Add(Format(u"%s %s %s %d", singleton ? u"singleton" : u"metric", category, name, value));
  }
  void SendMetricString(const TKQAction&, const QString& category, const QString& name, const QString& value,
                        bool singleton) override {
    Add(Format(u"%s %s %s '%s'", singleton ? u"singleton" : u"metric", category, name, value));
  }
  void SendStartMessageGroup(const TKQAction&, const QString& name, TMessageGroupType,
                             TStatusTag tag) override {
    Add(u"{ "_s + name + u' ' + EnumName(tag));
  }
  void SendEndMessageGroup(const TKQAction&, TStatusTag tag) override { Add(u"} "_s + EnumName(tag)); }
  void SendActionGroupEndMessage(const TKQAction&, bool) override {}
  void SendActionPausingMessage(const TKQAction&) override { Add(u"pausing"_s); }
  void SendActionContinuingMessage(const TKQAction&) override { Add(u"continuing"_s); }
  void SendSetActionLogTitleMessage(const TKQAction&, const QString& title) override {
    Add(u"title "_s + title);
  }
  void SendSetLogTitleMessage(const QString&) override {}
  void SendExportLogMessage() override {}

  bool ExecuteScript(TScriptCall& call) override { return OnScript && OnScript(call); }
  void Synchronize(const std::function<void()>& method) override { method(); }

  std::shared_ptr<IKQProject> GetProject() const override { return nullptr; }
  std::shared_ptr<IKQApplicationInstance> GetApplicationInstance() const override { return nullptr; }
  std::shared_ptr<ITarget> GetCurrentActionList() const override { return nullptr; }
  std::shared_ptr<TProjectRun> GetRun() const override { return nullptr; }
  bool GetIsStopped() const override { return false; }
  void AddSecret(const QString& secret) override { FSecrets.Lock()->Add(secret); }
  bool HoldsSecret(const QString& text) const override { return FSecrets.Lock()->Mask(text) != text; }
  void CanTerminateChanged() override {}
  bool GetIsAsync() const override { return false; }
  bool GetEnableBreakPoints() const override { return false; }
  bool GetScriptDebuggerEnable() const override { return false; }
  bool GetExceptionOccurred() const override { return false; }
  bool GetBuildStopped() const override { return false; }
  bool GetBuildStoppedResult() const override { return true; }
  int GetCallDepth() const override { return 0; }

 private:
  void Add(const QString& line) { FLog.Lock()->push_back(FSecrets.Lock()->Mask(line)); }

  TGuarded<TSecrets> FSecrets;
  TGuarded<std::vector<QString>> FLog, FProgress;
};

// An action that does what a test says.
class TTestAction : public TKQAction {
 public:
  std::function<bool(TTestAction& action)> OnExecute = [](TTestAction&) { return true; };
  std::function<void(TKQNextActionSourceState state, TKQNextAction& next)> OnNextAction;

  using TKQAction::SetCanTerminate;

 protected:
  bool Execute() override { return OnExecute(*this); }
  void GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) override {
    if (OnNextAction) OnNextAction(state, next);
  }
};

// An action list with variables, and a context to run its actions in.
class TTestList {
 public:
  TTestList() { Root->SetVariableNameSpace(Variables); }

  template <std::derived_from<TKQAction> T>
  std::shared_ptr<T> Add(const std::shared_ptr<TKQAction>& parent = nullptr) {
    const auto action = New<T>();
    action->SetParent(parent ? parent : Root);
    return action;
  }
  bool Run(TKQAction& action) {
    action.StartAction(Context);
    const bool result = action.DoExecute();
    action.EndAction();
    return result;
  }

  // All of them, from the first one on. False after a failure, which ends the list.
  bool RunAll() {
    for (auto action = Root->GetFirstExecutableChildAction(); action;) {
      action->StartAction(Context);
      const bool result = action->DoExecute() || action->GetIgnoreFailure();
      const auto next = result ? action->GetNextAction(Context, *action) : nullptr;
      action->EndAction();
      if (!result) return false;
      action = next;
    }
    return true;
  }

  const std::shared_ptr<TVariableNamespace> Variables = New<TVariableNamespace>();
  const std::shared_ptr<TRootAction> Root = New<TRootAction>();
  const std::shared_ptr<TTestContext> Context = std::make_shared<TTestContext>();
};

inline void Set(TObject& object, QStringView property, const QString& text) {
  SetPropAsString(object, object.GetClass().FindProperty(property), text);
}

}  // namespace Tarvo
