#include "PlugIns/DotNetFramework/Compilers/ProjectLoader.h"

#include <algorithm>

#include <QDir>

#include "PlugIns/DotNetFramework/Compilers/ManagedCompilerAction.h"
#include "PlugIns/DotNetFramework/Compilers/ProjectFile.h"
#include "PlugIns/DotNetFramework/Compilers/ProjectReferences.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Streams.h"

namespace Tarvo {

namespace {

// What the projects of both IDEs have in common.
class TProject {
 public:
  TProject(TKQManagedCompilerAction& action, const QString& projectFile)
      : FAction(action),
        FConfigName(action.ExpandOrFail(u"ConfigName"_s, action.ConfigName, true)),
        FProjectFile(projectFile),
        FDocument(ReadProject(projectFile)) {
    FPlaces.ProjectFolder = ExtractFilePath(projectFile);
    action.ResetOptions();
    action.IsFromProject = true;
  }

 protected:
  QString Resolve(const QString& path) const {
    return TPathUtils::ExpandRelativePath(path, FPlaces.ProjectFolder);
  }
  QString MakeFolder(const QString& path) const;
  TXMLNode LoadConfig(const TXMLNode& settings, QStringView element, const QString& kind) const;
  TXMLNode GetSettings(const TXMLNode& parent, const QString& path) const;
  void SetPlaces(const QString& outputPath, const QString& objectPath);
  std::vector<TXMLNode> GetFiles(const TXMLNode& parent, const QString& path) const;

  TKQManagedCompilerAction& FAction;
  const QString FConfigName;
  const QString FProjectFile;
  const TXMLDocument FDocument;
  TProjectPlaces FPlaces;
};

class TVisualStudioProject : TProject {
 public:
  using TProject::TProject;
  void Load();

 private:
  TDotNetVSVersion DetectVSVersion(const TXMLNode& language) const;
  QString UnMangleConfigName(const QString& name) const;
  void AddFiles(const std::vector<TXMLNode>& files, TProjectTools& tools) const;
  void CopyConfigFiles() const;
};

class TBuilderProject : TProject {
 public:
  using TProject::TProject;
  void Load();

 private:
  void AddFile(const TXMLNode& file, TProjectTools& tools) const;
};

}  // namespace

void LoadProjectFile(TKQManagedCompilerAction& action, const QString& projectFile) {
  if (IsBuilderProject(projectFile))
    TBuilderProject(action, projectFile).Load();
  else
    TVisualStudioProject(action, projectFile).Load();
}

// Common steps.

QString TProject::MakeFolder(const QString& path) const {
  const QString folder = IncludeTrailingPathDelimiter(Resolve(path.isEmpty() ? u"."_s : path));
  if (!Tarvo::MakeFolder(folder)) throw EFailAction(u"Unable to create output directory : "_s + folder);
  return folder;
}

TXMLNode TProject::GetSettings(const TXMLNode& parent, const QString& path) const {
  const TXMLNode settings = parent.SelectNode(path);
  if (!settings) throw EFailAction(u"Unable to find Settings node in project document"_s);
  return settings;
}

// The configuration that the user has chosen.
TXMLNode TProject::LoadConfig(const TXMLNode& settings, QStringView element, const QString& kind) const {
  const std::vector<TXMLNode> configs = settings.GetElements(element);
  if (configs.empty()) throw EFailAction(u"Unable to load Config Nodes in project document"_s);
  const auto config = std::ranges::find_if(configs, [&](const TXMLNode& config) {
    return SameLetters(config.GetAttribute(u"Name"), FConfigName);
  });
  if (config == configs.end())
    throw EFailAction(Format(u"%s : %s - not found in project file", kind, FConfigName));
  FAction.LoadConfigCompilerOptionsFromProjFile(*config);
  return *config;
}

void TProject::SetPlaces(const QString& outputPath, const QString& objectPath) {
  using enum TDotNetTarget;
  FPlaces.OutputFolder = MakeFolder(outputPath);
  FPlaces.ObjectFolder = MakeFolder(u"obj/"_s + objectPath);
  QString& file = FPlaces.AssemblyFile = FAction.OutputFile;
  if (file.isEmpty()) file = GetBaseName(FProjectFile);
  file += FAction.Target == Exe || FAction.Target == WindowsExe ? u".exe" : u".dll";
  FAction.OutputFile = FPlaces.OutputFolder + file;
}

std::vector<TXMLNode> TProject::GetFiles(const TXMLNode& parent, const QString& path) const {
  std::vector<TXMLNode> files = parent.SelectNodes(path);
  if (files.empty()) throw EFailAction(u"No Files to compile!"_s);
  return files;
}

// Visual Studio

void TVisualStudioProject::Load() {
  const TXMLNode language =
      FDocument.GetElement().GetElement(FAction.GetCompilerTypeInProjectFile(FProjectFile));
  const TDotNetVSVersion version = DetectVSVersion(language);
  const TXMLNode settings = GetSettings(language, u"Build/Settings"_s);
  FAction.LoadSettingsFromProjFile(settings);
  const TXMLNode config = LoadConfig(settings, u"Config", u"Configuration"_s);
  SetPlaces(config.GetAttribute(u"OutputPath"), UnMangleConfigName(config.GetAttribute(u"Name")));
  FPlaces.KeyFile = Resolve(settings.GetAttribute(u"AssemblyOriginatorKeyFile"));

  TProjectTools tools(FAction, FPlaces);
  TProjectReferences references(FAction, FPlaces, tools, version);
  FAction.LogInfo(u"Resolving References...."_s);
  const QString platform = settings.GetElement(u"Platform").GetAttribute(u"Name");
  for (const TXMLNode& reference : language.SelectNodes(u"Build/References/Reference"_s)) {
    const bool isForPlatform =
        platform.isEmpty() || reference.GetAttribute(u"Platform", platform) == platform;
    if (isForPlatform) references.Add(reference);
  }
  AddFiles(GetFiles(language, u"Files/Include/File"_s), tools);
  if (FAction.CopyConfigFiles) CopyConfigFiles();
}

TDotNetVSVersion TVisualStudioProject::DetectVSVersion(const TXMLNode& language) const {
  const QString schema = language.GetAttribute(u"SchemaVersion");
  if (language.HasAttribute(u"SchemaVersion"))
    return schema == u"1.0" ? TDotNetVSVersion::vs2002 : TDotNetVSVersion::vs2003;
  if (!FDocument.GetElement().GetAttribute(u"xmlns").startsWith(
          u"http://schemas.microsoft.com/developer/msbuild/"))
    throw EFailAction(u"Invalid Visual Studio Project Version"_s);
  throw EFailAction(
      ExtractFileName(FProjectFile) +
      u" is a Visual Studio 2005 project file (MSBuild.) It needs to be compiled with the MSBuild action."_s);
}

// The name of a configuration ends with that of its platform, unless there is only one.
QString TVisualStudioProject::UnMangleConfigName(const QString& name) const {
  const QString config = name.section(u'|', 0, 0), platform = name.section(u'|', 1);
  const QString usual = FAction.IsCompactFramework() ? u"Pocket PC"_s : u".NET"_s;
  return platform.isEmpty() || platform == usual ? config : platform + u'/' + config;
}

void TVisualStudioProject::AddFiles(const std::vector<TXMLNode>& files, TProjectTools& tools) const {
  tools.FindResgen();
  for (const TXMLNode& file : files) {
    const QString action = file.GetAttribute(u"BuildAction");
    if (action == u"Compile")
      AddLine(FAction.Files, GetFilePath(file, FPlaces.ProjectFolder));
    else if (action == u"EmbeddedResource")
      tools.ProcessVSEmbeddedResource(file);
  }
}

// A program looks for its settings under its own name.
void TVisualStudioProject::CopyConfigFiles() const {
  for (const QFileInfo& file : QDir(FPlaces.ProjectFolder).entryInfoList({u"*.config"_s}, QDir::Files)) {
    const bool isOfProgram =
        SameLetters(file.fileName(), u"app.config") && FPlaces.AssemblyFile.endsWith(u".exe");
    const QString copy =
        FPlaces.OutputFolder + (isOfProgram ? FPlaces.AssemblyFile + u".config"_s : file.fileName());
    FAction.LogInfo(u"Copying : "_s + file.fileName() +
                    (isOfProgram ? u" to "_s + copy : u" to Output Folder : "_s + FPlaces.OutputFolder));
    ReplaceFile(copy, *OpenForReading(file.filePath()));
  }
}

// C# Builder

void TBuilderProject::Load() {
  const TXMLNode project = FDocument.GetElement().GetElement(u"CSharp.Personality");
  const TXMLNode config = LoadConfig(GetSettings(project, u"Options"_s), u"OptionsSet", u"OptionSet"_s);
  SetPlaces(GetOptionValueString(config, u"OutputDirectory"_s), config.GetAttribute(u"Name"));
  TProjectTools tools(FAction, FPlaces);
  const std::vector<TXMLNode> files = GetFiles(project, u"FileList/File"_s);
  tools.FindResgen();
  for (const TXMLNode& file : files) AddFile(file, tools);
}

void TBuilderProject::AddFile(const TXMLNode& file, TProjectTools& tools) const {
  const QStringList pictures = {u"jpg"_s, u"jpeg"_s, u"bmp"_s, u"gif"_s,
                                u"png"_s, u"icon"_s, u"cur"_s, u"dib"_s};
  const QString name = file.GetAttribute(u"FileName"), path = Resolve(name);
  const QString kind = file.GetAttribute(u"ContainerId");
  if (kind == u"CSharpCompiler") {
    AddLine(FAction.Files, path);
  } else if (kind == u"DotNetAssemblyCompiler") {
    FAction.AddReference(AddLibraryExt(name));
  } else if (kind == u"ResXCompiler") {
    const QString source = Resolve(file.GetAttribute(u"Parent"));
    if (source.isEmpty())
      tools.ProcessResx(path);
    else
      tools.ProcessFormResx(path, source);
  } else if (pictures.contains(kind, Qt::CaseInsensitive)) {
    AddLine(FAction.Resources, path);
  }
}

}  // namespace Tarvo
