#include "PlugIns/DotNetFramework/SandCastle.h"

#include <QFileInfo>

#include "BuiltIn/ObjectActions.h"
#include "PlugIns/DotNetFramework/BasePages.h"
#include "PlugIns/DotNetFramework/DotNetAction.h"
#include "ProjectObjects/FileSets/FileSet.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

// Options

void TKQSandCastleOptions::Describe(TClass<TKQSandCastleOptions, TKQOptionsObject>& c) {
  using T = TKQSandCastleOptions;
  c.Title("SandCastle");
  c.Property("SandCastleBuildAssemblerPath", &T::GetBuildAssemblerPath, &T::SetBuildAssemblerPath)
      .Alias("BuildAssemblerPath");
  c.Property("SandCastleMRefBuilderPath", &T::GetMRefBuilderPath, &T::SetMRefBuilderPath)
      .Alias("MRefBuilderPath");
  c.Property("SandCastleXslTransformPath", &T::GetXslTransformPath, &T::SetXslTransformPath)
      .Alias("XslTransformPath");
}

void TKQSandCastleOptions::LoadOptions(TKQOptionsStore& store) {
  TKQOptionsObject::LoadOptions(store);
  const QString folder = qEnvironmentVariable("PROGRAMFILES") + u"\\Sandcastle\\ProductionTools\\"_s;
  const auto find = [&](TGuarded<QString>& path, const QString& tool) {
    const QString file = ToHostPath(folder + tool);
    if (path.Get().isEmpty() && QFileInfo::exists(file)) path.Set(file);
  };
  find(FBuildAssemblerPath, u"BuildAssembler.exe"_s);
  find(FMRefBuilderPath, u"MRefBuilder.exe"_s);
  find(FXslTransformPath, u"XslTransform.exe"_s);
}

// MRefBuilder

void TKQSandCastleMRefBuilderAction::Describe(
    TClass<TKQSandCastleMRefBuilderAction, TKQExecuteAbstractAction>& c) {
  using T = TKQSandCastleMRefBuilderAction;
  c.StoredAs("action.sandcastle.mrefbuilder")
      .Title("SandCastle - MRefBuilder")
      .Help("Reads the types of assemblies for their documentation, by MRefBuilder.");
  c.HelpPage("Plugins\\SandCastle-MRefBuilder.html", 7520);
  c.Property("UseInputFileSet", &T::FUseInputFileSet).Default(false);
  c.Property("InputFileSetName", &T::FInputFileSetName);
  c.Property("Assemblies", &T::FAssemblies);
  c.Property("OutputFile", &T::FOutputFile);
  c.Property("DependencyAssemblies", &T::FDependencyAssemblies);
  c.Property("UseDependencyFileSet", &T::FUseDependencyFileSet).Default(false);
  c.Property("DependencyFileSetName", &T::FDependencyFileSetName);
  c.Property("IncludeInternal", &T::FIncludeInternal).Default(false);
  c.Property("IncludeNamespace", &T::FIncludeNamespace)
      .Default(true)
      .Help("Kept for older projects, without effect");
}

QString TKQSandCastleMRefBuilderAction::GetFormattedDescription() const {
  return GetActionName() + (FUseInputFileSet ? Format(u" [ %s ]", FInputFileSetName)
                                             : Format(u" [ Assemblies: %d ]", FAssemblies.size()));
}

bool TKQSandCastleMRefBuilderAction::Validate(TKQActionValidationError& errors) {
  bool result = TKQExecuteAbstractAction::Validate(errors);
  if (FUseInputFileSet)
    result &= CheckIsSet(errors, FInputFileSetName, u"Input File Set"_s,
                         u"The file set to retrieve the input assemblies from must be specified"_s);
  else
    result &= CheckIsSet(errors, FAssemblies.GetText(), u"Assemblies"_s,
                         u"One or more input assemblies must be specified"_s);
  return CheckIsSet(errors, FOutputFile, u"Output File"_s, u"An output file must be specified"_s) && result;
}

QString TKQSandCastleMRefBuilderAction::ExpandOutputFile() const {
  return ToFullPath(ExpandOrFail(u"Output File"_s, FOutputFile, true));
}

bool TKQSandCastleMRefBuilderAction::GetCommandLine(TCommandLine& line) {
  CheckProgram<TKQSandCastleOptions>(GetExecutable(), u"SandCastleMRefBuilderPath"_s);
  const auto add = [&](const QString& name, const QString& what, const TStringList& files) {
    for (const QString& file : files) AddIfSet(line, name, ToHostPath(ExpandOrFail(what, file)));
  };
  line.SetDefValueSep(u":"_s);
  if (FUseInputFileSet)
    for (const QString& file : GetFiles(FInputFileSetName)) line.AddArgument({}, file);
  else
    add({}, u"Assembly"_s, FAssemblies);
  if (!FUseDependencyFileSet)
    add(u"/dep"_s, u"Dependency Assembly"_s, FDependencyAssemblies);
  else if (!FDependencyFileSetName.isEmpty())
    for (const QString& file : GetFiles(FDependencyFileSetName)) line.AddArgument(u"/dep"_s, file);
  line.AddArgument(u"/out"_s, ExpandOutputFile());
  line.AddArgument(FIncludeInternal ? u"/internal+"_s : u"/internal-"_s);
  LogInfo(u"Calling MRefBuilder with parameters: "_s + line.GetAsLogString());
  return true;
}

TStringList TKQSandCastleMRefBuilderAction::GetFiles(const QString& fileSetName) const {
  const auto fileSet = GetProjectObject<TKQFileSetObject>(*this, u"File set", fileSetName);
  const TAcquiredObject held(*fileSet, GetTerminateToken());
  if (!held) throw EFailAction(u"Stop Requested"_s);
  TStringList files;
  const auto found = fileSet->GetFileList();
  for (const TFileRec& file : *found) files.push_back(file.FileName);
  return files;
}

// BuildAssembler

void TKQSandCastleBuildAssemblerAction::Describe(
    TClass<TKQSandCastleBuildAssemblerAction, TKQExecuteAbstractAction>& c) {
  c.StoredAs("action.sandcastle.buildassembler")
      .Title("SandCastle - BuildAssembler")
      .Help("Makes the pages of a documentation, by BuildAssembler.");
  c.HelpPage("Plugins\\SandCastle-BuildAssembler.html", 7530);
  c.Property("ManifestFile", &TKQSandCastleBuildAssemblerAction::FManifestFile);
  c.Property("ConfigFile", &TKQSandCastleBuildAssemblerAction::FConfigFile);
}

bool TKQSandCastleBuildAssemblerAction::Validate(TKQActionValidationError& errors) {
  bool result = TKQExecuteAbstractAction::Validate(errors);
  result &= CheckIsSet(errors, FManifestFile, u"Manifest"_s, u"The Manifest file must be specified"_s);
  result &=
      CheckIsSet(errors, FConfigFile, u"Configuration"_s, u"The Configuration file must be specified"_s);
  return result;
}

QString TKQSandCastleBuildAssemblerAction::ExpandConfigFile() const {
  return ToFullPath(ExpandOrFail(u"Configuration"_s, FConfigFile, true));
}

bool TKQSandCastleBuildAssemblerAction::GetCommandLine(TCommandLine& line) {
  CheckProgram<TKQSandCastleOptions>(GetExecutable(), u"SandCastleBuildAssemblerPath"_s);
  line.SetDefValueSep(u":"_s);
  line.AddArgument({}, ToHostPath(ExpandOrFail(u"Manifest"_s, FManifestFile, true)));
  line.AddArgument(u"/config"_s, ExpandConfigFile());
  return true;
}

// XslTransform

void TKQSandCastleXslTransformAction::Describe(
    TClass<TKQSandCastleXslTransformAction, TKQExecuteAbstractAction>& c) {
  using T = TKQSandCastleXslTransformAction;
  c.StoredAs("action.sandcastle.xsltransform")
      .Title("SandCastle - XslTransform")
      .Help("Transforms XML files of a documentation, by XslTransform.");
  c.HelpPage("Plugins\\Sandcastle-XslTransform.html", 7510);
  c.Property("Arguments", &T::FArguments).Help("Arguments of the transformation, as name=value");
  c.Property("InputFile", &T::FInputFile);
  c.Property("OutputFile", &T::FOutputFile);
  c.Property("TransformFiles", &T::FTransformFiles);
}

bool TKQSandCastleXslTransformAction::Validate(TKQActionValidationError& errors) {
  bool result = TKQExecuteAbstractAction::Validate(errors);
  result &= CheckIsSet(errors, FOutputFile, u"Output File"_s, u"An output file must be specified"_s);
  result &= CheckIsSet(errors, FInputFile, u"Input File"_s, u"An input file must be specified"_s);
  result &= CheckIsSet(errors, FTransformFiles.GetText(), u"Transform Files"_s,
                       u"One or more transform files need to be specified"_s);
  return result;
}

QString TKQSandCastleXslTransformAction::ExpandInputFile() const {
  return ToFullPath(ExpandOrFail(u"Input File"_s, FInputFile, true));
}

bool TKQSandCastleXslTransformAction::GetCommandLine(TCommandLine& line) {
  CheckProgram<TKQSandCastleOptions>(GetExecutable(), u"SandCastleXslTransformPath"_s);
  line.SetDefValueSep(u":"_s);
  for (const QString& file : FTransformFiles)
    AddIfSet(line, u"/xsl"_s, ToHostPath(ExpandOrFail(u"Transform File"_s, file)));
  line.AddArgument({}, ExpandInputFile());
  for (const QString& argument : FArguments) AddTyped(line, u"/arg"_s, argument, argument);
  line.AddArgument(u"/out"_s, ToHostPath(ExpandOrFail(u"Output File"_s, FOutputFile, true)));
  LogInfo(u"Calling XslTransform with parameteres: "_s + line.GetAsLogString());
  return true;
}

// Pages

namespace {

constexpr char XMLFiles[] = "Xml Files (*.xml)|*.xml|All Files (*.*)|*.*";

class TSandCastleMRefBuilderFrame : public TPropertyPage {
 public:
  TSandCastleMRefBuilderFrame() : TPropertyPage("Input && Output") {
    Heading("Input assemblies");
    Radio("UseInputFileSet", false, "Specify assemblies");
    Entry("Assemblies", "Assembly")
        .Button(OpenFile(".Net Assemblies (*.dll, *.exe)|*.dll;*.exe|All Files (*.*)|*.*"))
        .EnabledWhen("UseInputFileSet", false);
    Lines("Assemblies", "Assemblies").EnabledWhen("UseInputFileSet", false);
    Radio("UseInputFileSet", true, "Use FileSet");
    DropDown("InputFileSetName", "").Names(FileSetNames).OrNone().EnabledWhen("UseInputFileSet", true);
    Heading("Output file");
    Text("OutputFile", "Output file").Button(SaveFile());
  }
};

class TSandCastleMRefBuilderOptionsFrame : public TPropertyPage {
 public:
  TSandCastleMRefBuilderOptionsFrame() : TPropertyPage("Options") {
    Heading("Dependency assemblies");
    Radio("UseDependencyFileSet", false, "Specify dependency assemblies");
    Entry("DependencyAssemblies", "Assembly")
        .Button(OpenFile(".Net Assemblies|*.dll;*.exe|All Files|*.*"))
        .EnabledWhen("UseDependencyFileSet", false);
    Lines("DependencyAssemblies", "Assemblies").EnabledWhen("UseDependencyFileSet", false);
    Radio("UseDependencyFileSet", true, "Use FileSet");
    DropDown("DependencyFileSetName", "")
        .Names(FileSetNames)
        .OrNone()
        .EnabledWhen("UseDependencyFileSet", true);
    Heading("Output content");
    CheckBox("IncludeInternal", "Include internal APIs in output");
    CheckBox("IncludeNamespace", "Include namespaces in output");
  }
};

class TSandCastleBuildAssemblerFrame : public TPropertyPage {
 public:
  TSandCastleBuildAssemblerFrame() : TPropertyPage("BuildAssembler Options") {
    Heading("Options");
    Text("ManifestFile", "Manifest location")
        .Button(OpenFile("XML Manifest (*.xml)|*.xml|All Files (*.*)|*.*"));
    Text("ConfigFile", "Configuration file location")
        .Button(OpenFile("Configuration File (*.config)|*.config|All Files (*.*)|*.*"));
    Note(
        "Note: The working directory will be set to the directory that contains the configuration "
        "file.");
  }
};

class TSandCastleXslTransformFrame : public TPropertyPage {
 public:
  TSandCastleXslTransformFrame() : TPropertyPage("XslTransform Options") {
    Heading("File locations");
    Text("InputFile", "Input file").Button(OpenFile(XMLFiles));
    Text("OutputFile", "Output file").Button(SaveFile(XMLFiles));
    Entry("TransformFiles", "Transform file").Button(OpenFile("Xsl Files (*.xsl)|*.xsl|All Files (*.*)|*.*"));
    Lines("TransformFiles", "Transform files");
  }
};

class TSandCastleXslTransformArgumentsFrame : public TPropertyPage {
 public:
  TSandCastleXslTransformArgumentsFrame() : TPropertyPage("Arguments") {
    Grid("Arguments").Titles("Name", "Value");
  }
};

class TSandCastleOptionsFrame : public TPropertyPage {
 public:
  TSandCastleOptionsFrame() : TPropertyPage("SandCastle Options") {
    Heading("SandCastle location");
    Text("SandCastleMRefBuilderPath", "MRefBuilder location")
        .Button(OpenFile("MRefBuilder.exe|MRefBuilder.exe|All Files|*.*"));
    Text("SandCastleBuildAssemblerPath", "BuildAssembler location")
        .Button(OpenFile("BuildAssembler.exe|BuildAssembler.exe|All Files|*.*"));
    Text("SandCastleXslTransformPath", "XslTransform location")
        .Button(OpenFile("XslTransform.exe|XslTransform.exe|All Files|*.*"));
  }
};

}  // namespace

void RegisterSandCastle() {
  OptionsService().RegisterOptionsClass<TKQSandCastleOptions>({});
  RegisterPages<TKQSandCastleOptions, TSandCastleOptionsFrame>();
  RegisterTool<TKQSandCastleMRefBuilderAction, TSandCastleMRefBuilderFrame,
               TSandCastleMRefBuilderOptionsFrame>();
  RegisterTool<TKQSandCastleBuildAssemblerAction, TSandCastleBuildAssemblerFrame>();
  RegisterTool<TKQSandCastleXslTransformAction, TSandCastleXslTransformFrame,
               TSandCastleXslTransformArgumentsFrame>();
}

}  // namespace Tarvo
