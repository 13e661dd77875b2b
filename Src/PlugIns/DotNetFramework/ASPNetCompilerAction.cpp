#include "PlugIns/DotNetFramework/ASPNetCompilerAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

using enum TPathSpecifier;
using enum TStrongName;

void TASPNetCompilerAction::Describe(TClass<TASPNetCompilerAction, TKQDotNetAction>& c) {
  using T = TASPNetCompilerAction;
  c.StoredAs("action.dotnet.asp.net.compiler").Title("Precompile ASP.NET 2.0 Application");
  c.HelpPage("Plugins\\DotNetASPCompiler.html", 4950);
  c.Property("UsePathSpecifier", &T::FUsePathSpecifier).Default(apVirtual);
  c.Property("FullMetabasePath", &T::FFullMetabasePath);
  c.Property("VirtualDirPath", &T::FVirtualDirPath).Default(u"/"_s);
  c.Property("PhysicalDirPath", &T::FPhysicalDirPath);
  c.Property("MakeUpdatable", &T::FMakeUpdatable).Default(false);
  c.Property("Overwrite", &T::FOverwrite).Default(false);
  c.Property("Debug", &T::FDebug).Default(false);
  c.Property("UseTargetDir", &T::FUseTargetDir).Default(false);
  c.Property("TargetDirPath", &T::FTargetDirPath);
  c.Property("FullRebuild", &T::FFullRebuild).Default(false);
  c.Property("UseStrongName", &T::FUseStrongName).Default(snNone);
  c.Property("KeyFilePath", &T::FKeyFilePath);
  c.Property("KeyContainerName", &T::FKeyContainerName);
  c.Property("AllowPartiallyTrusted", &T::FAllowPartiallyTrusted).Default(false);
  c.Property("DelaySigning", &T::FDelaySigning).Default(false);
  c.Property("FixedNames", &T::FFixedNames).Default(false);
  c.Property("ErrorStack", &T::FErrorStack).Default(false);
  c.Property("StartingDirectory", &T::FStartingDirectory);
}

QString TASPNetCompilerAction::GetFormattedDescription() const {
  return DescribeWith(FUsePathSpecifier == apMetabase ? FFullMetabasePath : FVirtualDirPath);
}

bool TASPNetCompilerAction::GetCommandLine(TCommandLine& line) {
  AddApplication(line);
  AddTarget(line);
  AddSwitches(line, {{FErrorStack, u"-errorstack"_s}});
  AddStrongName(line);
  return true;
}

void TASPNetCompilerAction::AddApplication(TCommandLine& line) const {
  if (FUsePathSpecifier == apMetabase) {
    line.AddArgument(u"-m"_s, ExpandOrFail(u"Full IIS Metabase Path"_s, FFullMetabasePath, true));
    return;
  }
  line.AddArgument(u"-v"_s, ExpandOrFail(u"Virtual Directory Path"_s, FVirtualDirPath, true));
  if (FUsePathSpecifier == apVirtualPhysical)
    line.AddArgument(u"-p"_s, ExpandPath(u"Physical Directory Path"_s, FPhysicalDirPath, true));
}

void TASPNetCompilerAction::AddTarget(TCommandLine& line) const {
  if (!FUseTargetDir) return AddSwitches(line, {{FFullRebuild, u"-c"_s}});
  AddSwitches(line, {{FMakeUpdatable, u"-u"_s}, {FOverwrite, u"-f"_s}, {FDebug, u"-d"_s}});
  line.AddArgument({}, ExpandPath(u"Target Directory Path"_s, FTargetDirPath, true));
  AddSwitches(line, {{FFixedNames, u"-fixednames"_s}});
}

void TASPNetCompilerAction::AddStrongName(TCommandLine& line) const {
  if (FUseStrongName == snKeyFile)
    line.AddArgument(u"-keyfile"_s, ExpandPath(u"Key File Path"_s, FKeyFilePath, true));
  if (FUseStrongName != snKeyContainer) return;
  line.AddArgument(u"-keycontainer"_s, ExpandOrFail(u"Key Container Name"_s, FKeyContainerName, true));
  AddSwitches(line, {{FAllowPartiallyTrusted, u"-aptca"_s}, {FDelaySigning, u"-delaySign"_s}});
}

void TASPNetCompilerAction::BeforeExecute(TCommandLine& line) {
  TKQDotNetAction::BeforeExecute(line);
  LogInfo(u"Command Line: "_s + GetDotNetTool() + u' ' + line.GetAsLogString());
}

QString TASPNetCompilerAction::GetStartingDir(const QString&) {
  return ExpandOrFail(u"Starting Directory"_s, FStartingDirectory);
}

}  // namespace Tarvo
