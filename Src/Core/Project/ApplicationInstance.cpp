#include "Project/ApplicationInstance.h"

#include <QFileInfo>

#include "Messaging/Channel.h"
#include "Serialization/ProjectFormats.h"
#include "Utils/FileMutex.h"
#include "Utils/Path.h"
#include "Variables/GlobalNamespaceManager.h"

namespace Tarvo {

namespace {

std::shared_ptr<TKQProject> ReadProject(const QString& fileName) {
  const auto reader = TProjectReaderFactory::CreateReader(fileName);
  TFileMutex mutex;
  mutex.Acquire(fileName);
  auto project = std::dynamic_pointer_cast<TKQProject>(reader->LoadFromFile(fileName));
  Assert(project != nullptr);
  project->SetModified(reader->GetIsModified());
  return project;
}

}  // namespace

std::shared_ptr<TKQApplication> NewApplicationInstance() { return std::make_shared<TKQApplication>(); }

TKQApplication::~TKQApplication() { CloseProject(); }

void TKQApplication::SetModified(bool modified) {
  if (FProject) FProject->SetModified(modified);
}

std::shared_ptr<TVariableNamespace> TKQApplication::GetVariableNameSpace() const {
  return FProject ? FProject->GetVariables() : FApplicationVariables;
}

// Opening and closing.

void TKQApplication::LoadProject(const QString& fileName,
                                 const std::shared_ptr<IKQApplicationInstance>& parent, bool hookNamespace) {
  if (!QFileInfo::exists(ToHostPath(fileName)))
    throw EException(u"File : "_s + fileName + u" - does not exist!"_s);
  try {
    FProject = ReadProject(fileName);
    FProject->SetFileName(fileName);
    FFileName = fileName;
    SetParentApplication(parent, hookNamespace);
  } catch (const std::exception&) {
    throw EKQProjectLoadException(CurrentExceptionMessage());
  }
}

void TKQApplication::NewProject() {
  FProject = New<TKQProject>();
  FFileName.clear();
  SetParentApplication(nullptr, false);
  FProject->SetModified(false);
}

void TKQApplication::CloseProject() {
  if (FProject) FProject->GetVariables()->SetParentNamespace(nullptr);
  FProject = nullptr;
  FFileName.clear();
  FApplicationVariables = nullptr;
  FEnvironmentVariables = nullptr;
}

// Channels and variables.

void TKQApplication::SetParentApplication(const std::shared_ptr<IKQApplicationInstance>& parent,
                                          bool hookNamespace) {
  FParent = parent;
  if (parent)
    MakeIncluded(*parent, hookNamespace);
  else
    MakeStandAlone();
}

void TKQApplication::MakeStandAlone() {
  if (!FOwnsChannels) {
    FActionMessageChannel = std::make_shared<TTarvoMessageChannel>();
    FVariableMessageChannel = std::make_shared<TTarvoMessageChannel>();
    FOwnsChannels = true;
  }
  if (FProject) FVariableMessageChannel->SetOwnerID(FProject->GetProjectID());
  SetupVariableNameSpaces(nullptr);
}

void TKQApplication::MakeIncluded(IKQApplicationInstance& parent, bool hookNamespace) {
  FOwnsChannels = false;
  FActionMessageChannel = parent.GetActionMessageChannel();
  FVariableMessageChannel = std::make_shared<TTarvoMessageChannelProxy>(parent.GetVariableMessageChannel());
  if (FProject) FVariableMessageChannel->SetOwnerID(FProject->GetProjectID());
  FVariableMessageChannel->SetIncludeParentID(hookNamespace);
  SetupVariableNameSpaces(hookNamespace ? parent.GetVariableNameSpace() : nullptr);
}

void TKQApplication::SetupVariableNameSpaces(const std::shared_ptr<TVariableNamespace>& parentNamespace) {
  const auto global = TCoreGlobalVariableNamespaceManager::Service();
  if (parentNamespace) {  // whose environment goes on to report to the parent's channel
    FEnvironmentVariables = parentNamespace->ResolveNamespace(TVariableScope::vtEnvironment);
  } else {
    FEnvironmentVariables = global->GetEnvironmentVariableNamespace()->ThreadSafeClone();
    FEnvironmentVariables->SetMessageChannel(FVariableMessageChannel);
  }
  FApplicationVariables = global->GetSystemVariableNamespace()->ThreadSafeClone();
  FApplicationVariables->SetParentNamespace(FEnvironmentVariables);
  FApplicationVariables->SetMessageChannel(FVariableMessageChannel);
  if (!FProject) return;
  FProject->GetVariables()->SetParentNamespace(FApplicationVariables);
  SetProjectApplicationVars();
}

void TKQApplication::SetProjectApplicationVars() {
  const QString folder = ExcludeTrailingPathDelimiter(ExtractFilePath(FFileName));
  const QString name = ExtractFileName(FFileName), extension = ExtractFileExt(FFileName);
  const QString baseName = name.chopped(extension.size());
  const std::pair<QStringView, const QString&> values[] = {
      {u"PROJECTDIR", folder},      {u"ORPROJECT", FFileName},    {u"PROJECTFILENAME", name},
      {u"PROJECTFILE", baseName},   {u"PROJECTEXT", extension},   {u"ORPROJECTDIR", folder},
      {u"ORPROJECTFILENAME", name}, {u"ORPROJECTFILE", baseName}, {u"ORPROJECTEXT", extension}};
  for (const auto& [variableName, value] : values) {
    if (const auto variable = FApplicationVariables->ResolveVariable(variableName))
      variable->SetDefaultValue(value);
    FApplicationVariables->SetVariableValue(variableName, value);
  }
}

}  // namespace Tarvo
