// Names and secrets that a user keeps on this machine, outside of projects.
#pragma once

#include <optional>

#include <QString>

namespace Tarvo {

enum class TWinCredentialType { Generic, DomainPassword };

// How long it is kept. Enterprise is the same as LocalMachine.
enum class TWinCredentialPersistence { Session, LocalMachine, Enterprise };

struct TCredentialWrapper {
  QString ApplicationName, UserName, Secret, Comment;
  TWinCredentialType CredentialType = TWinCredentialType::Generic;

  QString ToString() const;  // without the secret
};

// There is one credential for each type and application name, whose letter case does not matter. All raise
// EException when they fail.
class TCredentialManager {
 public:
  static void WriteCredential(
      const TCredentialWrapper& credential,
      TWinCredentialPersistence persistence = TWinCredentialPersistence::LocalMachine);
  static std::optional<TCredentialWrapper> ReadCredential(const QString& applicationName,
                                                          TWinCredentialType type);
  static void DeleteCredential(const QString& applicationName,
                               TWinCredentialType type = TWinCredentialType::Generic);
};

}  // namespace Tarvo
