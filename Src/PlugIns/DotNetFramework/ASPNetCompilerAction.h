#pragma once

#include "PlugIns/DotNetFramework/DotNetAction.h"

namespace Tarvo {

enum class TPathSpecifier { apVirtual, apMetabase, apVirtualPhysical };  // how the application is named
enum class TStrongName { snNone, snKeyFile, snKeyContainer };

// Compiles a web application before it is first asked for, in place or into another folder.
class TASPNetCompilerAction : public TKQDotNetAction {
 public:
  static void Describe(TClass<TASPNetCompilerAction, TKQDotNetAction>& c);
  TKQDotNetToolType GetDotNetToolType() const override { return TKQDotNetToolType::ttFramework; }
  QString GetDotNetTool() const override { return u"aspnet_compiler.exe"_s; }
  QString GetMinimumSDKVersion() const override { return u"v2.0"_s; }
  QString GetFormattedDescription() const override;

  TPathSpecifier GetUsePathSpecifier() const { return FUsePathSpecifier; }
  void SetUsePathSpecifier(TPathSpecifier specifier) { FUsePathSpecifier = specifier; }
  bool GetUseTargetDir() const { return FUseTargetDir; }
  bool GetFullRebuild() const { return FFullRebuild; }
  void SetFullRebuild(bool rebuild) { FFullRebuild = rebuild; }

 protected:
  bool Validate(TKQActionValidationError&) override { return true; }
  bool GetCommandLine(TCommandLine& line) override;
  void BeforeExecute(TCommandLine& line) override;
  QString GetStartingDir(const QString& executable) override;

 private:
  void AddApplication(TCommandLine& line) const;
  void AddTarget(TCommandLine& line) const;
  void AddStrongName(TCommandLine& line) const;

  TPathSpecifier FUsePathSpecifier = TPathSpecifier::apVirtual;
  QString FFullMetabasePath, FVirtualDirPath = u"/"_s, FPhysicalDirPath;
  bool FMakeUpdatable = false, FOverwrite = false, FDebug = false, FUseTargetDir = false;
  QString FTargetDirPath;
  bool FFullRebuild = false;
  TStrongName FUseStrongName = TStrongName::snNone;
  QString FKeyFilePath, FKeyContainerName;
  bool FAllowPartiallyTrusted = false, FDelaySigning = false, FFixedNames = false, FErrorStack = false;
  QString FStartingDirectory;
};

void RegisterASPNetCompiler(bool withPages);

}  // namespace Tarvo
