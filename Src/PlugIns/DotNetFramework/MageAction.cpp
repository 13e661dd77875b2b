#include "PlugIns/DotNetFramework/MageAction.h"

#include <algorithm>

#include "Actions/Secrets.h"
#include "PlugIns/DotNetFramework/BasePages.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

using enum TKQDotNetManifestMode;
using enum TQuoted;

void TKQMageAction::Describe(TClass<TKQMageAction, TKQDotNetAction>& c) {
  using T = TKQMageAction;
  c.StoredAs("action.dotnet.mage")
      .Title("Manifest Generation and Editing Tool [MAGE]")
      .Help("Makes or changes the manifests of a ClickOnce application, by mage.");
  c.HelpPage("Plugins\\DotNetMage.html", 6900);
  c.Property("ProjectPath", &T::FProjectPath);
  c.Property("ProjectName", &T::FProjectName);
  c.Property("ApplicationFilesPath", &T::FApplicationFilesPath);
  c.Property("Version", &T::FVersion);
  c.Property("InstallLocal", &T::FInstallLocal).Default(true);
  c.Property("ManifestType", &T::FManifestType).Default(mmApplication);
  c.Property("Certificate", &T::FCertificate);
  c.Property("CertPassword", &T::FCertPassword).Encrypted().Secret();
  c.Property("SignManifest", &T::FSignManifest)
      .Default(false)
      .Help("Kept for older projects, without effect");
  c.Property("ProviderUrl", &T::FProviderUrl);
  c.Property("AppManifestPath", &T::FAppManifestPath);
  c.Property("AppToFile", &T::FAppToFile);
  c.Property("DeployToFile", &T::FDeployToFile);
  c.Property("UpdateTarget", &T::FUpdateTarget);
  c.Property("TargetProcessor", &T::FTargetProcessor).Default(u"msil"_s);
  c.Property("TrustLevel", &T::FTrustLevel).Default(u"Intranet"_s);
}

bool TKQMageAction::Validate(TKQActionValidationError& errors) {
  bool result = TKQDotNetAction::Validate(errors);
  result &= CheckIsSet(errors, FProjectPath, u"Project Path"_s, u"Project path is not set"_s);
  result &= CheckIsSet(errors, FProjectName, u"Project Name"_s, u"Project name is not set"_s);
  if (FManifestType == mmApplication)
    result &= CheckIsSet(errors, FApplicationFilesPath, u"Application Files"_s,
                         u"Application files path is not set"_s);
  if (FManifestType == mmDeployment)
    result &= CheckIsSet(errors, FAppManifestPath, u"Application Manifest Path"_s, u"Path not set"_s);
  if (!FCertPassword.isEmpty())
    result &=
        CheckIsSet(errors, FCertificate, u"Certificate Password"_s, u"A Certificate has not been set"_s);
  return result;
}

bool TKQMageAction::GetCommandLine(TCommandLine& line) {
  FIsRefused = false;
  switch (FManifestType) {
    case mmApplication:
      line.AddArgument(u"-New Application"_s);
      AddCommonArguments(line);
      AddIfSet(line, u"-ToFile"_s, ExpandPath(u"ToFilename"_s, FAppToFile), qtDouble);
      if (FTrustLevel != u"Intranet") AddIfSet(line, u"-TrustLevel"_s, FTrustLevel, qtDouble);
      line.AddArgument(
          u"-FromDirectory"_s,
          ExcludeTrailingPathDelimiter(ExpandPath(u"ApplicationFilesPath"_s, FApplicationFilesPath, true)),
          qtDouble);
      break;
    case mmDeployment:
      line.AddArgument(u"-New Deployment"_s);
      AddCommonArguments(line);
      AddIfSet(line, u"-ToFile"_s, ExpandPath(u"ToFilename"_s, FDeployToFile), qtDouble);
      line.AddArgument(u"-AppManifest"_s, ExpandPath(u"AppManifestPath"_s, FAppManifestPath, true), qtDouble);
      line.AddArgument(u"-ProviderUrl"_s, ExpandOrFail(u"ProviderUrl"_s, FProviderUrl, true), qtDouble);
      line.AddArgument(u"-Install"_s, FInstallLocal ? u"true"_s : u"false"_s, qtDouble);
      break;
    case mmUpdate:
      line.AddArgument(u"-Update"_s);
      line.AddArgument({}, ExpandPath(u"TargetManifest"_s, FUpdateTarget, true), qtDouble);
      AddCommonArguments(line);
      break;
  }
  LogInfo(line.GetAsLogString());
  return true;
}

void TKQMageAction::AddCommonArguments(TCommandLine& line) {
  line.AddArgument(u"-Name"_s, ExpandOrFail(u"ProjectName"_s, FProjectName, true), qtDouble);
  AddIfSet(line, u"-Version"_s, ExpandOrFail(u"Version"_s, FVersion), qtDouble);
  if (FTargetProcessor != u"msil") AddIfSet(line, u"-Processor"_s, FTargetProcessor, qtDouble);
  AddIfSet(line, u"-CertFile"_s, ExpandPath(u"Certificate"_s, FCertificate), qtDouble);
  const QString password = ExpandSecret(*this, u"CertPassword"_s, FCertPassword).GetText();
  if (!password.isEmpty()) line.AddPasswordArgument(u"-Password"_s, password, qtDouble);
}

void TKQMageAction::OnProcessOutput(const TStringList& lines) {
  FIsRefused = std::ranges::any_of(
      lines, [](const QString& line) { return line.contains(u"Unrecognized command line argument"); });
}

// Pages

namespace {

constexpr char Manifests[] = "Manifest Files (*.manifest)|*.manifest|All Files|*.*";

class TKQMageActionFrame : public TDotNetToolBaseFrame {
 public:
  TKQMageActionFrame() : TDotNetToolBaseFrame("Mage Options") {
    Text("ProjectPath", "Project path").Button(SelectFolder());
    Text("ProjectName", "Project name");
    Text("Version", "Project version");
    DropDown("TargetProcessor", "Target processor").Choices({"msil", "x86", "ia64", "amd64"});
    DropDown("TrustLevel", "Trust level").Choices({"Internet", "Intranet", "FullTrust"});
    Heading("Manifest signing");
    Text("Certificate", "Certificate path").Button(OpenFile("Certificate Files (*.pfx)|*.pfx|All Files|*.*"));
    Password("CertPassword", "Certificate password");
  }
};

class TKQMageModeFrame : public TPropertyPage {
 public:
  TKQMageModeFrame() : TPropertyPage("Manifest Options") {
    Heading("Manifest options");
    Radio("ManifestType", mmApplication, "Application manifest");
    Text("ApplicationFilesPath", "Application files")
        .Button(SelectFolder())
        .EnabledWhen("ManifestType", mmApplication);
    Text("AppToFile", "Filename (leave blank for default)")
        .Button(SaveFile(Manifests))
        .EnabledWhen("ManifestType", mmApplication);
    Radio("ManifestType", mmDeployment, "Deployment manifest");
    Text("AppManifestPath", "Application manifest path")
        .Button(OpenFile(Manifests))
        .EnabledWhen("ManifestType", mmDeployment);
    Text("ProviderUrl", "Provider URL").EnabledWhen("ManifestType", mmDeployment);
    CheckBox("InstallLocal", "Allow local install").EnabledWhen("ManifestType", mmDeployment);
    Text("DeployToFile", "Filename (leave blank for default)")
        .Button(SaveFile("Application Files (*.application)|*.application|All Files|*.*"))
        .EnabledWhen("ManifestType", mmDeployment);
    Radio("ManifestType", mmUpdate, "Update manifest");
    Text("UpdateTarget", "Target manifest")
        .Button(OpenFile("All Files|*.*"))
        .EnabledWhen("ManifestType", mmUpdate);
  }
};

}  // namespace

void RegisterMage() { RegisterTool<TKQMageAction, TKQMageActionFrame, TKQMageModeFrame>(); }

}  // namespace Tarvo
