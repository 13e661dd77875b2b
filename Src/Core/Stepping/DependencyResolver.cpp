#include "Stepping/DependencyResolver.h"

#include <algorithm>

namespace Tarvo {

namespace {

using TDependencyList = TTargetDependencyResolver::TDependencyList;

class TResolver {
 public:
  TResolver(const TTargetCollection& targets, bool forRun) : FTargets(targets), FForRun(forRun) {}

  TDependencyList Resolve(const TTarget& target) {
    AddDependenciesOf(target, target.GetTargetID());
    return std::move(FResult);
  }

 private:
  void AddDependenciesOf(const TTarget& target, const QString& id) {
    // The path never holds a list twice.
    for (const QString& caller : FPath)
      if (SameLetters(caller, id))
        throw EDependencyCircularReference(Format(u"Item [%s] and [%s] reference each other.", caller, id));
    FPath.push_back(id);
    for (const auto& dependency : target.GetDependencies()->GetItems()) {
      const bool isNeeded = !FForRun || dependency->GetEnabled();
      const auto list = FTargets.GetListByTargetID(dependency->GetTargetID());
      if (!list && !isNeeded) continue;
      if (!list)
        throw EDependencyNotFound(Format(
            u"Action List [%s] not found in Action List Collection provided. No list has this targetid",
            dependency->GetTargetID()));
      if (isNeeded) AddDependenciesOf(*list, dependency->GetTargetID());
      if (std::ranges::find(FResult, dependency) == FResult.end()) FResult.push_back(dependency);
    }
    FPath.pop_back();
  }

  const TTargetCollection& FTargets;
  const bool FForRun;
  std::vector<QString> FPath;
  TDependencyList FResult;
};

}  // namespace

TDependencyList TTargetDependencyResolver::ResolveDependenciesFor(const TTarget& target,
                                                                  const TTargetCollection& targets,
                                                                  bool forRun) {
  return TResolver(targets, forRun).Resolve(target);
}

bool TTargetDependencyResolver::TargetHasCircularDependencies(const TTarget& target,
                                                              const TTargetCollection& targets) {
  try {
    ResolveDependenciesFor(target, targets);
    return false;
  } catch (const EDependencyCircularReference&) {
    return true;
  }
}

bool TTargetDependencyResolver::TargetIsDependentOf(const TTarget& target, const TTarget& dependentOf,
                                                    const TTargetCollection& targets) {
  const auto isTarget = [&](const QString& id) { return SameLetters(id, target.GetTargetID()); };
  return isTarget(dependentOf.GetTargetID()) ||
         std::ranges::any_of(ResolveDependenciesFor(dependentOf, targets),
                             [&](const auto& dependency) { return isTarget(dependency->GetTargetID()); });
}

}  // namespace Tarvo
