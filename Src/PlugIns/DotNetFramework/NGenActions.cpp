#include "PlugIns/DotNetFramework/NGenActions.h"

#include "Utils/Objects/ClassTable.h"
#include "Utils/Strings.h"

namespace Tarvo {

void TKQNGen20BaseAction::Describe(TClass<TKQNGen20BaseAction, TKQDotNetAction>& c) {
  c.Property("Queued", &TKQNGen20BaseAction::FQueued).Default(false);
  c.Property("Verbose", &TKQNGen20BaseAction::FVerbose).Default(false);
}

bool TKQNGen20BaseAction::GetCommandLine(TCommandLine& line) {
  line.SetDefValueSep(u":"_s);
  line.AddArgument(GetNGenCommand());
  AddAssembly(line);
  if (FQueued) AddQueue(line);
  AddSwitches(line, {{FVerbose, u"/verbose"_s}});
  return true;
}

void TKQNGen20BaseAction::BeforeExecute(TCommandLine& line) {
  TKQDotNetAction::BeforeExecute(line);
  LogInfo(u"Command line : ngen "_s + line.GetAsLogString());
}

void TKQNGen20UninstallAction::Describe(TClass<TKQNGen20UninstallAction, TKQNGen20BaseAction>& c) {
  using T = TKQNGen20UninstallAction;
  c.StoredAs("action.dotnet.ngen.uninstall").Title("NGen 2.0 Uninstall Native Image");
  c.HelpPage("Plugins\\DotNetNGenUninstall.html", 5130);
  c.Property("AssemblyName", &T::FAssemblyName);
  c.Property("AssemblyPath", &T::FAssemblyPath);
  c.Property("UseAssemblyName", &T::FUseAssemblyName).Default(false);
  c.Property("Debug", &T::FDebug).Default(false);
  c.Property("Profile", &T::FProfile).Default(false);
  c.Property("NoDep", &T::FNoDep).Default(false);
  c.Property("UseExecConfig", &T::FUseExecConfig).Default(false);
  c.Property("ExeConfigPath", &T::FExeConfigPath);
  c.Property("UseAppBase", &T::FUseAppBase).Default(false);
  c.Property("AppBasePath", &T::FAppBasePath);
}

QString TKQNGen20UninstallAction::GetFormattedDescription() const {
  return DescribeWith(FUseAssemblyName ? FAssemblyName : FAssemblyPath);
}

// With its own message besides the reason, which is in the log then.
QString TKQNGen20UninstallAction::ExpandOrRaise(const QString& name, const QString& text,
                                                const QString& message) {
  QString expanded;
  if (!TryExpandExpression(name, text, expanded, true)) throw EFailAction(name + message);
  return expanded;
}

// The tool starts in the folder of this file, so its path has to be a full one.
QString TKQNGen20UninstallAction::GetAssemblyFile() {
  return ToFullPath(ExpandOrRaise(u"Assembly Path"_s, FAssemblyPath, u" could not be expanded."_s));
}

void TKQNGen20UninstallAction::AddAssembly(TCommandLine& line) {
  line.AddArgument({}, FUseAssemblyName
                           ? ExpandOrRaise(u"Assembly Name"_s, FAssemblyName, u" could not be expanded."_s)
                           : GetAssemblyFile());
  AddSwitches(line, {{FDebug, u"/Debug"_s}, {FProfile, u"/Profile"_s}, {FNoDep, u"/NoDependencies"_s}});
  const QString isInvalid = u" is invalid."_s;
  if (FUseExecConfig)
    line.AddArgument(u"/ExeConfig"_s,
                     ToHostPath(ExpandOrRaise(u"Exe Config Path"_s, FExeConfigPath, isInvalid)));
  if (FUseAppBase)
    line.AddArgument(u"/AppBase"_s, ToHostPath(ExpandOrRaise(u"App base path"_s, FAppBasePath, isInvalid)));
}

QString TKQNGen20UninstallAction::GetStartingDir(const QString&) {
  return FUseAssemblyName ? QString() : ExtractFilePath(GetAssemblyFile());
}

void TKQNGen20InstallAction::Describe(TClass<TKQNGen20InstallAction, TKQNGen20UninstallAction>& c) {
  c.StoredAs("action.dotnet.ngen.install").Title("NGen 2.0 Install Native Image");
  c.HelpPage("Plugins\\DotNetNGenInstall.html", 5120);
  c.Property("QueuePriority", &TKQNGen20InstallAction::FQueuePriority).Default(3);
}

void TKQNGen20InstallAction::AddQueue(TCommandLine& line) const {
  line.AddArgument(u"/queue"_s, QString::number(FQueuePriority));
}

void TKQNGen20UpdateAction::Describe(TClass<TKQNGen20UpdateAction, TKQNGen20BaseAction>& c) {
  c.StoredAs("action.dotnet.ngen.update").Title("NGen 2.0 Update Native Images");
  c.HelpPage("Plugins\\DotNetNGenUpdate.html", 5140);
}

}  // namespace Tarvo
