#pragma once

#include "Project/Project.h"

namespace Tarvo {

// Stands for a project where a copy of one of its action lists runs. File sets, property sets and other
// objects that the copy registers stay in the proxy; everything else is the project's.
class TProjectProxy : public IKQProject {
 public:
  // Of a project or, where a copy runs within a copy, of another proxy.
  explicit TProjectProxy(std::shared_ptr<IKQProject> project) : FProject(std::move(project)) {}

  std::shared_ptr<TKQProject> GetRootProject() override { return FProject->GetRootProject(); }

  QString GetName() const override { return FProject->GetName(); }
  QString GetFileName() const override { return FProject->GetFileName(); }
  QString GetProjectID() const override { return FProject->GetProjectID(); }
  QString GetEditPassword() const override { return FProject->GetEditPassword(); }
  TCryptoAlgorithm GetCryptoAlgorithm() const override { return FProject->GetCryptoAlgorithm(); }
  std::shared_ptr<TVariableNamespace> GetVariables() const override { return FProject->GetVariables(); }
  std::shared_ptr<TKQProjectObjectList> GetProjectObjectList() const override { return FObjects; }
  void RemoveActionList(const ITarget& list) override { FProject->RemoveActionList(list); }
  std::shared_ptr<IKQProjectInfo> GetProjectInfo() const override { return FProject->GetProjectInfo(); }

 private:
  const std::shared_ptr<IKQProject> FProject;
  const std::shared_ptr<TKQProjectObjectList> FObjects =
      std::make_shared<TKQProjectObjectList>(FProject->GetProjectObjectList());
};

}  // namespace Tarvo
