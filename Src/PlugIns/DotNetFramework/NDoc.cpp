#include "PlugIns/DotNetFramework/NDoc.h"

#include <QFileInfo>

#include "PlugIns/DotNetFramework/BasePages.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

using enum TDocumenter;
using enum TNDocMode;
using enum TNDocVersion;
using enum TQuoted;

void TKQNDocOptions::Describe(TClass<TKQNDocOptions, TKQOptionsObject>& c) {
  using T = TKQNDocOptions;
  c.Title("NDoc");
  c.Property("NDocLocation", &T::GetNDocLocation, &T::SetNDocLocation);
  c.Property("NDoc13Location", &T::GetNDoc13Location, &T::SetNDoc13Location);
  c.Property("DefaultVersion", &T::GetDefaultNDocVer, &T::SetDefaultNDocVer)
      .Alias("DefaultNDocVer")
      .NotShown();
}

// The documenters

namespace {

// Names that most documenters know.
constexpr QStringView Common =
    u"ShowMissingSummaries ShowMissingRemarks ShowMissingParams ShowMissingReturns "
    "ShowMissingValues DocumentInternals DocumentProtected DocumentPrivates "
    "DocumentProtectedInternalAsProtected DocumentEmptyNamespaces IncludeAssemblyVersion "
    "CopyrightText CopyrightHref ReferencesPath SkipNamespacesWithoutSummaries "
    "UseNamespaceDocSummaries AutoPropertyBackerSummaries AutoDocumentConstructors "
    "DocumentAttributes ShowTypeIdInAttributes DocumentedAttributes GetExternalSummaries "
    "EditorBrowsableFilter UseNDocXmlFile";
constexpr QStringView Inherited =
    u"DocumentInheritedMembers DocumentInheritedFrameworkMembers "
    "DocumentExplicitInterfaceImplementations DocumentSealedProtected AssemblyVersionInfo "
    "FeedbackEmailAddress Preliminary SdkDocVersion SdkDocLanguage "
    "DocumentInheritedAttributes IncludeDefaultThreadSafety StaticMembersDefaultToSafe "
    "InstanceMembersDefaultToSafe CleanIntermediates";

TStringList NewLines(std::initializer_list<QStringView> names) {
  TStringList lines;
  for (const QStringView part : names)
    for (const QStringView name : part.split(u' ')) lines.push_back(name.toString() + u'=');
  return lines;
}

}  // namespace

std::span<const TKQNDocAction::TDocumenterType> TKQNDocAction::GetDocumenters() {
  using T = TKQNDocAction;
  static const TDocumenterType documenters[] = {
      {docHtmlHelp2, "HTML Help 2", u"HtmlHelp2"_s, "HtmlHelp2Props", &T::FHtmlHelp2Props,
       NewLines({u"CharacterSet LangID DeleteCHM AugmentXmlDataIslands RegisterTitleWithNamespace "
                 "ParentCollectionNamespace RegisterTitleAsCollection OutputDirectory HtmlHelpName "
                 "IncludeFavorites Title SplitTOCs DefaulTOC IncludeHierarchy ShowVisualBasic "
                 "RootPageContainsNamespaces SortTOCByNamespace OutputTarget HeaderHtml FooterHtml "
                 "FilesToInclude LinkToSdkDocVersion",
                 Common}),
       NDoc12},
      {docJavaDoc, "JavaDoc", u"JavaDoc"_s, "JavaDocProps", &T::FJavaDocProps,
       NewLines({u"OutputDirectory HtmlHelpName IncludeFavorites Title SplitTOCs DefaulTOC "
                 "IncludeHierarchy ShowVisualBasic RootPageContainsNamespaces SortTOCByNamespace "
                 "OutputTarget HeaderHtml FooterHtml FilesToInclude LinkToSdkDocVersion",
                 Common,
                 u"DocumentInheritedMembers DocumentInheritedFrameworkMembers "
                 "DocumentExplicitInterfaceImplementations DocumentSealedProtected FeedbackEmailAddress "
                 "Preliminary SdkDocVersion SdkDocLanguage DocumentInheritedAttributes "
                 "IncludeDefaultThreadSafety StaticMembersDefaultToSafe InstanceMembersDefaultToSafe "
                 "CleanIntermediates"})},
      {docLaTeX, "LaTeX", u"LaTeX"_s, "LaTeXProps", &T::FLaTeXProps,
       NewLines({u"Title OutputDirectory", Common,
                 u"TextFileFullName TexFileBaseName LatexCompiler TexFileFullPath", Inherited})},
      {docLinearHtml, "LinearHtml", u"LinearHtml"_s, "LinearHtmlProps", &T::FLinearHtmlProps,
       NewLines({u"IncludeTypeMemberDetails OutputDirectory MethodParametersInTable TypeIncludeRegexp "
                 "NamespaceExcludeRegexp Title IncludeHierarchy SortTOCByNamespace HeaderHtml FooterHtml "
                 "FilesToInclude",
                 Common,
                 u"DocumentExplicitInterfaceImplementations DocumentSealedProtected AssemblyVersionInfo "
                 "SdkDocVersion SdkDocLanguage DocumentInheritedAttributes IncludeDefaultThreadSafety "
                 "StaticMembersDefaultToSafe InstanceMembersDefaultToSafe CleanIntermediates"})},
      {docMSDN, "MSDN", u"MSDN"_s, "MSDNProps", &T::FMSDNProps,
       NewLines({u"OutputDirectory TextFileFullName TexFileBaseName LatexCompiler TexFileFullPath", Common,
                 u"HtmlHelpName Title ShowVisualBasic OutputTarget SdkLinksOnWeb IncludeFavorites "
                 "RootPageTOCName RootPageFileName RootPageContainsNamespaces BinaryTOC HeaderHtml "
                 "FooterHtml FilesToInclude AdditionalContentResourceDirectory ExtensibilityStylesheet "
                 "LangID",
                 Inherited})},
      {docMSDN2003, "MSDN 2003", u"MSDN_2003"_s, "MSDN2003Props", &T::FMSDN2003Props,
       NewLines({u"OutputDirectory HtmlHelpName Title OutputTarget SdkLinksOnWeb IncludeFavorites "
                 "RootPageTOCName RootPageFileName RootPageContainsNamespaces BinaryTOC HeaderHtml "
                 "FooterHtml FilesToInclude AdditionalContentResourceDirectory ExtensibilityStylesheet "
                 "LangID ShowMissingSummaries ShowMissingRemarks ShowMissingParams ShowMissingReturns "
                 "ShowMissingValues DocumentInheritedMembers DocumentInheritedFrameworkMembers "
                 "DocumentExplicitInterfaceImplementations DocumentInternals DocumentProtected "
                 "DocumentSealedProtected DocumentPrivates DocumentProtectedInternalAsProtected "
                 "DocumentEmptyNamespaces SkipNamespacesWithoutSummaries EditorBrowsableFilter "
                 "AssemblyVersionInfo CopyrightText CopyrightHref FeedbackEmailAddress "
                 "UseNamespaceDocSummaries AutoPropertyBackerSummaries AutoDocumentConstructors "
                 "Preliminary SdkDocVersion SdkDocLanguage DocumentAttributes "
                 "DocumentInheritedAttributes ShowTypeIdInAttributes DocumentedAttributes "
                 "IncludeDefaultThreadSafety StaticMembersDefaultToSafe InstanceMembersDefaultToSafe "
                 "UseNDocXmlFile CleanIntermediates"}),
       NDoc13},
      {docXML, "XML", u"XML"_s, "XMLProps", &T::FXMLProps, NewLines({u"OutputFile", Common, Inherited})},
      {docVSDotNet2003, "VS.NET 2003", u"VS.NET_2003"_s, "VSDotNet2003Props", &T::FVSDotNet2003Props,
       NewLines({u"OutputDirectory HtmlHelpName Title IncludeHierarchy RegisterTitleWithNamespace "
                 "CollectionNamespace RegisterTitleAsCollection GenerateCollectionFiles PlugInNamespace "
                 "CollectionTOCStyle LinkToSdkDocVersion CharacterSet LangID BuildSeparateIndexFile "
                 "DocSetList Version CreateFullTextIndex IncludeDefaultStopWordList "
                 "UseHelpNamespaceMappingFile HeaderHtml FooterHtml OmitSyntaxSection IntroductionPage "
                 "AboutPageInfo EmptyIndexTermPage NavFailPage AboutPageIconPage "
                 "AdditionalContentResourceDirectory ExtensibilityStylesheet ShowMissingSummaries "
                 "ShowMissingRemarks ShowMissingParams ShowMissingReturns ShowMissingValues "
                 "DocumentExplicitInterfaceImplementations DocumentInternals DocumentProtected "
                 "DocumentSealedProtected DocumentPrivates DocumentProtectedInternalAsProtected "
                 "DocumentEmptyNamespaces SkipNamespacesWithoutSummaries EditorBrowsableFilter "
                 "IncludeAssemblyVersion CopyrightText CopyrightHref ReferencesPath FeedbackEmailAddress "
                 "UseNamespaceDocSummaries AutoPropertyBackerSummaries AutoDocumentConstructors "
                 "GetExternalSummaries Preliminary UseNDocXmlFile CleanIntermediates DocumentAttributes "
                 "ShowTypeIdInAttributes DocumentedAttributes InheritPlatformSupport DefaultOSSupport "
                 "SupportCompactFrameworkByDefault SupportMONOFrameworkByDefault AdditionalFrameworkList "
                 "AdditionalOSList AssemblyVersionInfo DocumentInheritedAttributes "
                 "DocumentInheritedFrameworkMembers DocumentInheritedMembers IncludeDefaultThreadSafety "
                 "InstanceMembersDefaultToSafe SdkDocLanguage SdkDocVersion StaticMembersDefaultToSafe"}),
       NDoc13}};
  return documenters;
}

// NDoc

void TKQNDocAction::Describe(TClass<TKQNDocAction, TKQExecuteAbstractAction>& c) {
  using T = TKQNDocAction;
  c.StoredAs("action.ndoc.execute")
      .Title("NDoc")
      .Help("Makes a documentation of assemblies, by NDoc.")
      .HelpPage("Plugins\\NDoc.html", 2770);
  c.Property("NDocMode", &T::FNDocMode).Default(ndocUseProjectFile);
  for (const TDocumenter documenter :
       {docHtmlHelp2, docJavaDoc, docVSDotNet2003, docLaTeX, docLinearHtml, docMSDN, docMSDN2003, docXML}) {
    const TDocumenterType& type = GetDocumenters()[size_t(documenter) - 1];
    c.Property(type.Property, type.Lines).Default(type.NewLines);
  }
  c.Property("Documenter", &T::FDocumenter).Default(docDefault);
  c.Property("ProjectFile", &T::FProjectFile);
  c.Property("FindDirectory", &T::FFindDirectory);
  c.Property("MaximumDepth", &T::FMaximumDepth);
  c.Property("Verbose", &T::FVerbose).Default(false);
  c.Property("NamespaceSummFile", &T::FNamespaceSummFile);
  c.Property("Assemblies", &T::FAssemblies);
  c.Property("NDocVersion", &T::FNDocVersion).Default(NDoc12);
}

TKQNDocAction::TKQNDocAction() {
  FCaptureStdErr = true;
  for (const TDocumenterType& type : GetDocumenters()) this->*type.Lines = type.NewLines;
}

// Stored lists get the names that they lack.
void TKQNDocAction::Loaded() {
  TKQExecuteAbstractAction::Loaded();
  for (const TDocumenterType& type : GetDocumenters()) {
    TStringList& lines = this->*type.Lines;
    for (const QString& line : type.NewLines)
      if (!lines.ContainsName(QStringView(line).chopped(1))) lines.push_back(line);
  }
}

QString TKQNDocAction::GetFormattedDescription() const {
  return GetActionName() + (FNDocMode == ndocUseProjectFile ? Format(u" [ Project File: %s ]", FProjectFile)
                            : FNDocMode == ndocAssemblies ? Format(u" [ Assemblies: %d ]", FAssemblies.size())
                                                          : Format(u" [ Search Dir: %s ]", FFindDirectory));
}

bool TKQNDocAction::Validate(TKQActionValidationError& errors) {
  const bool hasProgram = CheckIsSet(errors, GetExecutable(), u"NDoc Options"_s,
                                     u"Path to NDocConsole.exe not defined"_s, u"NDoc"_s);
  const bool hasSource =
      FNDocMode == ndocUseProjectFile
          ? CheckIsSet(errors, FProjectFile, u"Project File"_s, u"Project file has not been set"_s)
      : FNDocMode == ndocAssemblies
          ? CheckIsSet(errors, FAssemblies.GetText(), u"Assemblies"_s,
                       u"Please specify at least one assembly"_s)
          : CheckIsSet(errors, FFindDirectory, u"Directory"_s, u"Search directory has not been set"_s);
  return hasProgram && hasSource;
}

QString TKQNDocAction::GetExecutable() {
  return GetOption(FNDocVersion == NDoc13 ? &TKQNDocOptions::GetNDoc13Location
                                          : &TKQNDocOptions::GetNDocLocation);
}

// The project file or the folder in which to search; none for a list of assemblies.
QString TKQNDocAction::ExpandSource() const {
  if (FNDocMode == ndocAssemblies) return {};
  return ToFullPath(FNDocMode == ndocUseProjectFile
                        ? ExpandOrFail(u"ProjectFile"_s, FProjectFile, true)
                        : ExpandOrFail(u"Starting Directory"_s, FFindDirectory, true));
}

QString TKQNDocAction::GetStartingDir(const QString& executable) {
  const QString source = ExpandSource();
  return ExtractFilePath(source.isEmpty() ? executable : source);
}

// The command line

bool TKQNDocAction::GetCommandLine(TCommandLine& line) {
  CheckProgram<TKQNDocOptions>(GetExecutable(),
                               FNDocVersion == NDoc13 ? u"NDoc13Location"_s : u"NDocLocation"_s);
  line.SetDefValueSep({});
  if (FNDocMode == ndocUseProjectFile) {
    AddDocumenter(line);
    line.AddArgument(u"-project="_s, ExpandSource(), qtDouble);
    AddSwitches(line, {{FVerbose, u"-verbose"_s}});
  } else {
    AddAssemblies(line);
    AddDocumenter(line);
    AddSwitches(line, {{FVerbose, u"-verbose"_s}});
    AddIfSet(line, u"-namespacesummaries="_s,
             ToHostPath(ExpandOrFail(u"Namespace summaries file"_s, FNamespaceSummFile)), qtDouble);
  }
  LogInfo(line.GetAsLogString());
  return true;
}

void TKQNDocAction::AddAssemblies(TCommandLine& line) const {
  if (FNDocMode == ndocFindAssemblies) {
    const QString folder = ExcludeTrailingPathDelimiter(ExpandSource());
    const QString depth = ExpandOrFail(u"Maximum Depth"_s, FMaximumDepth);
    line.AddArgument(u"-recurse="_s, depth.isEmpty() ? folder : folder + u',' + depth, qtDouble);
    return;
  }
  if (FAssemblies.empty()) throw EFailAction(u"No assemblies found"_s);
  for (const QString& entry : FAssemblies) {
    const QString assembly = ToHostPath(ExpandOrFail(u"Assembly File"_s, entry.section(u'=', 0, 0)));
    if (assembly.isEmpty()) continue;
    const QString xmlDoc = ToHostPath(ExpandOrFail(u"XML Doc File"_s, entry.section(u'=', 1)));
    line.AddArgument({}, xmlDoc.isEmpty() ? assembly : assembly + u',' + xmlDoc, qtDouble);
  }
}

// A project file has the properties itself.
void TKQNDocAction::AddDocumenter(TCommandLine& line) const {
  if (FDocumenter == docDefault) return;
  const TDocumenterType& type = GetDocumenters()[size_t(FDocumenter) - 1];
  line.AddArgument(u"-documenter="_s + type.Name);
  if (FNDocMode == ndocUseProjectFile) return;
  for (const QString& property : this->*type.Lines)
    if (!property.section(u'=', 1).isEmpty())
      line.AddArgument({}, u'-' + ExpandOrFail(u"Documenter Property: "_s + property, property), qtDouble);
}

// Pages

namespace {

class TNDocDocumenterFrame : public TPropertyPage {
 public:
  TNDocDocumenterFrame() : TPropertyPage("Documenter") {
    FDocumenter = &DropDown("Documenter", "Documenter").Choices(ListDocumenters({}));
    for (const auto& type : TKQNDocAction::GetDocumenters())
      Grid(type.Property, "Documenter properties (these have no effect if using an NDoc project file)")
          .Titles("Property", "Value")
          .UniqueNames()
          .VisibleWhen([this, &type] { return GetValue("Documenter") == ToPageValue(type.Documenter); });
  }

  // Offers the documenters of that version. One that it lacks is chosen no longer.
  void NDocVersionChanged(TNDocVersion version) {
    const auto choices = ListDocumenters(version);
    const TVariant chosen = GetValue("Documenter");
    const bool isOffered = std::ranges::find(choices, chosen, &TPageChoice::Value) != choices.end();
    FDocumenter->Choices(choices);
    SetValue("Documenter", isOffered ? chosen : ToPageValue(docDefault));
  }

 private:
  static std::vector<TPageChoice> ListDocumenters(std::optional<TNDocVersion> version) {
    std::vector<TPageChoice> choices;
    for (const auto& type : TKQNDocAction::GetDocumenters())
      if (!version || !type.OnlyIn || type.OnlyIn == version)
        choices.emplace_back(type.Caption, type.Documenter);
    choices.emplace_back("<unspecified>", docDefault);
    return choices;
  }

  TPageControl* FDocumenter;
};

class TNDocEditAssemblyForm : public TPropertyPage {
 public:
  explicit TNDocEditAssemblyForm(const QString& line)
      : TPropertyPage("Add Assembly Filename and  XML Documentaion Filename") {
    Value("Assembly", line.section(u'=', 0, 0));
    Value("XMLDoc", line.section(u'=', 1));
    Text("Assembly", "Assembly filename:")
        .Button([this](const TPropertyPage& page, const QString& text) {
          const auto file = OpenFile("Assemblies (*.dll, *.exe)|*.dll;*.exe")(page, text);
          const QString xmlDoc = ChangeFileExt(file.value_or(QString()), u".xml"_s);
          if (file && GetText("XMLDoc").isEmpty() && QFileInfo::exists(xmlDoc)) SetValue("XMLDoc", xmlDoc);
          return file;
        })
        .Required();
    Text("XMLDoc", "XML doc filename:").Button(OpenFile("/doc Output files (*.xml)|*.xml|All Files|*.*"));
  }

  // The line as the user has changed it; none: cancelled.
  static std::optional<QString> Edit(const TPropertyPage& page, const QString& line) {
    TNDocEditAssemblyForm form(line);
    if (!TUIFunctions::EditPage(form, page)) return std::nullopt;
    return form.GetText("Assembly") + u'=' + form.GetText("XMLDoc");
  }
};

class TNDOCFrame : public TPropertyPage {
 public:
  TNDOCFrame() : TPropertyPage("NDoc Options") {
    const auto hasNoProject = [this] { return GetValue("NDocMode") != ToPageValue(ndocUseProjectFile); };
    Radio("NDocMode", ndocUseProjectFile, "Use NDoc project file");
    Text("ProjectFile", "").Button(OpenFile("NDoc Project Files (*.ndoc)|*.ndoc"));
    Radio("NDocMode", ndocAssemblies, "Specify assemblies");
    List("Assemblies", "Assemblies")
        .Add("Add",
             [](const TPropertyPage& page, const QString&) { return TNDocEditAssemblyForm::Edit(page, {}); })
        .EditWith(TNDocEditAssemblyForm::Edit)
        .ShownAs(ShowAssembly)
        .AskBeforeDelete("Are you sure you want to delete the selected assembly reference?");
    Radio("NDocMode", ndocFindAssemblies, "Search for assembiles (specify a starting directory)");
    Text("FindDirectory", "").Button(SelectFolder("Select the base directory"));
    Text("MaximumDepth", "Maximum depth");
    CheckBox("Verbose", "Verbose output").EnabledWhen(hasNoProject);
    Text("NamespaceSummFile", "Namespace summaries file:")
        .Button(OpenFile("Text Files (*.txt)|*.txt|All Files|*.*"))
        .EnabledWhen(hasNoProject);
    Heading("NDoc version");
    Radio("NDocVersion", NDoc12, "1.2").OnChange([this] { TellVersion(); });
    Radio("NDocVersion", NDoc13, "1.3").OnChange([this] { TellVersion(); });
  }

 private:
  static QString ShowAssembly(const QString& line) {
    const QString assembly = line.section(u'=', 0, 0), xmlDoc = line.section(u'=', 1);
    return xmlDoc.isEmpty() ? assembly : assembly + u" ("_s + ExtractFileName(ToHostPath(xmlDoc)) + u')';
  }

  void TellVersion() const {
    for (TNDocDocumenterFrame* const page : GetPages<TNDocDocumenterFrame>())
      page->NDocVersionChanged(TNDocVersion(GetValue("NDocVersion").ToInteger()));
  }
};

class TNDocOptionsFrame : public TPropertyPage {
 public:
  TNDocOptionsFrame() : TPropertyPage("NDoc") {
    constexpr char Programs[] = "NDoc Console (NDocConsole.exe)|ndocconsole.exe";
    Heading("NDoc location");
    Text("NDocLocation", "NDoc 1.2").Button(SelectTool(Programs));
    Text("NDoc13Location", "NDoc 1.3").Button(SelectTool(Programs));
    Heading("Default NDoc version");
    Radio("DefaultVersion", NDoc12, "NDoc 1.2");
    Radio("DefaultVersion", NDoc13, "NDoc 1.3");
  }
};

}  // namespace

void RegisterNDoc() {
  OptionsService().RegisterOptionsClass<TKQNDocOptions>({});
  RegisterPages<TKQNDocOptions, TNDocOptionsFrame>();
  RegisterTool<TKQNDocAction, TNDOCFrame, TNDocDocumenterFrame>();
}

}  // namespace Tarvo
