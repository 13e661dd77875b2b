#pragma once

#include "Packages/UserActions/ActionInfo.h"
#include "Packages/UserActions/ScriptObjects.h"
#include "Process/Process.h"
#include "Scripting/DotNet/AssemblyCache.h"

namespace Tarvo {

class IKQDotNetBackedAction {
 public:
  virtual ~IKQDotNetBackedAction() = default;
  virtual QString GetBackingAssemblyName() const = 0;  // of its file, or its full name
  virtual QString GetBackingClassName() const = 0;     // with its namespace
  virtual std::shared_ptr<IManagedObject>
  GetActionObject() = 0;  // none when there is no such assembly or class
};

// Takes part in an exchange of messages between managed objects.
class IKQActionMailbox {
 public:
  using TOnMailReceivedWithAction = std::function<void(const TVariant& message, TKQAction& action)>;

  virtual ~IKQActionMailbox() = default;
  virtual void SendToAll(const TVariant& message) = 0;
  // Gets what the managed object posts.
  virtual void SetOnReceivedActionMail(TOnMailReceivedWithAction handler) = 0;
};

// The base of compiled action types whose work a class of a .NET assembly does. A derived class names both,
// and describes properties of its own, which the managed object finds in the PropertyStore of its contexts:
//
//   class TGreetAction : public TKQDotNetBackedAction {
//    public:
//     static void Describe(TClass<TGreetAction, TKQDotNetBackedAction>& c) {
//       c.StoredAs("action.greet").Title("Greet");
//       c.Property("Greeting", &TGreetAction::FGreeting);
//     }
//     QString GetBackingAssemblyName() const override { return u"Greetings.dll"_s; }
//     QString GetBackingClassName() const override { return u"Greetings.Greet"_s; }
//
// One managed object serves an action from its first use until the assemblies are unloaded.
class TKQDotNetBackedAction : public TKQAction,
                              public IKQDotNetBackedAction,
                              public IKQActionMailbox,
                              public TActionValidation,
                              public IHasPropertyStore,
                              public IHasEnvironmentBlock,
                              public IKQTimeoutAction,
                              public IKQActionNeedsRuntimeReset,
                              public IActionRenameVariableReferences,
                              public IAppDomainUnloadNotify,
                              public IStdIOCallback {
 public:
  static void Describe(TClass<TKQDotNetBackedAction, TKQAction>&) {}
  TKQDotNetBackedAction();
  ~TKQDotNetBackedAction() override;
  void AfterConstruction() override;

  std::shared_ptr<IManagedObject> GetActionObject() override;
  void NotifyUnloadPending() override;
  std::shared_ptr<TPropertyStore> GetPropertyStore() const override { return FPropertyStore; }
  std::shared_ptr<TCustomEnvironmentBlock> GetEnvironmentBlock() override { return nullptr; }

  QString GetFormattedDescription() const override;
  bool GetCanTimeout() const override { return FCanTimeout; }
  bool CanImpersonateUser() const override { return FCanImpersonateUser; }
  QString GetQuickHelpFilename() const override;
  int GetHelpTopicID() const override;

  bool GetEnableTimeout() const override { return FEnableTimeout && GetCanTimeout(); }
  void SetEnableTimeout(bool enable) override { FEnableTimeout = enable; }
  int GetTimeoutLength() const override { return FTimeoutLength; }
  void SetTimeoutLength(int minutes) override { FTimeoutLength = minutes; }

  void Loaded() override;
  void Updated() override;
  void TerminateAction() override;
  void Reset() override {}
  void RenameVariableReference(const TStringList& names) override;

  void SendToAll(const TVariant& message) override;
  void SetOnReceivedActionMail(TOnMailReceivedWithAction handler) override;

  // Lines of programs that a derived class runs: kept, or given to the managed object at once.
  void OnStdOutData(TKQProcess& process, const QString& text) override;
  void OnStdErrData(TKQProcess& process, const QString& text) override;

 protected:
  bool Execute() override;
  bool Validate(TKQActionValidationError& error) override;
  void SetTimeoutOptions(TKQProcess& process) const;

  // For derived classes.
  QString FQuickHelpFilename, FDescriptionFormat;
  int FHelpTopicID = -1;
  bool FCanTimeout = false, FCanImpersonateUser = false, FTerminateOnTimeout = true;
  bool FLiveCapture = false;  // the managed object is an ICustomExecuteAction that wants the lines
  TGuarded<TStringList> FOutput;

 private:
  class TMailbox;
  struct TCurrent {
    std::shared_ptr<IManagedObject> Object;  // while Execute runs
    std::shared_ptr<TKQActionInfo> Context;
  };

  template <class TContext, class F>
  auto CallWithContext(F call);
  bool ExecuteObject(const std::shared_ptr<TKQActionInfo>& context);
  void CallDesignTime(IManagedObject* object, const QString& method);
  void SendLine(const QString& method, const QString& text);
  void FillPropertyStore() const;
  void TakeFromPropertyStore();

  const std::shared_ptr<TPropertyStore> FPropertyStore = std::make_shared<TPropertyStore>();
  std::vector<const TPropertyInfo*> FStoredProperties;
  TGuarded<std::shared_ptr<IManagedObject>> FObject;
  TGuarded<TCurrent> FCurrent;
  std::shared_ptr<TMailbox> FMailbox;
  int FTimeoutLength = 2;  // in minutes
  bool FEnableTimeout = false, FIsAttached = false, FIsListening = false;
};

}  // namespace Tarvo
