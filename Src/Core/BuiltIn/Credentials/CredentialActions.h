// Actions that keep a user name and a secret on the machine, so that they need not stand in the project.
#pragma once

#include "Actions/Base.h"
#include "BuiltIn/Credentials/CredentialManager.h"

namespace Tarvo {

class TWindowsCredentialWriteAction : public TKQAction {
 public:
  static void Describe(TClass<TWindowsCredentialWriteAction, TKQAction>& c);

 protected:
  bool Execute() override;
  bool Validate(TKQActionValidationError& errors) override;

 private:
  QString FApplication, FUserName, FSecret;
  TWinCredentialType FCredentialType = TWinCredentialType::Generic;
  TWinCredentialPersistence FPersistence = TWinCredentialPersistence::LocalMachine;
};

// Reads them into two variables. That of the secret counts as a password until its next reset.
class TWindowsCredentialReadAction : public TKQAction {
 public:
  static void Describe(TClass<TWindowsCredentialReadAction, TKQAction>& c);

 protected:
  bool Execute() override;
  bool Validate(TKQActionValidationError& errors) override;

 private:
  void CheckIsSettable(const QString& variableName) const;

  QString FApplication, FUserNameVariable, FSecretVariable;
  TWinCredentialType FCredentialType = TWinCredentialType::Generic;
};

class TWindowsCredentialDeleteAction : public TKQAction {
 public:
  static void Describe(TClass<TWindowsCredentialDeleteAction, TKQAction>& c);

 protected:
  bool Execute() override;
  bool Validate(TKQActionValidationError& errors) override;

 private:
  QString FApplication;
  TWinCredentialType FCredentialType = TWinCredentialType::Generic;
};

}  // namespace Tarvo
