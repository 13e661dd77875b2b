#include "BuiltIn/Credentials/CredentialActions.h"

#include "Actions/Secrets.h"
#include "Actions/Service.h"
#include "Actions/ValidationErrors.h"
#include "BuiltIn/Register.h"
#include "Utils/Objects/ClassTable.h"
#include "Variables/Namespace.h"

namespace Tarvo {

namespace {

// Reports each of the properties that is empty.
bool CheckGiven(TKQActionValidationError& errors,
                std::initializer_list<std::pair<QString, const QString&>> properties) {
  bool result = true;
  for (const auto& [name, value] : properties) {
    if (!value.isEmpty()) continue;
    errors.AddError(name, name + u" is required"_s);
    result = false;
  }
  return result;
}

}  // namespace

void TWindowsCredentialWriteAction::Describe(TClass<TWindowsCredentialWriteAction, TKQAction>& c) {
  using T = TWindowsCredentialWriteAction;
  c.StoredAs("action.windows.cred.write")
      .Title("Windows Cred Manager Write")
      .Help("Keeps a user name and a password in the credential store.")
      .HelpPage("", 50100);
  c.Property("Application", &T::FApplication).Help("The name of the entry");
  c.Property("UserName", &T::FUserName).Help("The user name");
  c.Property("Secret", &T::FSecret).Encrypted().Secret().Help("The password");
  c.Property("CredentialType", &T::FCredentialType)
      .Default(TWinCredentialType::Generic)
      .Help("The kind of the entry");
  c.Property("Persistence", &T::FPersistence)
      .Default(TWinCredentialPersistence::LocalMachine)
      .Help("How long the entry is kept");
}

bool TWindowsCredentialWriteAction::Validate(TKQActionValidationError& errors) {
  return CheckGiven(errors,
                    {{u"Application"_s, FApplication}, {u"UserName"_s, FUserName}, {u"Secret"_s, FSecret}});
}

bool TWindowsCredentialWriteAction::Execute() {
  return Attempt({}, [this] {
    const QString application = ExpandOrFail(u"ApplicationName"_s, FApplication, true);
    const QString userName = ExpandOrFail(u"UserName"_s, FUserName, true);
    const QString secret = ExpandSecret(*this, u"Secret"_s, FSecret, true).GetText();
    TCredentialManager::WriteCredential({.ApplicationName = application,
                                         .UserName = userName,
                                         .Secret = secret,
                                         .CredentialType = FCredentialType},
                                        FPersistence);
    LogSuccess(Format(u"Wrote credentials for [%s] to credential manager", application));
  });
}

void TWindowsCredentialReadAction::Describe(TClass<TWindowsCredentialReadAction, TKQAction>& c) {
  using T = TWindowsCredentialReadAction;
  c.StoredAs("action.windows.cred.read")
      .Title("Windows Cred Manager Read")
      .Help("Reads a user name and a password from the credential store.")
      .HelpPage("", 50101);
  c.Property("Application", &T::FApplication).Help("The name of the entry");
  c.Property("UserNameVariable", &T::FUserNameVariable)
      .OfType("TVariableName")
      .Help("The variable that gets the user name");
  c.Property("SecretVariable", &T::FSecretVariable)
      .OfType("TVariableName")
      .Help("The variable that gets the password");
  c.Property("CredentialType", &T::FCredentialType)
      .Default(TWinCredentialType::Generic)
      .Help("The kind of the entry");
}

bool TWindowsCredentialReadAction::Validate(TKQActionValidationError& errors) {
  return CheckGiven(errors, {{u"Application"_s, FApplication},
                             {u"UserNameVariable"_s, FUserNameVariable},
                             {u"SecretVariable"_s, FSecretVariable}});
}

void TWindowsCredentialReadAction::CheckIsSettable(const QString& variableName) const {
  if (!IsVariableDefined(variableName)) throw EFailAction(u"Variable not defined : "_s + variableName);
  CheckVariable(variableName);
}

bool TWindowsCredentialReadAction::Execute() {
  return Attempt({}, [this] {
    const QString application = ExpandOrFail(u"ApplicationName"_s, FApplication, true);
    const QString userNameVariable = ExpandOrFail(u"UserNameVariable"_s, FUserNameVariable, true);
    const QString secretVariable = ExpandOrFail(u"SecretVariable"_s, FSecretVariable, true);
    CheckIsSettable(userNameVariable);
    CheckIsSettable(secretVariable);
    const auto credential = TCredentialManager::ReadCredential(application, FCredentialType);
    if (!credential) throw EFailAction(u"Credential not found : "_s + application);
    AddSecret(credential->Secret);
    SetVariable(userNameVariable, TMarkedText::Data(credential->UserName));
    GetVariableNameSpace()->SetSecretValue(secretVariable, credential->Secret);
    LogSuccess(u"Credential retrevied : "_s + application);
  });
}

void TWindowsCredentialDeleteAction::Describe(TClass<TWindowsCredentialDeleteAction, TKQAction>& c) {
  using T = TWindowsCredentialDeleteAction;
  c.StoredAs("action.windows.cred.delete")
      .Title("Windows Cred Manager Delete")
      .Help("Removes an entry of the credential store.")
      .HelpPage("", 50102);
  c.Property("Application", &T::FApplication).Help("The name of the entry");
  c.Property("CredentialType", &T::FCredentialType)
      .Default(TWinCredentialType::Generic)
      .Help("The kind of the entry");
}

bool TWindowsCredentialDeleteAction::Validate(TKQActionValidationError& errors) {
  return CheckGiven(errors, {{u"Application"_s, FApplication}});
}

bool TWindowsCredentialDeleteAction::Execute() {
  return Attempt({}, [this] {
    const QString application = ExpandOrFail(u"ApplicationName"_s, FApplication, true);
    TCredentialManager::DeleteCredential(application, FCredentialType);
    LogSuccess(Format(u"Deleted credentials for [%s] from credential manager", application));
  });
}

void RegisterCredentialActions() {
  const QString category = u"Windows"_s;
  ActionService().RegisterAction<TWindowsCredentialWriteAction>(category, u"HWINCREDWRITE"_s,
                                                                u"credentials read windows"_s);
  ActionService().RegisterAction<TWindowsCredentialReadAction>(category, u"HWINCREDREAD"_s,
                                                               u"credentials read windows"_s);
  ActionService().RegisterAction<TWindowsCredentialDeleteAction>(category, u"HWINCREDDELETE"_s,
                                                                 u"credentials delete windows"_s);
}

}  // namespace Tarvo
