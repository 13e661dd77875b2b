#include "PlugIns/DotNetFramework/OptionsAction.h"

#include "PlugIns/DotNetFramework/BasePages.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TDotNetOptionsAction::Describe(TClass<TDotNetOptionsAction, TKQDotNetAction>& c) {
  c.Property("Options", &TDotNetOptionsAction::FOptions);
  c.Property("StartDir", &TDotNetOptionsAction::FStartDir);
}

bool TDotNetOptionsAction::Validate(TKQActionValidationError& errors) {
  const bool result = TKQDotNetAction::Validate(errors);
  return CheckIsSet(errors, FStartDir, GetFolderName(), GetFolderName() + u" has not been set"_s) && result;
}

// A line break separates parameters, as a blank does.
bool TDotNetOptionsAction::GetCommandLine(TCommandLine& line) {
  line.AddArgument(TStringList::FromText(ExpandOrFail(u"Options"_s, FOptions)).Join(u" "));
  return true;
}

QString TDotNetOptionsAction::GetStartingDir(const QString&) { return ExpandWorkingFolder(FStartDir); }

void TALGenericAL::Describe(TClass<TALGenericAL, TDotNetOptionsAction>& c) {
  c.StoredAs("action.dotnet.al")
      .Title("Run AL.EXE")
      .Help("Runs al, the assembly linker, with arguments of your own.")
      .HelpPage("Plugins\\DotNetAL.html", 2750);
}

void TASPIISRegGeneric::Describe(TClass<TASPIISRegGeneric, TDotNetOptionsAction>& c) {
  c.StoredAs("action.dotnet.aspnet.iis")
      .Title("ASP.Net IIS Registration")
      .Help("Registers ASP.NET with the web server, by aspnet_regiis.");
  c.HelpPage("Plugins\\DotNetASPIISReg.html", 2760);
}

bool TASPIISRegGeneric::GetCommandLine(TCommandLine& line) {
  FIsAccepted = true;
  return TDotNetOptionsAction::GetCommandLine(line);
}

void TASPIISRegGeneric::OnStdOutData(TKQProcess& process, const QString& text) {
  TDotNetOptionsAction::OnStdOutData(process, text);
  if (text.contains(u"Invalid arguments") || text.contains(u"ASP.NET REGISTRATION OPTIONS"))
    FIsAccepted = false;
}

void TASPIISRegGeneric::OnStdErrData(TKQProcess& process, const QString& text) {
  TDotNetOptionsAction::OnStdErrData(process, text);
  FIsAccepted = false;
}

// Pages

namespace {

class TALGenericFrame : public TOptionsFrame {
 public:
  TALGenericFrame() : TOptionsFrame("Run AL.EXE", "AL.EXE command line options") {}
};

class TASPdotNetIISInstallFrame : public TOptionsFrame {
 public:
  TASPdotNetIISInstallFrame()
      : TOptionsFrame("ASP .Net IIS Install", "ASPNET_REGIISS.EXE command line options") {}
};

}  // namespace

void RegisterAL() { RegisterTool<TALGenericAL, TALGenericFrame>(); }

void RegisterASPIISReg(bool withPages) {
  RegisterOfferedTool<TASPIISRegGeneric, TASPdotNetIISInstallFrame>(u"RUNASPNETREGIIS"_s, withPages);
}

}  // namespace Tarvo
