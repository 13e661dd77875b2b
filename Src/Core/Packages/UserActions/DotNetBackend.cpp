#include "Packages/UserActions/DotNetBackend.h"

#include "Packages/ActionDef.h"
#include "Packages/UserActions/BaseDotNetBacked.h"
#include "Packages/UserActions/BaseUserAction.h"
#include "ProjectObjects/StringsObject.h"

namespace Tarvo {

namespace {

const QString ActionInterface = u"ICustomAction"_s, DesignTimeInterface = u"ICustomActionDesignTime"_s;

// The objects of all actions.
class TActionObjects : public IAppDomainUnloadNotify {
 public:
  std::shared_ptr<IManagedObject> Get(TKQAction& action, const TKQUserActionDef& definition) {
    if (auto known = Find(action)) return known;
    std::shared_ptr<IManagedObject> object;
    try {
      object = CoreAssemblyCache().LoadAssembly(definition.Assembly)->CreateInstance(definition.ProgID);
    } catch (const EAssemblyNotFound& error) {
      action.LogError(u"Failed to load Assembly "_s + definition.Assembly);
      throw EBackingAssemblyLoadException(error.GetMessage());
    } catch (const ECLRException& error) {
      throw EBackingAssemblyLoadException(error.GetMessage());
    }
    if (!object)
      throw EBackingAssemblyLoadException(u"Unable to create an instance of "_s + definition.ProgID);
    const auto entries = FEntries.Lock();
    std::erase_if(*entries, [](const TEntry& entry) { return entry.Action.expired(); });
    entries->push_back({Self(action), object});
    return object;
  }

  // Each may clean up before it goes.
  void NotifyUnloadPending() override {
    std::vector<TEntry> entries;
    std::swap(*FEntries.Lock(), entries);
    const QString interface = u"ICustomActionDesignTimeCleanup"_s;
    for (const TEntry& entry : entries) {
      const auto action = entry.Action.lock();
      if (!action || !entry.Object->Implements(interface)) continue;
      const auto context = New<TCustomActionDesignTimeContext>(*action);
      try {
        Call(*entry.Object, interface, u"OnCleanUp"_s, {AsValue(context)});
      } catch (const std::exception&) {
        ShowError(u"Error occured in Cleanup action event:\r\n"_s + CurrentExceptionMessage());
      }
      context->Detach();
    }
  }

 private:
  struct TEntry {
    std::weak_ptr<TKQAction> Action;
    std::shared_ptr<IManagedObject> Object;
  };

  std::shared_ptr<IManagedObject> Find(const TKQAction& action) const {
    for (const TEntry& entry : *FEntries.Lock())
      if (entry.Action.lock().get() == &action) return entry.Object;
    return nullptr;
  }

  TGuarded<std::vector<TEntry>> FEntries;
};

TActionObjects& ActionObjects() {
  static const auto& objects = *new std::shared_ptr<TActionObjects>([] {
    auto made = std::make_shared<TActionObjects>();
    CoreAssemblyCache().AddUnloadListener(made);
    return made;
  }());
  return *objects;
}

class TDotNetBackend : public ICustomActionBackend,
                       public ICustomAction,
                       public ICustomActionDesignTime,
                       public ICustomActionRenameVariables,
                       public ICustomActionMethods {
 public:
  TDotNetBackend(TKQAction& action, const TKQUserActionDef& definition)
      : FAction(action), FObject(ActionObjects().Get(action, definition)) {}

  bool Execute(TCustomActionExecuteContext& context) override {
    try {
      return CallAction(u"Execute"_s, context);
    } catch (const std::exception&) {
      LogManagedError(FAction);
      throw EFailAction(QString());
    }
  }
  bool GetCanTerminate() override {
    return !FObject->Implements(ActionInterface) ||
           Call(*FObject, ActionInterface, u"GetCanTerminate"_s, {}).ToBoolean();
  }
  void Terminate(TCustomActionExecuteContext& context) override { CallAction(u"Terminate"_s, context); }

  bool Validate(TCustomActionValidateContext& context) override {
    try {
      return CallAction(u"Validate"_s, context);
    } catch (const ECLRException& error) {
      context.AddError(u"Error executing Action"_s, error.GetMessage());
      context.AddError(u"Source"_s, error.GetSource());
      if (!error.GetStackTrace().isEmpty()) context.AddError(u"StackTrace"_s, error.GetStackTrace());
    } catch (const EException& error) {
      context.AddError(u"Error executing Action"_s, error.GetMessage());
    }
    return false;
  }

  void OnLoaded(TCustomActionDesignTimeContext& context) override { CallEvent(u"OnLoaded"_s, context); }
  void OnPropertiesChanged(TCustomActionDesignTimeContext& context) override {
    CallEvent(u"OnPropertiesChanged"_s, context);
  }
  void OnRenameVariables(TCustomActionDesignTimeContext& context,
                         const std::shared_ptr<TStringsObject>& renames) override {
    const QString interface = u"ICustomActionRenameVariables"_s;
    if (FObject->Implements(interface))
      Call(*FObject, interface, u"OnRenameVariables"_s, {AsValue(Self(context)), AsValue(renames)});
  }

  TVariant InvokeMethod(const QString& name, const TVariant& parameter) override {
    std::vector<TVariant> arguments = {parameter};
    return FObject->Invoke(name, arguments);
  }

 private:
  bool CallAction(const QString& method, TKQActionInfo& context) {
    if (!FObject->Implements(ActionInterface))
      throw EException(u"Action does not implement the IKQCustomAction interface"_s);
    return Call(*FObject, ActionInterface, method, {AsValue(Self(context))}).ToBoolean();
  }
  void CallEvent(const QString& event, TKQActionInfo& context) {
    if (!FObject->Implements(DesignTimeInterface)) return;
    try {
      Call(*FObject, DesignTimeInterface, event, {AsValue(Self(context))});
    } catch (const std::exception&) {
      throw EException(DescribeManagedError(event));
    }
  }

  TKQAction& FAction;
  const std::shared_ptr<IManagedObject> FObject;
};

}  // namespace

std::shared_ptr<ICustomActionBackend> CreateDotNetBackend(
    TKQAction& action, const std::shared_ptr<const TKQUserActionDef>& definition) {
  return std::make_shared<TDotNetBackend>(action, *definition);
}

TVariant Call(IManagedObject& object, const QString& interface, const QString& method,
              std::vector<TVariant> arguments) {
  return object.Call(interface, method, arguments);
}

void LogManagedError(TKQAction& action) {
  action.LogError(u"Error executing Action : "_s + CurrentExceptionMessage());
  try {
    throw;
  } catch (const ECLRException& error) {
    action.LogError(u"Source     : "_s + error.GetSource());
    if (!error.GetStackTrace().isEmpty()) action.LogError(u"StackTrace : "_s + error.GetStackTrace());
  } catch (const std::exception&) {
  }
}

QString DescribeManagedError(const QString& event) {
  QString text = u"Error calling "_s + event + u" of action : "_s + CurrentExceptionMessage();
  try {
    throw;
  } catch (const ECLRException& error) {
    text += u"\r\nSource : "_s + error.GetSource() + u"\r\n"_s;
    if (!error.GetStackTrace().isEmpty()) text += u"StackTrace : "_s + error.GetStackTrace();
  } catch (const std::exception&) {
  }
  return text;
}

}  // namespace Tarvo
