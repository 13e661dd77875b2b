#include "PlugIns/DotNetFramework/MSILAssemblerAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQMSILAssemblerAction::Describe(TClass<TKQMSILAssemblerAction, TKQDotNetAction>& c) {
  using T = TKQMSILAssemblerAction;
  c.StoredAs("action.dotnet.msil.assember").Title("MSIL Assembler [ILASM]");
  c.HelpPage("Plugins\\MSIL.html", 6600);
  c.Property("SourceFile", &T::FSourceFile);
  c.Property("OverrideFileAlignment", &T::FOverrideFileAlignment).Default(false);
  c.Property("FileAlignment", &T::FFileAlignment).Default(0);
  c.Property("OverrideImageBase", &T::FOverrideImageBase).Default(false);
  c.Property("ImageBase", &T::FImageBase).Default(0);
  c.Property("OverrideImageFlags", &T::FOverrideImageFlags).Default(false);
  c.Property("ImageFlags", &T::FImageFlags).Default(0);
  c.Property("OverrideImageSubsystem", &T::FOverrideImageSubsystem).Default(false);
  c.Property("ImageSubsystem", &T::FImageSubsystem).Default(0);
  c.Property("UseKey", &T::FUseKey).Default(false);
  c.Property("Key", &T::FKey);
  c.Property("ResourceFile", &T::FResourceFile);
  c.Property("OutputFile", &T::FOutputFile);
  c.Property("BuildDLL", &T::FBuildDLL).Default(false);
  c.Property("Debug", &T::FDebug).Default(false);
  c.Property("Quiet", &T::FQuiet).Default(false);
}

bool TKQMSILAssemblerAction::Validate(TKQActionValidationError& errors) {
  const bool result = TKQDotNetAction::Validate(errors);
  return CheckIsSet(errors, FSourceFile, u"Source File(s)"_s, u"No source file specified."_s) && result;
}

// No page shows the version.
void TKQMSILAssemblerAction::GetHiddenProperties(TStringList& properties) const {
  TKQDotNetAction::GetHiddenProperties(properties);
  std::erase(properties, u"SDKVersion"_s);
}

bool TKQMSILAssemblerAction::GetCommandLine(TCommandLine& line) {
  const auto replace = [&](bool isOn, const QString& name, int value) {
    if (isOn) line.AddArgument(name, QString::number(value));
  };
  line.SetDefValueSep(u"="_s);
  replace(FOverrideFileAlignment, u"/alignment"_s, FFileAlignment);
  replace(FOverrideImageBase, u"/base"_s, FImageBase);
  replace(FOverrideImageSubsystem, u"/subsystem"_s, FImageSubsystem);
  replace(FOverrideImageFlags, u"/flags"_s, FImageFlags);

  AddSwitches(
      line, {{FDebug, u"/debug"_s}, {FBuildDLL, u"/dll"_s}, {!FBuildDLL, u"/exe"_s}, {FQuiet, u"/quiet"_s}});

  line.SetDefValueSep(u":"_s);
  if (FUseKey) {
    const QString key = ExpandOrFail(u"Key File/Key Source"_s, FKey, true);
    line.AddArgument(u"/key"_s, key.startsWith(u'@') ? key : ToHostPath(key));  // @ stands before a container
  }
  AddIfSet(line, u"/res"_s, ExpandPath(u"Resource File"_s, FResourceFile));
  AddIfSet(line, u"/output"_s, ExpandPath(u"Output file name"_s, FOutputFile));

  for (const QString& file : TStringList::FromText(ExpandOrFail(u"Source file"_s, FSourceFile, true)))
    AddIfSet(line, {}, ToHostPath(file));
  return true;
}

void TKQMSILAssemblerAction::BeforeExecute(TCommandLine& line) {
  TKQDotNetAction::BeforeExecute(line);
  LogInfo(u"Command line : ilasm "_s + line.GetAsLogString());
}

}  // namespace Tarvo
