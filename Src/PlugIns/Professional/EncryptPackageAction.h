#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// Encrypts an action package for others, who can use its action types but not read them.
class TKQKitforgeEncryptPkgAction : public TKQAction {
 public:
  static void Describe(TClass<TKQKitforgeEncryptPkgAction, TKQAction>& c);

  // The setting of the process under which projects store the password.
  static void SetPasswordKey(const QString& key);

 protected:
  bool Execute() override;
  bool Validate(TKQActionValidationError& errors) override;

 private:
  void SetPackageVersion(int version) { FPackageVersion = version == 0 ? 80 : version; }

  QString FActionPackageFile, FOutputEncryptedFile, FPassword;
  bool FEncryptForOrvane = false;  // kept for other programs
  int FPackageVersion = 80;
};

}  // namespace Tarvo
