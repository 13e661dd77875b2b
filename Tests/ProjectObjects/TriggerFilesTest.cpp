// The changed files that have started a run.
#include <QTemporaryDir>

#include "ProjectObjects/CorvandContext.h"
#include "ProjectObjects/TriggerFiles.h"
#include "TestProject.h"
#include "Utils/ReplaceFile.h"

namespace Tarvo {
namespace {

class TriggerFile : public testing::Test {
 protected:
  ~TriggerFile() override { TriggerFiles()->Clear(); }
  QString Write(const QByteArray& content) {
    const QString path = Folder.filePath(u"trigger.xml"_s);
    ReplaceFile(path, content);
    return path;
  }
  const QTemporaryDir Folder;
  const std::shared_ptr<TObjectProject> Project = New<TObjectProject>();
};

TEST_F(TriggerFile, ComesFromTheServer) {
  TTriggerFile file{
      .FileName = u"a \"b\".txt"_s, .Version = u"7"_s, .UserName = u"ann"_s, .Action = u"Modified"_s};
  EXPECT_EQ(file.ToXMLString(),
            u"<FileModificationItem name=\"a &quot;b&quot;.txt\"><values><value type=\"Version\">7</value>"
            u"<value type=\"Action\">Modified</value><value type=\"User\">ann</value></values>"
            u"</FileModificationItem>"_s);
  const QString path =
      Write("<TriggerOutput TriggerName=\"Main\"><ArrayOfModifications>" + file.ToXMLString().toUtf8() +
            "<FileModificationItem name=\"c.txt\"/></ArrayOfModifications></TriggerOutput>");
  EXPECT_TRUE(TriggerFiles()->LoadFromFile(path));
  EXPECT_EQ(TriggerFiles()->ToString(), u"a \"b\".txt|Modified|ann|\r\nc.txt|||\r\n"_s);
  EXPECT_EQ(TriggerFiles()->GetTriggerName(), u"Main"_s);
  EXPECT_EQ(Project->Expand(u"%KQTriggerFiles% %KQTriggerFiles.Count%"_s), path + u" 2"_s);

  const auto item = Call(*TriggerFiles(), u"Item", 0).ToObject();
  EXPECT_EQ(Call(*item, u"Version").ToText(), u"7"_s);
  EXPECT_EQ(Call(*TriggerFiles(), u"Item", 2).ToObject(), nullptr);

  EXPECT_FALSE(TriggerFiles()->LoadFromFile(u"/no/such/file"_s));
  EXPECT_EQ(TriggerFiles()->GetCount(), 2);
  EXPECT_FALSE(TriggerFiles()->LoadFromFile(Write("no XML")));
  EXPECT_EQ(TriggerFiles()->GetCount(), 0);
}

TEST_F(TriggerFile, StandsInExpressions) {
  EXPECT_EQ(Project->Expand(u"<%KQTriggerFiles.File(3).UserName%>"_s), u"<>"_s);
  const auto context = New<TKQCorvandContext>();
  EXPECT_FALSE(TriggerFiles()->LoadFromCorvandContext(*context));
  const auto file = [](const QByteArray& name, const QByteArray& action) {
    return "<file><relative-path-to-file>" + name + "</relative-path-to-file><action-name>" + action +
           "</action-name><date>2026-12-25 08:00:00</date></file>";
  };
  EXPECT_TRUE(context->LoadFromFile(Write(
      "<context context-major-version='2'><build><started-at>2026-12-25 09:00:00</started-at><changesets>"
      "<changeset><repo-changeset-id>r1</repo-changeset-id><comment><![CDATA[fix]]></comment>"
      "<created>2026-12-25 08:00:00</created><files>" +
      file("a.txt", "Modified") + file("b.txt", "Added") +
      "</files><changeset-user><name>ann</name><fullname>Ann B.</fullname></changeset-user></changeset>"
      "<changeset><created>2026-12-25 08:00:00</created><files>" +
      file("c.txt", "Deleted") +
      "</files><changeset-user><name>bob</name></changeset-user></changeset></changesets></build></"
      "context>")));
  EXPECT_TRUE(TriggerFiles()->LoadFromCorvandContext(*context));
  EXPECT_EQ(TriggerFiles()->ToString(),
            u"a.txt|Modified|Ann B.|fix\r\nb.txt|Added|Ann B.|fix\r\nc.txt|Deleted|bob|\r\n"_s);
  EXPECT_EQ(Project->Expand(u"%KQTriggerFiles.File(2).username% %KQTriggerFiles.File(1).Action%"_s),
            u"bob Added"_s);
  EXPECT_EQ(Project->Expand(u"%KQTriggerFiles.File(abc)%"_s), u"a.txt"_s);
  EXPECT_EQ(
      MessageOf([&] { Project->Expand(u"%KQTriggerFiles.File(5).UserName%"_s); }),
      u"Invalid File index. The trigger files contains [3] items, the requested index [5] is invalid."_s);
  EXPECT_EQ(MessageOf([&] { Project->Expand(u"%KQTriggerFiles.File%"_s); }),
            u"No known definition of File takes [0] argument(s). File function is defined as File(index : "
            u"integer)."_s);
}

}  // namespace
}  // namespace Tarvo
