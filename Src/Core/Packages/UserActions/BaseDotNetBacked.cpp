#include "Packages/UserActions/BaseDotNetBacked.h"

#include <QScopeGuard>

#include "Actions/ValidationErrors.h"
#include "Packages/UserActions/BaseUserAction.h"
#include "Packages/UserActions/DotNetBackend.h"
#include "Utils/Host.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

namespace {

const QString ActionInterface = u"ICustomAction"_s, MailboxInterface = u"ICustomActionMailbox"_s;

TKQUserActionPropertyType TypeOf(const TPropertyInfo& property) {
  switch (property.GetKind()) {
    case TValueKind::Integer:
    case TValueKind::Enumeration:
      return TKQUserActionPropertyType::ptInteger;
    case TValueKind::Boolean:
      return TKQUserActionPropertyType::ptBoolean;
    case TValueKind::DateTime:
      return TKQUserActionPropertyType::ptDateTime;
    case TValueKind::Float:
      return TKQUserActionPropertyType::ptDouble;
    case TValueKind::Strings:
      return TKQUserActionPropertyType::ptStrings;
    default:
      return TKQUserActionPropertyType::ptString;
  }
}

TKQUserActionPropertyDef DefinitionOf(const TPropertyInfo& property, const TObject& object) {
  const auto hasIt = [&property](const auto& properties) {
    return std::ranges::find(properties, &property) != properties.end();
  };
  const auto sections = object.GetClass().GetSections();
  const auto section =
      std::ranges::find_if(sections, [&](const auto& candidate) { return hasIt(candidate.Properties); });
  return {.Name = property.GetName(),
          .PropertyType = TypeOf(property),
          .StringPropertySubtype = property.GetSubtype(),
          .FileFilter = property.GetFileFilter(),
          .DefaultValue = property.GetValue(object).ToText(),
          .Encrypted = property.IsEncrypted(),
          .IsHidden = hasIt(object.GetClass().GetHiddenProperties()),
          .IsReadOnly = property.IsShownReadOnly(),
          .Description = property.GetHelp(),
          .Category = section == sections.end() ? QString() : section->Heading,
          .Alias = property.GetCaption()};
}

}  // namespace

// What managed objects post their messages to.
class TKQDotNetBackedAction::TMailbox : public TObject {
 public:
  static void Describe(TClass<TMailbox, TObject>& c) {
    c.Method("AttachMailbox", &TMailbox::Ignore).Parameters({"Mailbox"});
    c.Method("DetachMailbox", &TMailbox::Ignore).Parameters({"Mailbox"});
    c.Method("ReceiveMessage", &TMailbox::ReceiveMessage).Parameters({"Message", "Context"}).Optional(1);
  }
  explicit TMailbox(TKQAction& action) : FAction(Self(action)) {}
  void SetHandler(TOnMailReceivedWithAction handler) { FHandler.Set(std::move(handler)); }

 private:
  void Ignore(const TVariant&) {}
  void ReceiveMessage(const TVariant& message, const TVariant&) {
    const auto handler = FHandler.Get();
    if (const auto action = FAction.lock(); action && handler) handler(message, *action);
  }

  const std::weak_ptr<TKQAction> FAction;
  TGuarded<TOnMailReceivedWithAction> FHandler;
};

TKQDotNetBackedAction::TKQDotNetBackedAction() { SetCanTerminate(true); }

TKQDotNetBackedAction::~TKQDotNetBackedAction() {
  if (const auto object = FObject.Get(); object && FIsAttached)
    RunInDestructor([&] { Call(*object, MailboxInterface, u"DetachMailbox"_s, {AsValue(FMailbox)}); });
}

void TKQDotNetBackedAction::AfterConstruction() {
  TKQAction::AfterConstruction();
  FMailbox = New<TMailbox>(*this);

  const auto definitions = std::make_shared<TPropertyDefs>();
  for (const TPropertyInfo* const property : GetClass().GetProperties()) {
    if (!property->IsPublished() || ClassOf<TKQAction>().FindProperty(property->GetName())) continue;
    FStoredProperties.push_back(property);
    definitions->push_back(DefinitionOf(*property, *this));
  }
  FPropertyStore->Define(definitions, *definitions);
}

void TKQDotNetBackedAction::FillPropertyStore() const {
  for (const TPropertyInfo* const property : FStoredProperties)
    FPropertyStore->SetText(property->GetName(), property->GetValue(*this).ToText());
}

void TKQDotNetBackedAction::TakeFromPropertyStore() {
  for (const TPropertyInfo* const property : FStoredProperties)
    if (const auto stored = FPropertyStore->FindProperty(property->GetName()); !property->IsReadOnly())
      property->SetValue(*this, stored->GetValue());
}

QString TKQDotNetBackedAction::GetFormattedDescription() const {
  FillPropertyStore();
  return FormatDescription(FDescriptionFormat, GetActionName(), *FPropertyStore);
}

// The managed object.

std::shared_ptr<IManagedObject> TKQDotNetBackedAction::GetActionObject() {
  if (auto object = FObject.Get()) return object;
  if (!std::exchange(FIsListening, true))
    CoreAssemblyCache().AddUnloadListener(
        std::dynamic_pointer_cast<IAppDomainUnloadNotify>(shared_from_this()));
  auto object = CreateDotNetObject(*this, GetBackingAssemblyName(), GetBackingClassName());
  FObject.Set(object);
  return object;
}

void TKQDotNetBackedAction::NotifyUnloadPending() {
  FObject.Set({});
  FIsAttached = false;
}

// Calls with a context that ends with them. The object may change properties by it.
template <class TContext, class F>
auto TKQDotNetBackedAction::CallWithContext(F call) {
  FillPropertyStore();
  const auto context = New<TContext>(*this);
  const auto end = qScopeGuard([&] { context->Detach(); });
  const auto result = call(context);
  TakeFromPropertyStore();
  return result;
}

bool TKQDotNetBackedAction::Execute() {
  try {
    return CallWithContext<TCustomActionExecuteContext>([&](const auto& context) {
      HideSecrets(*this, *FPropertyStore);
      return ExecuteObject(context);
    });
  } catch (const EException& error) {
    LogError(u"Error executing action : "_s + error.GetMessage());
    return false;
  }
}

bool TKQDotNetBackedAction::ExecuteObject(const std::shared_ptr<TKQActionInfo>& context) {
  const auto object = GetActionObject();
  if (!object) return false;
  const auto end = qScopeGuard([this] { FCurrent.Set({}); });
  try {
    if (!object->Implements(ActionInterface))
      throw EException(u"Action does not implement the IKQCustomAction interface"_s);
    FCurrent.Set({object, context});
    SetCanTerminate(Call(*object, ActionInterface, u"GetCanTerminate"_s, {}).ToBoolean());
    // Who terminates it from now on reaches the object, too.
    return !IsTerminated() && Call(*object, ActionInterface, u"Execute"_s, {AsValue(context)}).ToBoolean();
  } catch (const std::exception&) {
    LogManagedError(*this);
    return false;
  }
}

void TKQDotNetBackedAction::TerminateAction() {
  TKQAction::TerminateAction();
  const TCurrent current = FCurrent.Get();
  if (!current.Object || !GetCanTerminate()) return;
  Attempt(u"Error terminating action : "_s,
          [&] { Call(*current.Object, ActionInterface, u"Terminate"_s, {AsValue(current.Context)}); });
}

// Editing.

bool TKQDotNetBackedAction::Validate(TKQActionValidationError& error) {
  FValidationError = &error;
  const auto end = qScopeGuard([this] { FValidationError = nullptr; });
  try {
    return CallWithContext<TCustomActionValidateContext>([&](const auto& context) {
      const auto object = GetActionObject();
      if (!object) {
        context->AddError(u"Unable to create an instance of "_s, GetBackingClassName());
        return false;
      }
      if (!object->Implements(ActionInterface))
        throw EException(u"Action does not implement the IKQCustomAction interface"_s);
      return Call(*object, ActionInterface, u"Validate"_s, {AsValue(context)}).ToBoolean();
    });
  } catch (...) {
    error.AddError(u"Error Validating action :"_s, CurrentExceptionMessage().replace(u"\r\n"_s, u" "_s));
    return false;
  }
}

void TKQDotNetBackedAction::CallDesignTime(IManagedObject* object, const QString& method) {
  const QString interface = u"ICustomActionDesignTime"_s;
  if (!object || !object->Implements(interface)) return;
  try {
    CallWithContext<TCustomActionDesignTimeContext>(
        [&](const auto& context) { return Call(*object, interface, method, {AsValue(context)}); });
  } catch (const std::exception&) {
    throw EException(DescribeManagedError(method));
  }
}

void TKQDotNetBackedAction::Loaded() {
  TKQAction::Loaded();
  try {
    CallDesignTime(GetActionObject().get(), u"OnLoaded"_s);
  } catch (const EException& error) {
    ShowError(u"Error occured in OnLoaded action event:\r\n"_s + error.GetMessage());
  }
}

void TKQDotNetBackedAction::Updated() {
  TKQAction::Updated();
  try {
    CallDesignTime(GetActionObject().get(), u"OnPropertiesChanged"_s);
  } catch (const EBackingAssemblyLoadException&) {
  } catch (const EException& error) {
    throw EException(u"Error calling OnPropertiesChanged : "_s + error.GetMessage());
  }
}

void TKQDotNetBackedAction::RenameVariableReference(const TStringList&) {
  throw EException(u"Not implemented"_s);
}

QString TKQDotNetBackedAction::GetQuickHelpFilename() const { return FQuickHelpFilename; }
int TKQDotNetBackedAction::GetHelpTopicID() const { return FHelpTopicID; }

// Messages.

void TKQDotNetBackedAction::SetOnReceivedActionMail(TOnMailReceivedWithAction handler) {
  FMailbox->SetHandler(std::move(handler));
  Attempt(u"Error executing activity for action : "_s, [&] {
    const auto object = GetActionObject();
    if (!object || !object->Implements(MailboxInterface)) return;
    FIsAttached = true;
    Call(*object, MailboxInterface, u"AttachMailbox"_s, {AsValue(FMailbox)});
  });
}

void TKQDotNetBackedAction::SendToAll(const TVariant& message) {
  Attempt(u"Error executing activity for action : "_s, [&] {
    const auto object = GetActionObject();
    if (!object || !object->Implements(MailboxInterface)) return;
    CallWithContext<TKQActionInfo>([&](const auto& context) {
      return Call(*object, MailboxInterface, u"ReceiveMessage"_s, {message, AsValue(context)});
    });
  });
}

// Programs.

void TKQDotNetBackedAction::SetTimeoutOptions(TKQProcess& process) const {
  if (!GetEnableTimeout() || FTimeoutLength <= 0) return;
  process.SetTimeout(std::chrono::minutes(FTimeoutLength));
  process.SetTerminateOnTimeout(FTerminateOnTimeout);
}

void TKQDotNetBackedAction::SendLine(const QString& method, const QString& text) {
  const TCurrent current = FCurrent.Get();
  if (FLiveCapture && current.Object)
    Call(*current.Object, u"ICustomExecuteAction"_s, method, {AsValue(current.Context), text});
  else
    FOutput.Lock()->push_back(text);
}

void TKQDotNetBackedAction::OnStdOutData(TKQProcess&, const QString& text) { SendLine(u"OnStdOut"_s, text); }
void TKQDotNetBackedAction::OnStdErrData(TKQProcess&, const QString& text) { SendLine(u"OnStdErr"_s, text); }

}  // namespace Tarvo
