// Secrets that stay on the machine, outside of projects.
#include <QDirIterator>
#include <QTemporaryDir>

#include "BuiltIn/Credentials/CredentialManager.h"
#include "Platform/Locations.h"
#include "Project/ApplicationInstance.h"
#include "RunActions.h"
#include "Serialization/ProjectFormats.h"
#include "Support.h"
#include "Utils/Ciphers/Crypto.h"
#include "Utils/Files/Files.h"
#include "Utils/Objects/ClassInfo.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Streams.h"
#include "Variables/Variable.h"

namespace Tarvo {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

const QString Secret = u"pä%55"_s;

struct Credentials : testing::Test {
  ~Credentials() override { QDir(Platform::CredentialsFolder()).removeRecursively(); }
  static QString WriteAction(const QString& persistence = u"LocalMachine"_s) {
    return ActionText(
        u"action.windows.cred.write"_s,
        {u"application = app"_s, u"username = u"_s, u"persistence = "_s + persistence,
         u"secret = \""_s + TCryptoUtils::EncryptString(TCryptoAlgorithm::Blowfish, u"pä%%55"_s) + u'"'});
  }
  static QString ReadAction() {
    return ActionText(u"action.windows.cred.read"_s,
                      {u"application = APP"_s, u"usernamevariable = U"_s, u"secretvariable = S"_s});
  }
  const QTemporaryDir Session;
  const TProcessVariable SessionFolder{"TARVO_SESSION", Session.filePath(u"session"_s).toLocal8Bit()};
};

TEST_F(Credentials, GoFromProjectToProject) {
  EXPECT_THAT(RunActions({}, WriteAction()),
              Contains(u"  Success: Wrote credentials for [app] to credential manager"_s));
  // What receives a secret is treated as one.
  const auto lines = RunActions(
      {{.Name = u"U"_s},
       {.Name = u"S"_s, .Type = TVariableType::btInteger, .DefaultValue = u"0"_s},
       {.Name = u"V"_s}},
      ReadAction() +
          ActionText(u"action.variable.set"_s, {u"variablename = V"_s, u"newvalue = \"%U% %S%!\""_s}) +
          ActionText(u"action.ifthen"_s, {u"value1 = \"%V%\""_s, u"value2 = \"u pä%%55!\""_s},
                     ActionText(u"action.raise"_s, {u"exceptionmessage = \"It is %V%\""_s})));
  EXPECT_THAT(lines,
              IsSupersetOf({u"  Success: Credential retrevied : APP"_s, u"    Error: It is u *****!"_s}));
  for (const QString& line : lines) EXPECT_FALSE(line.contains(Secret)) << line.toStdString();

  const QString remove = ActionText(u"action.windows.cred.delete"_s, {u"application = app"_s});
  EXPECT_THAT(RunActions({}, remove),
              Contains(u"  Success: Deleted credentials for [app] from credential manager"_s));
  EXPECT_THAT(RunActions({}, remove), ElementsAre(u"Windows Cred Manager Delete"_s,
                                                  u"  Error: Element not found"_s, u"The run has failed."_s));
  EXPECT_THAT(RunActions({{.Name = u"U"_s}, {.Name = u"S"_s}}, ReadAction()),
              Contains(u"  Error: Credential not found : APP"_s));
  EXPECT_THAT(RunActions({{.Name = u"U"_s}}, ReadAction()), Contains(u"  Error: Variable not defined : S"_s));
}

TEST_F(Credentials, CanBeWrittenIntoProjectsByHand) {
  const QString password = ActionText(
      u"variable"_s, {u"name = PW"_s, u"variabletype = btPassword"_s, u"defaultvalue = \"100%sure\""_s});
  const QString action = ActionText(u"action.windows.cred.write"_s,
                                    {u"application = app"_s, u"username = u"_s, u"secret = \"%!PW%\""_s});
  const QString project =
      ActionText(u"project"_s, {},
                 ActionText(u"variables"_s, {}, password) +
                     ActionText(u"target"_s, {u"name = Default"_s}, ActionText(u"rootaction"_s, {}, action)));
  const auto run = [](const QString& text, const QString& secret = u"100%sure"_s) {
    EXPECT_EQ(RunProject({}, text).back(), u"The run has succeeded."_s);
    EXPECT_EQ(TCredentialManager::ReadCredential(u"app"_s, TWinCredentialType::Generic)->Secret, secret);
    TCredentialManager::DeleteCredential(u"app"_s, TWinCredentialType::Generic);
  };
  run(project);

  const QString file = Session.filePath(u"P.orp5"_s);
  ReplaceFile(file, project.toUtf8());
  const auto instance = NewApplicationInstance();
  instance->LoadProject(file);
  instance->SaveProject(file, true);
  const QString saved = TFileReader::LoadFromFile(file).Text;
  EXPECT_FALSE(saved.contains(u"100%"));
  run(saved);
  run(QString(saved).replace(u"encryptedvalue"_s, u"defaultvalue = new\r\nencryptedvalue"_s), u"new"_s);
}

TEST_F(Credentials, AreKeptWhereOnlyTheUserCanReadThem) {
  for (const QString& persistence : {u"LocalMachine"_s, u"Session"_s}) {
    RunActions({}, WriteAction(persistence));
    const bool isForSession = persistence == u"Session";
    int count = 0;
    QDirIterator files(isForSession ? Platform::SessionFolder() : Platform::CredentialsFolder(), QDir::Files);
    while (files.hasNext()) {
      const QByteArray content = ReadFile(files.next());
      EXPECT_EQ(files.fileInfo().permissions() & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
      for (const QString& text : {Secret, u"app"_s}) {
        EXPECT_FALSE(content.contains(text.toUtf8()));
        EXPECT_FALSE(content.contains(EncodeText(text, TTextEncoding::Utf16LE)));
      }
      ++count;
    }
    EXPECT_EQ(count, 2);
    EXPECT_EQ(TCredentialManager::ReadCredential(u"app"_s, TWinCredentialType::Generic)->Secret, Secret);
  }
  // The last one has taken the place of the other.
  QDir(Platform::SessionFolder()).removeRecursively();
  EXPECT_FALSE(TCredentialManager::ReadCredential(u"app"_s, TWinCredentialType::Generic));
}

TEST_F(Credentials, SayWhatIsWrong) {
  const auto write = [](const QString& application, const QString& user, const QString& secret) {
    return MessageOf([&] {
      TCredentialManager::WriteCredential(
          {.ApplicationName = application, .UserName = user, .Secret = secret});
    });
  };
  EXPECT_EQ(write({}, {}, {}), u"applicationName is required"_s);
  EXPECT_EQ(write(u"a"_s, {}, {}), u"userName is required"_s);
  EXPECT_EQ(write(u"a"_s, u"u"_s, {}), u"secret is required"_s);
  EXPECT_EQ(write(u"a"_s, u"u"_s, QString(1281, u'x')), u"The secret message has exceeded 2560 bytes."_s);
  EXPECT_EQ(write(u"a"_s, u"u"_s, QString(1280, u'x')), QString());
  const auto type = TWinCredentialType::Generic;
  EXPECT_EQ(TCredentialManager::ReadCredential(u"a"_s, type)->ToString(),
            u"CredentialType: 1, ApplicationName: a, UserName: u, Comment: "_s);
  QFile::remove(Platform::CredentialsFolder() + u"/key"_s);
  EXPECT_NE(MessageOf([&] { TCredentialManager::ReadCredential(u"a"_s, type); }), QString());
  EXPECT_NE(write(u"b"_s, u"u"_s, u"s"_s), QString());
}

TEST_F(Credentials, ChangeNothingThatProjectsKeep) {
  const auto variables = New<TVariableNamespace>();
  const auto variable =
      variables->AddVariable({.Name = u"S"_s, .Type = TVariableType::btInteger, .DefaultValue = u"7"_s});
  const auto stored = [&] {
    QStringList lines;
    for (const TPropertyInfo* property : variable->GetClass().GetProperties())
      if (property->IsPublished() && property->IsStored(*variable))
        lines += property->GetName() + u'=' + property->GetText(*variable);
    return lines;
  };
  const QStringList before = stored();
  variables->SetSecretValue(u"S", Secret);
  EXPECT_EQ(variable->GetAsString(), Secret);
  EXPECT_TRUE(variable->GetIsPassword());
  EXPECT_TRUE(variable->Clone()->GetIsPassword());
  EXPECT_EQ(stored(), before);
  variables->ResetVariables();
  EXPECT_FALSE(variable->GetIsPassword());
  EXPECT_EQ(variable->GetAsString(), u"7"_s);
}

}  // namespace
}  // namespace Tarvo
