#include "ProjectObjects/CorvandContext.h"

#include <QFileInfo>

#include "Utils/Objects/ClassTable.h"
#include "Utils/Path.h"
#include "Utils/XML/XML.h"

namespace Tarvo {

namespace {

QString TextOf(const TXMLNode& element, QStringView name) { return element.GetElement(name).GetText(); }

int NumberOf(const TXMLNode& element, QStringView name, int missing) {
  bool isNumber = false;
  const int number = TextOf(element, name).toInt(&isNumber);
  return isNumber ? number : missing;
}

bool ToBoolean(const QString& text) {
  bool value = false;
  return TryTextToBoolean(text, value) && value;
}

TDateTime MomentOf(const TXMLNode& element, QStringView name) {
  const QString text = TextOf(element, name);
  TDateTime moment;
  if (!TDateTimeUtils::TryStrToDateExact(text, u"yyyy-M-d h:n:s"_s, 0, moment))
    throw EConvertError(Format(u"'%s' is not a valid date and time", text));
  return moment;
}

// The server once misspelt the element.
QString CommentOf(const TXMLNode& changeSet) {
  const QString comment = TextOf(changeSet, u"comment");
  return comment.isEmpty() ? TextOf(changeSet, u"commment") : comment;
}

QString VariableValueOf(const TXMLNode& variable) {
  return variable.GetText()
      .replace(u"@@SEMICOLON@@"_s, u";"_s)
      .replace(u"!!@KQ@CRLF@!!"_s, u"\r\n"_s)
      .replace(u"@@DQ@@"_s, u"\""_s);
}

QString VariableNameOf(const TXMLNode& variable) {
  if (!variable.HasAttribute(u"name")) throw EException(u"name attribute missing from variable"_s);
  return variable.GetAttribute(u"name");
}

// Of several with one name, the last one counts.
template <class T>
std::shared_ptr<T> FindLast(const std::vector<std::shared_ptr<T>>& items, const QString T::*name,
                            QStringView key) {
  const auto found = std::find_if(items.rbegin(), items.rend(),
                                  [&](const auto& item) { return SameLetters(*item.*name, key); });
  return found == items.rend() ? nullptr : *found;
}

template <auto Field, class T>
void Offer(TClass<T, TFCorvandContextBase>& c, const char* scriptName) {
  c.Property(scriptName, &TFCorvandContextBase::Get<Field>);
}

}  // namespace

void TCorvandContextCollection::Describe(TClass<TCorvandContextCollection, TFCorvandContextBase>& c) {
  c.Property("Count", &TCorvandContextCollection::GetCount);
}

TMemberKind TCorvandContextCollection::FindMember(QStringView name) const {
  if (name.isEmpty()) return TMemberKind::Method;
  const TMemberKind kind = TObject::FindMember(name);
  return kind == TMemberKind::None && Find(name) ? TMemberKind::Property : kind;
}

TVariant TCorvandContextCollection::Invoke(QStringView name, std::span<TVariant> arguments) {
  if (!name.isEmpty() && TObject::FindMember(name) != TMemberKind::None)
    return TObject::Invoke(name, arguments);
  const QString key = name.isEmpty() && arguments.size() == 1 ? arguments[0].ToText() : name.toString();
  const std::shared_ptr<IDispatch> item = Find(key);
  if (!item) throw EException(Format(u"%s has no member %s", GetClass().GetName(), key));
  return item;
}

std::shared_ptr<TObject> TCorvandContextCollection::Find(QStringView key) const {
  bool isNumber = false;
  const qsizetype index = key.toLongLong(&isNumber);
  return isNumber && index >= 0 && index < GetCount() ? GetObject(index) : nullptr;
}

void TKQCorvandContextFile::Describe(TClass<TKQCorvandContextFile, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextFile::ChangeSetID>(c, "ChangeSetID");
  Offer<&TKQCorvandContextFile::Filename>(c, "Filename");
  Offer<&TKQCorvandContextFile::RelativePath>(c, "RelativePath");
  Offer<&TKQCorvandContextFile::RelativePathToFile>(c, "RelativePathToFile");
  Offer<&TKQCorvandContextFile::RepositoryPath>(c, "RepositoryPath");
  Offer<&TKQCorvandContextFile::Action>(c, "Action");
  Offer<&TKQCorvandContextFile::ActionName>(c, "ActionName");
  Offer<&TKQCorvandContextFile::Version>(c, "Version");
  Offer<&TKQCorvandContextFile::Date>(c, "Date");
}

TKQCorvandContextFile::TKQCorvandContextFile(const TXMLNode& element)
    : ChangeSetID(TextOf(element, u"changeset-id")),
      Filename(TextOf(element, u"name")),
      RelativePath(TextOf(element, u"relative-path")),
      RelativePathToFile(TextOf(element, u"relative-path-to-file")),
      RepositoryPath(TextOf(element, u"repository-path")),
      Action(TextOf(element, u"action")),
      ActionName(TextOf(element, u"action-name")),
      Version(TextOf(element, u"version")),
      Date(MomentOf(element, u"date")) {}

void TKQCorvandContextIssue::Describe(TClass<TKQCorvandContextIssue, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextIssue::URL>(c, "URL");
  Offer<&TKQCorvandContextIssue::Name>(c, "Name");
  Offer<&TKQCorvandContextIssue::UserName>(c, "UserName");
  Offer<&TKQCorvandContextIssue::UserFullname>(c, "UserFullname");
  Offer<&TKQCorvandContextIssue::Params>(c, "Params");
}

TKQCorvandContextIssue::TKQCorvandContextIssue(const TXMLNode& element)
    : URL(TextOf(element, u"url")),
      Name(TextOf(element, u"name")),
      UserName(TextOf(element, u"user-name")),
      UserFullname(TextOf(element, u"user-fullname")),
      Params(TextOf(element, u"params")) {}

void TKQCorvandContextRepository::Describe(TClass<TKQCorvandContextRepository, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextRepository::Name>(c, "Name");
}

TKQCorvandContextRepository::TKQCorvandContextRepository(const TXMLNode& element)
    : Name(TextOf(element, u"name")) {}

void TKQCorvandContextBranch::Describe(TClass<TKQCorvandContextBranch, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextBranch::BranchName>(c, "BranchName");
  Offer<&TKQCorvandContextBranch::DisplayName>(c, "DisplayName");
}

TKQCorvandContextBranch::TKQCorvandContextBranch(const TXMLNode& element)
    : BranchName(TextOf(element, u"name")), DisplayName(TextOf(element, u"display-name")) {}

void TKQCorvandContextUser::Describe(TClass<TKQCorvandContextUser, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextUser::Name>(c, "Name");
  Offer<&TKQCorvandContextUser::FirstName>(c, "FirstName");
  Offer<&TKQCorvandContextUser::Surname>(c, "Surname");
  Offer<&TKQCorvandContextUser::Fullname>(c, "Fullname");
}

TKQCorvandContextUser::TKQCorvandContextUser(const TXMLNode& element)
    : Name(TextOf(element, u"name")),
      Fullname(TextOf(element, u"fullname")),
      FirstName(TextOf(element, u"first-name")),
      Surname(TextOf(element, u"last-name")) {}

void TKQCorvandContextChangeSet::Describe(TClass<TKQCorvandContextChangeSet, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextChangeSet::RepoChangeSetID>(c, "RepoChangeSetID");
  Offer<&TKQCorvandContextChangeSet::Comment>(c, "Comment");
  Offer<&TKQCorvandContextChangeSet::Created>(c, "Created");
  Offer<&TKQCorvandContextChangeSet::Repository>(c, "Repository");
  Offer<&TKQCorvandContextChangeSet::Branch>(c, "Branch");
  Offer<&TKQCorvandContextChangeSet::Files>(c, "Files");
  Offer<&TKQCorvandContextChangeSet::Issues>(c, "Issues");
  Offer<&TKQCorvandContextChangeSet::TriggeredBuild>(c, "TriggeredBuild");
}

TKQCorvandContextChangeSet::TKQCorvandContextChangeSet(const TXMLNode& element)
    : RepoChangeSetID(TextOf(element, u"repo-changeset-id")),
      Comment(CommentOf(element)),
      Created(MomentOf(element, u"created")),
      TriggeredBuild(ToBoolean(TextOf(element, u"triggered-build"))),
      Files(New<TKQCorvandContextFiles>(element.GetElement(u"files").GetElements(u"file"))),
      Issues(New<TKQCorvandContextIssues>(element.GetElement(u"issues").GetElements(u"issue"))),
      Repository(New<TKQCorvandContextRepository>(element.GetElement(u"repository"))),
      Branch(New<TKQCorvandContextBranch>(element.GetElement(u"branch"))),
      User(New<TKQCorvandContextUser>(element.GetElement(u"changeset-user"))) {}

void TKQCorvandContextProject::Describe(TClass<TKQCorvandContextProject, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextProject::ID>(c, "ID");
  Offer<&TKQCorvandContextProject::Name>(c, "Name");
  Offer<&TKQCorvandContextProject::Slug>(c, "Slug");
}

TKQCorvandContextProject::TKQCorvandContextProject(const TXMLNode& element)
    : ID(TextOf(element, u"id")), Name(TextOf(element, u"name")), Slug(TextOf(element, u"slug")) {}

void TKQCorvandContextVersionDotNet::Describe(
    TClass<TKQCorvandContextVersionDotNet, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextVersionDotNet::Major>(c, "Major");
  Offer<&TKQCorvandContextVersionDotNet::Minor>(c, "Minor");
  Offer<&TKQCorvandContextVersionDotNet::Build>(c, "Build");
  Offer<&TKQCorvandContextVersionDotNet::Revision>(c, "Revision");
}

void TKQCorvandContextVersionWindows::Describe(
    TClass<TKQCorvandContextVersionWindows, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextVersionWindows::Major>(c, "Major");
  Offer<&TKQCorvandContextVersionWindows::Minor>(c, "Minor");
  Offer<&TKQCorvandContextVersionWindows::Release>(c, "Release");
  Offer<&TKQCorvandContextVersionWindows::Build>(c, "Build");
}

void TKQCorvandContextVersion::Describe(TClass<TKQCorvandContextVersion, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextVersion::DotNet>(c, "DotNet");
  Offer<&TKQCorvandContextVersion::Windows>(c, "Windows");
}

TKQCorvandContextVersion::TKQCorvandContextVersion(const QString& text) {
  const QStringList parts = text.split(u'.');
  const auto number = [&](qsizetype index) { return parts.size() > 4 ? 0 : parts.value(index).toInt(); };
  DotNet = New<TKQCorvandContextVersionDotNet>(number(0), number(1), number(2), number(3));
  Windows = New<TKQCorvandContextVersionWindows>(number(0), number(1), number(2), number(3));
}

// Some of the names are misspelt, and scripts use them so.
void TKQCorvandContextBuild::Describe(TClass<TKQCorvandContextBuild, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextBuild::ID>(c, "ID");
  Offer<&TKQCorvandContextBuild::BuildNumber>(c, "BuildNumber");
  Offer<&TKQCorvandContextBuild::Elapsed>(c, "Elasped");
  Offer<&TKQCorvandContextBuild::HasNewChanges>(c, "HasNewChnages");
  Offer<&TKQCorvandContextBuild::Priority>(c, "Priority");
  Offer<&TKQCorvandContextBuild::StartedAt>(c, "StartedAt");
  Offer<&TKQCorvandContextBuild::TimeOnQueue>(c, "TimeOnQueue");
  Offer<&TKQCorvandContextBuild::StartedBy>(c, "StartedBy");
  Offer<&TKQCorvandContextBuild::WorkspacePath>(c, "WorlspacePath");
  Offer<&TKQCorvandContextBuild::ChangeSets>(c, "ChangeSets");
  Offer<&TKQCorvandContextBuild::Project>(c, "Project");
  Offer<&TKQCorvandContextBuild::Version>(c, "Version");
}

TKQCorvandContextBuild::TKQCorvandContextBuild(const TXMLNode& element)
    : ID(NumberOf(element, u"id", -1)),
      BuildNumber(NumberOf(element, u"build-number", -1)),
      Elapsed(NumberOf(element, u"elapsed", 0)),
      TimeOnQueue(NumberOf(element, u"time-on-queue", 0)),
      HasNewChanges(ToBoolean(TextOf(element, u"has-new-changes"))),
      Priority(TextOf(element, u"priority")),
      StartedBy(TextOf(element, u"started-by")),
      WorkspacePath(TextOf(element, u"workspace-path")),
      VersionString(TextOf(element, u"version")),
      StartedAt(MomentOf(element, u"started-at")),
      ChangeSets(
          New<TKQCorvandContextChangeSets>(element.GetElement(u"changesets").GetElements(u"changeset"))),
      Project(New<TKQCorvandContextProject>(element.GetElement(u"project"))),
      Configuration(New<TKQCorvandContextProject>(element.GetElement(u"configuration"))),
      Version(New<TKQCorvandContextVersion>(VersionString)) {}

void TKQCorvandContextBuildRepo::Describe(TClass<TKQCorvandContextBuildRepo, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextBuildRepo::RepoName>(c, "RepoName");
  Offer<&TKQCorvandContextBuildRepo::BranchDisplayName>(c, "BranchDisplayName");
  Offer<&TKQCorvandContextBuildRepo::Branch>(c, "Branch");
  Offer<&TKQCorvandContextBuildRepo::RepoType>(c, "RepoType");
  Offer<&TKQCorvandContextBuildRepo::URL>(c, "URL");
}

TKQCorvandContextBuildRepo::TKQCorvandContextBuildRepo(const TXMLNode& element)
    : RepoName(TextOf(element, u"name")),
      BranchDisplayName(TextOf(element, u"branch-display-name")),
      Branch(TextOf(element, u"branch")),
      RepoType(TextOf(element, u"type")),
      URL(TextOf(element, u"url")) {}

void TKQCorvandContextAgentProperty::Describe(
    TClass<TKQCorvandContextAgentProperty, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextAgentProperty::PropertyName>(c, "PropertyName");
  Offer<&TKQCorvandContextAgentProperty::Namespace>(c, "Namespace");
  Offer<&TKQCorvandContextAgentProperty::Value>(c, "Value");
  Offer<&TKQCorvandContextAgentProperty::IsUserSupplied>(c, "IsUserSupplied");
}

TKQCorvandContextAgentProperty::TKQCorvandContextAgentProperty(const TXMLNode& element)
    : PropertyName(TextOf(element, u"name")),
      Namespace(TextOf(element, u"namespace")),
      Value(element.GetText()),
      IsUserSupplied(ToBoolean(TextOf(element, u"is-user-supplied"))) {}

std::shared_ptr<TObject> TKQCorvandContextAgentProperties::Find(QStringView key) const {
  const std::shared_ptr<TObject> item = TCorvandContextItems::Find(key);
  return item ? item : FindLast(GetItems(), &TKQCorvandContextAgentProperty::PropertyName, key);
}

void TKQCorvandContextVariable::Describe(TClass<TKQCorvandContextVariable, TFCorvandContextBase>& c) {
  Offer<&TKQCorvandContextVariable::Name>(c, "Name");
  Offer<&TKQCorvandContextVariable::Value>(c, "Value");
}

TKQCorvandContextVariable::TKQCorvandContextVariable(const TXMLNode& element)
    : Name(VariableNameOf(element)), Value(VariableValueOf(element)) {}

void TKQCorvandContextVariables::Describe(TClass<TKQCorvandContextVariables, TCorvandContextCollection>& c) {
  c.Method("GetVariableByName", &TKQCorvandContextVariables::GetVariableFromScript).Parameters({"name"});
}

std::shared_ptr<TKQCorvandContextVariable> TKQCorvandContextVariables::GetVariableByName(
    const QString& name) const {
  return FindLast(GetItems(), &TKQCorvandContextVariable::Name, name);
}

TVariant TKQCorvandContextVariables::GetVariableFromScript(const QString& name) const {
  const std::shared_ptr<IDispatch> variable = GetVariableByName(name);
  return variable ? TVariant(variable) : TVariant();
}

void TKQCorvandContext::Describe(TClass<TKQCorvandContext, TFCorvandContextBase>& c) {
  c.Property("Build", &TKQCorvandContext::GetBuild);
  c.Property("Repos", &TKQCorvandContext::GetRepos);
  c.Property("AgentProperties", &TKQCorvandContext::GetAgentProperties);
  c.Property("IsRunningUnderCorvand", &TKQCorvandContext::GetIsRunningUnderCorvand);
}

TKQCorvandContext::TKQCorvandContext() : FState(ReadState({})) {}

void TKQCorvandContext::Clear() { FState = ReadState({}); }

TKQCorvandContext::TState TKQCorvandContext::ReadState(const TXMLNode& context) {
  const TXMLNode build = context.GetElement(u"build"), variables = context.GetElement(u"variables");
  return {.AutoLoadVariables = ToBoolean(variables.GetAttribute(u"autoLoadVariables")),
          .Build = build ? New<TKQCorvandContextBuild>(build) : nullptr,
          .Repos = New<TKQCorvandContextBuildRepos>(
              context.GetElement(u"build-repositories").GetElements(u"build-repository")),
          .AgentProperties = New<TKQCorvandContextAgentProperties>(
              context.GetElement(u"agent-properties").GetElements(u"agent-property")),
          .Variables = New<TKQCorvandContextVariables>(variables.GetElements(u"variable"))};
}

bool TKQCorvandContext::LoadFromFile(const QString& fileName) {
  TXMLDocument document;
  if (!QFileInfo::exists(ToHostPath(fileName)) || !document.LoadFromFile(fileName)) return false;
  const TXMLNode context = document.GetElement(u"context");
  if (!context) return false;
  const QString version = context.GetAttribute(u"context-major-version");
  const bool isKnown = version == u"2";
  TState state = ReadState(isKnown ? context : TXMLNode());
  state.IsLoaded = isKnown;
  if (!context.HasAttribute(u"context-major-version"))
    state.Errors = u"Unknown contextVersion - possibly a corvand/kelquin version mismatch"_s;
  else if (!isKnown)
    state.Errors = Format(u"Expected Corvand Context version [2] but file is version [%s].", version);
  FState = std::move(state);
  return isKnown;
}

const std::shared_ptr<TKQCorvandContext>& CorvandContext() {
  static const std::shared_ptr<TKQCorvandContext> context = New<TKQCorvandContext>();
  return context;
}

}  // namespace Tarvo
