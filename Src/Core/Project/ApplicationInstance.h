#pragma once

#include <memory>

#include "Project/Project.h"

namespace Tarvo {

// A project could not be opened.
class EKQProjectLoadException : public EException {
 public:
  using EException::EException;
};

// The open project of a host, or one that an action includes: what loads it, and what its runs need.
//
//   const auto instance = NewApplicationInstance();
//   instance->LoadProject(fileName);
//
// The variables that its action lists see are those of the project, in the application's, in the
// environment's. One thread at a time opens, saves and closes projects.
class TKQApplication : public IKQApplicationInstance {
 public:
  ~TKQApplication() override;

  // The project of a parent is one that it includes. With hookNamespace, both have the same environment.
  void LoadProject(const QString& fileName, const std::shared_ptr<IKQApplicationInstance>& parent = {},
                   bool hookNamespace = false);
  void NewProject();
  void CloseProject();
  // None makes the project stand alone.
  void SetParentApplication(const std::shared_ptr<IKQApplicationInstance>& parent, bool hookNamespace);

  std::shared_ptr<IKQProject> GetProject() const override { return FProject; }
  std::shared_ptr<IKQApplicationInstance> GetParent() const override { return FParent.lock(); }
  QString GetProjectFileName() const override { return FFileName; }
  bool GetModified() const override { return FProject && FProject->GetModified(); }
  void SetModified(bool modified) override;
  bool GetIsInteractive() const override { return FIsInteractive; }
  void SetIsInteractive(bool isInteractive) { FIsInteractive = isInteractive; }

  std::shared_ptr<TVariableNamespace> GetVariableNameSpace() const override;
  std::shared_ptr<IMessageChannel> GetActionMessageChannel() const override { return FActionMessageChannel; }
  std::shared_ptr<IMessageChannel> GetVariableMessageChannel() const override {
    return FVariableMessageChannel;
  }
  QString GetEntryActionListID() const override { return FEntryActionListID.Get(); }
  void SetEntryActionListID(const QString& id) override { FEntryActionListID.Set(id); }

 private:
  void MakeStandAlone();
  void MakeIncluded(IKQApplicationInstance& parent, bool hookNamespace);
  void SetupVariableNameSpaces(const std::shared_ptr<TVariableNamespace>& parentNamespace);
  void SetProjectApplicationVars();

  std::shared_ptr<TKQProject> FProject;
  QString FFileName;
  std::weak_ptr<IKQApplicationInstance> FParent;
  std::shared_ptr<IMessageChannel> FActionMessageChannel, FVariableMessageChannel;
  bool FOwnsChannels = false;
  std::shared_ptr<TVariableNamespace> FEnvironmentVariables, FApplicationVariables;
  std::atomic<bool> FIsInteractive = false;
  TGuarded<QString> FEntryActionListID;
};

std::shared_ptr<TKQApplication> NewApplicationInstance();

}  // namespace Tarvo
