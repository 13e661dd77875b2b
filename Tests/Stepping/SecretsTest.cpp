// What nobody may read of a run: not in its records, and not in its log.
#include <QDir>
#include <QTemporaryDir>

#include "Stepping/TestRun.h"
#include "Utils/Files/Files.h"
#include "Utils/Streams.h"

namespace Tarvo {
namespace {

const QString Password = u"swordfish"_s, Token = u"a\"bcdef"_s;

// Sends the password in every way that there is, then the token and a word that is no secret.
bool TellEverything(TScriptedAction& action) {
  const QString text = action.ExpandExpression(u"%PWD%"_s, true);
  action.StartMessageGroup(u"group "_s + text, TMessageGroupType::gtMessages, TStatusTag::Information);
  action.LogInfo(u"message "_s + text);
  action.EndMessageGroup();
  action.SendProgress(u"progress "_s + text, 50);
  action.SendMetricString(u"metrics"_s, u"name"_s, u"metric "_s + text, true);
  action.SetLogTitle(u"run "_s + text);
  action.ShowInLogTitle(u"title "_s + text);
  action.AddSecret(Token);
  action.LogInfo(u"run --token \"a\\\"bcdef\" public"_s);
  throw std::runtime_error("error " + text.toStdString());
}

TEST_F(TRunTest, ShowsNoSecretAnywhere) {
  const QTemporaryDir folder;
  const QString file = folder.filePath(u"P.orp5"_s);
  TFileWriter::SaveToFile(file, u"project\nbegin\nend\n"_s, true, TTextEncoding::Utf8);
  Application->LoadProject(file);
  Application->GetProject()->GetVariables()->AddVariable(
      {.Name = u"PWD"_s, .Type = TVariableType::btPassword, .DefaultValue = Password});
  Runner.SetProject(Application);
  const auto action = Add();
  action->OnExecute = TellEverything;
  action->SetActionLogTitle(u"started with "_s + Password);
  Run();
  EXPECT_FALSE(Runner.GetRunResult());
  const QString errors = Runner.GetResult()->Failure.Errors;
  EXPECT_TRUE(errors.contains(u"error *****"_s)) << errors.toStdString();

  Runner.SetProject(nullptr);
  Application->CloseProject();
  bool isComplete = false;
  for (const QFileInfo& entry : QDir(folder.path()).entryInfoList({u"*.log5*"_s}, QDir::Files)) {
    const QByteArray log = ReadFile(entry.filePath());
    for (const QString& secret : {Password, Token, u"a\\\"bcdef"_s})
      EXPECT_FALSE(log.contains(secret.toUtf8())) << secret.toStdString();
    isComplete |= log.contains("message *****") && log.contains("--token \"*****\" public");
  }
  EXPECT_TRUE(isComplete);
}

// A password remains a secret when its variable has another value, or is out of sight.
TEST_F(TRunTest, KeepsSecretsUntilItsEnd) {
  struct TTexts : IMessageTarget {
    void HandleMessage(const TCoreMessage& message) override {
      if (message.MsgID == TCoreActionStatusMessage::ID)
        List.push_back(message.As<TCoreActionStatusMessage>().MessageText);
    }
    std::vector<QString> List;
  };
  const auto texts = std::make_shared<TTexts>();
  Dispatcher->SetTarget(texts);
  const auto group = Add<TGroupAction>();
  group->GetVariableNameSpace()->AddVariable(
      {.Name = u"PWD"_s, .Type = TVariableType::btPassword, .DefaultValue = Password});
  Add(group)->OnExecute = [](TScriptedAction& action) {
    action.LogInfo(u"inside"_s);
    action.SetVariable(u"PWD"_s, u"another"_s);
    return true;
  };
  Add()->OnExecute = [](TScriptedAction& action) {
    action.LogInfo(Password + u" and another"_s);
    return true;
  };
  Run();
  EXPECT_THAT(texts->List, testing::ElementsAre(u"inside"_s, u"***** and *****"_s));
}

}  // namespace
}  // namespace Tarvo
