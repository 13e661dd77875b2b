#pragma once

#include "BuiltIn/Programs/ExecuteBaseAction.h"
#include "Options/OptionsObject.h"

namespace Tarvo {

class TKQNAntOptions : public TKQOptionsObject {
 public:
  static void Describe(TClass<TKQNAntOptions, TKQOptionsObject>& c);
  QString GetOptionsCategory() const override { return u"Build Tools"_s; }
  QString GetOptionKey() const override { return u"NAnt"_s; }

  QString GetNAntLocation() const { return FNAntLocation.Get(); }  // of nant.exe; may have variables
  void SetNAntLocation(const QString& path) { Change(FNAntLocation, path); }

 private:
  TGuarded<QString> FNAntLocation;
};

enum class TNAntLogLevel { llQuiet, llNormal, llVerbose, llDebug };
enum class TNAntIndent { iDefault, i0, i1, i2, i3, i4, i5, i6 };

// Builds what a build file of NAnt describes.
class TNAntAction : public TKQExecuteAbstractAction {
 public:
  static void Describe(TClass<TNAntAction, TKQExecuteAbstractAction>& c);
  TNAntAction() { FCaptureStdErr = true; }
  QString GetFormattedDescription() const override;

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  QString GetExecutable() override;
  QString GetStartingDir(const QString&) override;
  bool GetCommandLine(TCommandLine& line) override;

 private:
  QString ExpandBuildFile() const;
  void AddFramework(TCommandLine& line, const QString& program) const;
  void AddProperties(TCommandLine& line) const;

  QString FBuildFile, FPropFile, FLogFile, FTargets, FFramework;
  TStringList FProperties;  // lines name=value
  TNAntLogLevel FLogLevel = TNAntLogLevel::llNormal;
  TNAntIndent FIndentLevel = TNAntIndent::iDefault;
  bool FOutputToLog = false, FNoLogo = false;
};

void RegisterNAnt();

}  // namespace Tarvo
