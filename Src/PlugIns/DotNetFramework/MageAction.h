#pragma once

#include "PlugIns/DotNetFramework/DotNetAction.h"

namespace Tarvo {

enum class TKQDotNetManifestMode { mmApplication, mmDeployment, mmUpdate };

// Makes and updates the manifests by which applications are installed from the network.
class TKQMageAction : public TKQDotNetAction {
 public:
  static void Describe(TClass<TKQMageAction, TKQDotNetAction>& c);
  TKQMageAction() { FLiveOutput = false; }
  TKQDotNetToolType GetDotNetToolType() const override { return TKQDotNetToolType::ttSDK; }
  QString GetDotNetTool() const override { return u"mage.exe"_s; }
  QString GetFormattedDescription() const override { return DescribeWith(FProjectName); }

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  bool GetCommandLine(TCommandLine& line) override;
  QString GetStartingDir(const QString&) override { return ExpandWorkingFolder(FProjectPath); }
  void OnProcessOutput(const TStringList& lines) override;
  bool InterpretResult(int exitCode) override { return exitCode == 0 && !FIsRefused; }

 private:
  void AddCommonArguments(TCommandLine& line);

  QString FProjectPath, FProjectName, FApplicationFilesPath, FVersion;
  bool FInstallLocal = true;
  TKQDotNetManifestMode FManifestType = TKQDotNetManifestMode::mmApplication;
  QString FCertificate, FCertPassword;
  bool FSignManifest = false;
  QString FProviderUrl, FAppManifestPath, FAppToFile, FDeployToFile, FUpdateTarget;
  QString FTargetProcessor = u"msil"_s, FTrustLevel = u"Intranet"_s;
  bool FIsRefused = false;  // the tool does not know a parameter
};

void RegisterMage();

}  // namespace Tarvo
