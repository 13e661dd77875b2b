#pragma once

#include "Actions/Base.h"
#include "Options/OptionsObject.h"

namespace Tarvo {

class TCommandLine;

class TKQFxCopOptions : public TKQOptionsObject {
 public:
  static void Describe(TClass<TKQFxCopOptions, TKQOptionsObject>& c);
  QString GetOptionsCategory() const override { return u".Net Tools"_s; }
  QString GetOptionKey() const override { return u"FxCop"_s; }

  // The path of the tool. Where the user has named none, one that is installed is found, and kept.
  QString GetFxCopExe() const;
  void SetFxCopExe(const QString& path) { Change(FFxCopExe, path); }
  QString ReplaceFxCopDir(const QString& text) const;  // puts its folder in place of each "$(FxCopDir)"

 private:
  QString GetStoredFxCopExe() const { return FFxCopExe.Get(); }

  mutable TGuarded<QString> FFxCopExe;
};

// Checks assemblies against rules, and sends the number of messages as a metric of the run.
class TKQFxCopAction : public TKQAction {
 public:
  static void Describe(TClass<TKQFxCopAction, TKQAction>& c);
  TKQFxCopAction() { SetCanTerminate(true); }
  QString GetFormattedDescription() const override;
  QString GetCopyRight() const override;

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  bool Execute() override;

 private:
  QString Expand(const QString& name, const QString& value) const;
  TStringList ExpandList(const QString& name, const QString& list) const;
  void AddParams(TCommandLine& line) const;
  bool SendErrorMessage(int exitCode);
  void LogOutput(const TStringList& lines);

  // Lists are in comma text.
  QString FProjectFile, FTargets, FRules, FDirectories, FOutputFilename, FImportReports, FPlatformFolder;
  QString FAnalyzeTypes, FTransformationXSL, FOutXSL, FCulture, FAdditionalCommandLineArgs, FExludeRules;
  bool FCaptureOutput = true, FSummaryReport = false, FVerboseReport = false, FUpdateProjectFile = false;
  bool FIgnoreGenerated = false, FApplyXSLToReport = false, FSearchGac = false;
};

void RegisterFxCop();

}  // namespace Tarvo
