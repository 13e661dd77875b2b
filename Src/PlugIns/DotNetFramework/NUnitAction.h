#pragma once

#include "BuiltIn/Programs/ExecuteBaseAction.h"
#include "PlugIns/DotNetFramework/NUnitResults.h"

namespace Tarvo {

enum class TNUnitCategoryMaskType { None, Include, Exclude };

// Runs unit tests, and sends what has become of them as metrics of the run.
class TKQNUnitAction : public TKQExecuteAbstractAction {
 public:
  static void Describe(TClass<TKQNUnitAction, TKQExecuteAbstractAction>& c);
  TKQNUnitAction() { FCaptureStdErr = true; }
  QString GetFormattedDescription() const override;

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  bool Execute() override;
  QString GetExecutable() override;
  QString GetStartingDir(const QString& executable) override;
  bool GetCommandLine(TCommandLine& line) override;
  bool InterpretResult(int exitCode) override;

 private:
  QString ExpandFile(const QString& propertyName, const QString& file, bool failIfBlank = false) const;
  QString PrepareResultFile();
  void UseTemporaryFile();
  void AddFiles(TCommandLine& line) const;
  void AddForVersion26(TCommandLine& line);
  void AddForVersion30(TCommandLine& line);
  QString ExpandFrameworkVersion() const;
  void LogTransformedResults();
  void RegisterResults();
  void SendResults(const TKQUnitTestRun& run);

  TNUnitVersion FNUnitVersion = TNUnitVersion::Version26;
  bool FUseProjectFile = true;
  QString FProjectFile, FFixture, FXMLOutputFile, FTransformFile, FProjectConfig, FFrameworkVer;
  QString FWhereExpression, FCategoryMask;
  TStringList FAssemblies;
  TNUnitCategoryMaskType FCategoryMaskType = TNUnitCategoryMaskType::None;
  bool FNoLogo = false, FXMLToConsole = false, FFailIfNoTests = false, FNoThread = false, FNoShadow = false;
  bool FSetFrameworkVer = false;
  bool FCorvandRegisterResults = false, FCorvandFailIfTestsFail = true, FCorvandFailIfTestsError = true;
  bool FCorvandQuiet = false, FCorvandVerbose = false;

  QString FResultFile;  // of the run
  bool FIsTemporary = false;
};

void RegisterNUnit();

}  // namespace Tarvo
