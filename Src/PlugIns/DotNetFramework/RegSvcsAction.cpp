#include "PlugIns/DotNetFramework/RegSvcsAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

using enum TSvcCreateMode;

void TRegsvcsAction::Describe(TClass<TRegsvcsAction, TKQDotNetAction>& c) {
  using T = TRegsvcsAction;
  c.StoredAs("action.dotnet.regsvcs.execute").Title("Serviced Components Installation Tool  [REGSVCS]");
  c.HelpPage("Plugins\\Regsvcs.html", 6740);
  c.Property("AssemblyFile", &T::FAssemblyFile);
  c.Property("AppRootDir", &T::FAppRootDir);
  c.Property("AppName", &T::FAppName);
  c.Property("CreateMode", &T::FCreateMode).Default(raFindCreate);
  c.Property("ComponentsOnly", &T::FComponentsOnly).Default(false);
  c.Property("UseExistingTypeLibrary", &T::FUseExistingTypeLibrary).Default(false);
  c.Property("NoReconfigure", &T::FNoReconfigure).Default(false);
  c.Property("PartitionName", &T::FPartitionName);
  c.Property("TlbFileName", &T::FTlbFileName);
  c.Property("QuietMode", &T::FQuietMode).Default(false);
}

bool TRegsvcsAction::Validate(TKQActionValidationError& errors) {
  return CheckIsSet(errors, FAssemblyFile, u"Assembly File Name"_s, u"No Assembly specified to register."_s);
}

// The tool starts in the folder of this file, so its path has to be a full one.
QString TRegsvcsAction::GetAssembly() const {
  return ToFullPath(ExpandOrFail(u"Assembly File Path"_s, FAssemblyFile, true));
}

bool TRegsvcsAction::GetCommandLine(TCommandLine& line) {
  line.AddArgument(FCreateMode == raCreate ? u"/c"_s : FCreateMode == raUninstall ? u"/u"_s : u"/fc"_s);
  if (FCreateMode == raFindExpect) line.AddArgument(u"/exapp"_s);
  line.SetDefValueSep(u":"_s);
  AddIfSet(line, u"/appdir"_s, ExpandPath(u"Application Root Directory"_s, FAppRootDir));
  AddIfSet(line, u"/appname"_s, ExpandOrFail(u"Application Name"_s, FAppName));
  AddIfSet(line, u"/parname"_s, ExpandOrFail(u"COM+ Partition Name"_s, FPartitionName));
  if (FCreateMode != raUninstall) {
    AddSwitches(line, {{FComponentsOnly, u"/componly"_s}, {FUseExistingTypeLibrary, u"/extlb"_s}});
    if (FCreateMode != raCreate) line.AddArgument(FNoReconfigure ? u"/noreconfig"_s : u"/reconfig"_s);
    AddIfSet(line, u"/tlb"_s, ExpandPath(u"TLB Filename"_s, FTlbFileName));
  }
  AddSwitches(line, {{FQuietMode, u"/q"_s}});
  line.AddArgument({}, GetAssembly());
  return true;
}

void TRegsvcsAction::BeforeExecute(TCommandLine& line) {
  TKQDotNetAction::BeforeExecute(line);
  LogInfo(u"Command line : regsvcs "_s + line.GetAsLogString());
}

QString TRegsvcsAction::GetStartingDir(const QString&) {
  return ExcludeTrailingPathDelimiter(ExtractFilePath(GetAssembly()));
}

}  // namespace Tarvo
