// The built-in groups: what files mean to them, and what they write.
#include "OptionFiles.h"

namespace Tarvo {
namespace {

class OptionGroups : public TOptionsTest {};

TEST_F(OptionGroups, MoveToTheSectionOfThisVersion) {
  SetUserFile(u"[Orvane_General]\r\nDebugDisplayScriptError=0\r\n"_s);
  Options().SaveOptions();
  Restart();

  QFile file(GetProductUserIniFileName());
  ASSERT_TRUE(file.open(QIODevice::ReadOnly));
  QByteArray bytes = file.readAll();
  EXPECT_TRUE(bytes.startsWith("\xEF\xBB\xBF["));
  EXPECT_FALSE(bytes.contains("Orvane_General"));
  EXPECT_TRUE(
      bytes.contains("[Scripting]\r\nEnableScriptDebugging=0\r\nOptionExplicit=0\r\nPythonLibraryDir=\r\n"
                     "AddVariablesToGlobalScope=1\r\n\r\n"));
  EXPECT_TRUE(
      bytes.contains("VariableLookupListTypes=[vsLocal,vsProject,vsSystem,vsEnvironment,vsPropertySet,"
                     "vsFileSet,vsActionListParameters]\r\n"));
  EXPECT_FALSE(bytes.replace("\r\n", "").contains('\n'));
}

TEST_F(OptionGroups, TakeDefaultsForWhatIsMissingOrWrong) {
  SetUserFile(
      u"[Variables]\r\nVariablesEditDlgCommentPos=x\r\nResetVarsOnRunFromCurrent=0\r\n"
      "VariableLookupListTypes=[vsUser,vsProject, vsNew]\r\n"_s);
  EXPECT_EQ(VariableOptions()->GetVariablesEditDlgCommentPos(), 85);
  EXPECT_FALSE(VariableOptions()->GetResetVarsOnRunFromCurrent());
  EXPECT_EQ(VariableOptions()->GetVariableLookupListTypes(),
            TKQVariableLookupListTypes{TKQVariableLookupListType::vsProject});
  EXPECT_TRUE(ScriptOptions()->GetScriptDebugging());
  EXPECT_TRUE(ValidateOptions()->GetAutoValidation());
  EXPECT_EQ(CryptoOptions()->GetDefaultCryptoAlgorithm(), TCryptoAlgorithm::Blowfish);
  EXPECT_FALSE(Options().IsModified());
}

TEST_F(OptionGroups, ChooseTheLookOfExportedLogs) {
  using enum TLogExportHtmlTheme;
  using enum TLogExportHTMLStyle;
  const struct {
    QString User, Machine;
    TLogExportHtmlTheme Theme;
    TLogExportHTMLStyle Style;
  } cases[] = {
      {u""_s, u""_s, Light, Flat},
      {u"Theme=2"_s, u"DefaultHTMLExportTemplate=CONVERTLogToHTML.xsl"_s, Dark, Flat},
      {u"Theme=1"_s, u"DefExportHtmlTheme=2\r\nDefaultHTMLExportTemplate=my.xsl"_s, Light, Custom},
      {u"Theme=1"_s, u"DefExportHtmlTheme=0\r\nDefaultHTMLExportTemplate=my.xsl\r\nDefExportHtmlStyle=1"_s,
       Dark, Tree},
      {u""_s, u"DefExportHtmlTheme=7\r\nDefaultHTMLExportTemplate="_s, Light, Flat},
  };
  for (const auto& [user, machine, theme, style] : cases) {
    SetUserFile(u"[IDEDesignTime]\r\n"_s + user);
    SetFile(GetProductIniFileName(), u"[Orvane\\Logging]\r\n"_s + machine);
    Restart();
    EXPECT_EQ(LogOptions()->GetDefLogExportHtmlTheme(), theme) << machine.toStdString();
    EXPECT_EQ(LogOptions()->GetDefLogExportHtmlStyle(), style) << machine.toStdString();
  }
}

TEST_F(OptionGroups, KeepWhatIsSaved) {
  LogOptions()->SetIncludeSearch(false);
  LogOptions()->SetOtherXMLOptions({u"a b"_s, u"\"c\""_s, u"d"_s});
  LogOptions()->SetDefExportFormat(TExportFormat::efText);
  ScriptOptions()->SetPythonLibraryDir(u"/usr/lib/ä"_s);
  ValidateOptions()->SetValidateOnRunFrom(false);
  EXPECT_TRUE(Options().IsModified());
  Options().SaveOptions(false, true);
  EXPECT_FALSE(Options().IsModified());

  const QString machineFile = GetFile(GetProductIniFileName());
  EXPECT_TRUE(
      machineFile.contains(u"\r\nIncludeOtherXMLOptions=\"a b\"\t\"\"\"c\"\"\"\td\r\nAutoCollapse=1\r\n"));
  EXPECT_TRUE(machineFile.contains(u"[Kelquin]\r\nKQVersion=7.0.0.2101\r\n"));
  Restart();
  EXPECT_FALSE(LogOptions()->GetIncludeSearch());
  EXPECT_EQ(LogOptions()->GetOtherXMLOptions(), (TStringList{u"a b"_s, u"\"c\""_s, u"d"_s}));
  EXPECT_EQ(LogOptions()->GetDefExportFormat(), TExportFormat::efText);
  EXPECT_EQ(ScriptOptions()->GetPythonLibraryDir(), u"/usr/lib/ä"_s);
  EXPECT_TRUE(ValidateOptions()->GetValidateOnRunFrom());  // is not stored

  // What is switched on for a run only is no change.
  LogOptions()->SetLiveLoggingForThisRun(true);
  LogOptions()->AssignOtherXMLOptions(u"a b\r\n\"c\"\r\nd\r\n"_s);
  EXPECT_TRUE(LogOptions()->GetLiveLogging());
  EXPECT_FALSE(Options().IsModified());
}

}  // namespace
}  // namespace Tarvo
