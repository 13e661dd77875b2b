#include "PlugIns/DotNetFramework/Compilers/ProjectFile.h"
#include "PlugIns/DotNetFramework/Compilers/SourceClass.h"
#include "Tools.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class ProjectFile : public TDotNetTest {
 protected:
  std::vector<QString> GetConfigs(const QString& name, const QByteArray& content) const {
    Write(name, content);
    return LoadConfigListFromProject(File(name), u"CSHARP"_s);
  }
};

TEST_F(ProjectFile, HasConfigurations) {
  EXPECT_THAT(
      GetConfigs(u"a.csproj"_s,
                 "<VisualStudioProject><CSHARP><Build><Settings><Config Name='A&B&amp;C&#233;&lt;&gt;&x;'/>"
                 "<Config Name='Debug'/></Settings></Build></CSHARP></VisualStudioProject>"),
      ElementsAre(u"A&B&Cé<>&x;"_s, u"Debug"_s));
  EXPECT_THAT(GetConfigs(u"a.BdsProj"_s,
                         "<BorlandProject><CSharp.Personality><Options><OptionsSet Name='Debug'/></Options>"
                         "</CSharp.Personality></BorlandProject>"),
              ElementsAre(u"Debug"_s));
  EXPECT_THAT(GetConfigs(u"a.csproj"_s, "<VisualStudioProject"), IsEmpty());
  EXPECT_THAT(LoadConfigListFromProject(File(u"none.csproj"_s), u"CSHARP"_s), IsEmpty());
}

TEST(SourceClass, IsTheFirstOneThatCounts) {
  const struct {
    QString (*Find)(const QString& source);
    QString Source, Name;
  } cases[] = {
      {FindCSharpClass, u"// namespace X\nnamespace Demo.Tools\n{\n\tpublic class Form1 : Form"_s,
       u"Demo.Tools.Form1"_s},
      {FindCSharpClass, u"/* The class A\nof namespace B */\r\nnamespace Demo{\r\nclass Größe{"_s,
       u"Demo.Größe"_s},
      {FindCSharpClass, u"[A(\"class B\")] class A {} namespace Demo { class C:B {"_s, u"Demo.C"_s},
      {FindCSharpClass, u"public class Form1 : Form"_s, {}},
      {FindVisualBasicClass, u"' a Class of\nEnd Class\nPublic class Form1 ' ours\nEnd Class"_s, u"Form1"_s},
      {FindVisualBasicClass, u"NAMESPACE Demo\r\n<A(\"a Class b\")> _\r\nClass Form1: Inherits Form"_s,
       u"Demo.Form1"_s},
      {FindJSharpClass, u"package demo; class A {} // public class B\npublic class Form1{"_s, u"Form1"_s},
      {FindJSharpClass, u"class Form1"_s, {}}};
  for (const auto& [find, source, name] : cases) EXPECT_EQ(find(source), name) << source.toStdString();
}

}  // namespace
}  // namespace Tarvo
