#include "BuiltIn/Credentials/CredentialManager.h"

#include <vector>

#include <QDataStream>
#include <QFile>

#include "Platform/Locations.h"
#include "Utils/Ciphers/Seal.h"
#include "Utils/Exceptions.h"
#include "Utils/Files/FileMutex.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Streams.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr qsizetype MaxSecretLength = 1280, MaxCommentLength = 255;

using TCredentials = std::vector<TCredentialWrapper>;

QDataStream& operator<<(QDataStream& stream, const TCredentialWrapper& c) {
  return stream << qint32(c.CredentialType) << c.ApplicationName << c.UserName << c.Secret << c.Comment;
}

QDataStream& operator>>(QDataStream& stream, TCredentialWrapper& c) {
  qint32 type = 0;
  stream >> type >> c.ApplicationName >> c.UserName >> c.Secret >> c.Comment;
  c.CredentialType = TWinCredentialType(type);
  return stream;
}

auto IsOf(const QString& applicationName, TWinCredentialType type) {
  return [=](const TCredentialWrapper& credential) {
    return credential.CredentialType == type && SameLetters(credential.ApplicationName, applicationName);
  };
}

// Nobody else can read the file, not even while it gets its first content.
void ReplacePrivateFile(const QString& path, const QByteArray& content) {
  QFile(path).open(QIODevice::WriteOnly | QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner);
  ReplaceFile(path, content);
}

QByteArray ReadIfThere(const QString& path) { return QFile::exists(path) ? ReadFile(path) : QByteArray(); }

// The credentials of one folder: a file, and beside it the random key under which it is encrypted.
class TCredentialFolder {
 public:
  explicit TCredentialFolder(const QString& folder) : FFolder(folder) {}

  TCredentials Load() const {
    TCredentials credentials;
    const QByteArray sealed = FFolder.isEmpty() ? QByteArray() : ReadIfThere(GetFile());
    if (sealed.isEmpty()) return credentials;
    const QByteArray content = Unseal(sealed, ReadIfThere(GetKeyFile()));
    QDataStream stream(content);
    stream.setVersion(QDataStream::Qt_6_0);
    while (!stream.atEnd() && stream.status() == QDataStream::Ok) stream >> credentials.emplace_back();
    return credentials;
  }

  void Save(const TCredentials& credentials) const {
    if (FFolder.isEmpty()) throw EException(u"There is no private folder to keep credentials in"_s);
    QByteArray content;
    QDataStream stream(&content, QIODevice::WriteOnly);
    stream.setVersion(QDataStream::Qt_6_0);
    for (const TCredentialWrapper& credential : credentials) stream << credential;
    if (ReadIfThere(GetKeyFile()).isEmpty()) ReplacePrivateFile(GetKeyFile(), MakeSealKey());
    ReplacePrivateFile(GetFile(), Seal(content, ReadFile(GetKeyFile())));
  }

  // False when it was not there.
  bool Remove(const QString& applicationName, TWinCredentialType type) const {
    TCredentials credentials = Load();
    if (std::erase_if(credentials, IsOf(applicationName, type)) == 0) return false;
    Save(credentials);
    return true;
  }

 private:
  QString GetFile() const { return FFolder + u"/credentials"_s; }
  QString GetKeyFile() const { return FFolder + u"/key"_s; }

  const QString FFolder;
};

TCredentialFolder SessionCredentials() { return TCredentialFolder(Platform::SessionFolder()); }
TCredentialFolder MachineCredentials() { return TCredentialFolder(Platform::CredentialsFolder()); }

TFileMutex LockCredentials() {
  TFileMutex mutex;
  mutex.Acquire(Platform::RegistryFolder() + u"/credentials"_s);
  return mutex;
}

void CheckGiven(const QString& value, const QString& name) {
  if (value.isEmpty()) throw EArgumentException(name + u" is required"_s);
}

}  // namespace

QString TCredentialWrapper::ToString() const {
  return Format(u"CredentialType: %d, ApplicationName: %s, UserName: %s, Comment: %s",
                int(CredentialType) + 1, ApplicationName, UserName, Comment);
}

void TCredentialManager::WriteCredential(const TCredentialWrapper& credential,
                                         TWinCredentialPersistence persistence) {
  CheckGiven(credential.ApplicationName, u"applicationName"_s);
  CheckGiven(credential.UserName, u"userName"_s);
  CheckGiven(credential.Secret, u"secret"_s);
  if (credential.Secret.size() > MaxSecretLength)
    throw EArgumentException(u"The secret message has exceeded 2560 bytes."_s);
  if (credential.Comment.size() > MaxCommentLength)
    throw EArgumentException(u"The comment message has exceeded 256 characters."_s);

  const bool isForSession = persistence == TWinCredentialPersistence::Session;
  const TFileMutex lock = LockCredentials();
  const TCredentialFolder folder = isForSession ? SessionCredentials() : MachineCredentials();
  TCredentials credentials = folder.Load();
  std::erase_if(credentials, IsOf(credential.ApplicationName, credential.CredentialType));
  credentials.push_back(credential);
  folder.Save(credentials);
  const TCredentialFolder other = isForSession ? MachineCredentials() : SessionCredentials();
  other.Remove(credential.ApplicationName, credential.CredentialType);
}

std::optional<TCredentialWrapper> TCredentialManager::ReadCredential(const QString& applicationName,
                                                                     TWinCredentialType type) {
  for (const TCredentialFolder& folder : {SessionCredentials(), MachineCredentials()}) {
    const TCredentials credentials = folder.Load();
    const auto found = std::ranges::find_if(credentials, IsOf(applicationName, type));
    if (found != credentials.end()) return *found;
  }
  return {};
}

void TCredentialManager::DeleteCredential(const QString& applicationName, TWinCredentialType type) {
  CheckGiven(applicationName, u"applicationName"_s);
  const TFileMutex lock = LockCredentials();
  const bool wasInSession = SessionCredentials().Remove(applicationName, type);
  const bool wasOnMachine = MachineCredentials().Remove(applicationName, type);
  if (!wasInSession && !wasOnMachine) throw EException(u"Element not found"_s);
}

}  // namespace Tarvo
