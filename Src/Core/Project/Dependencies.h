// Which action lists have to run before another one.
#pragma once

#include <memory>
#include <vector>

#include "Variables/TargetParamValues.h"

namespace Tarvo {

// One action list that has to run before, and what its parameters get.
class TTargetDependency : public TSerializableObject {
 public:
  static void Describe(TClass<TTargetDependency, TSerializableObject>& c);
  void GetChildren(const TSerializeChildProc& proc) const override;
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override;

  const QString& GetTargetID() const { return FTargetID; }
  void SetTargetID(const QString& id) { FTargetID = id; }
  const std::shared_ptr<TTargetParamValueList>& GetParams() const { return FParams; }
  bool GetEnabled() const { return FEnabled; }
  void SetEnabled(bool enabled) { FEnabled = enabled; }
  // The list runs even when it has run before, and so do its own dependencies.
  bool GetResetDependencyChain() const { return FResetDependencyChain; }
  void SetResetDependencyChain(bool reset) { FResetDependencyChain = reset; }

  std::shared_ptr<TTargetDependency> Clone() const;  // shares the values, not their list

 private:
  QString FTargetID;
  const std::shared_ptr<TTargetParamValueList> FParams = New<TTargetParamValueList>();
  bool FEnabled = true, FResetDependencyChain = false;
};

// The dependencies of one action list, in the order in which they run.
class TTargetDependencies : public TSerializableObject {
 public:
  static void Describe(TClass<TTargetDependencies, TSerializableObject>& c);
  void GetChildren(const TSerializeChildProc& proc) const override;
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override;

  std::vector<std::shared_ptr<TTargetDependency>>& GetItems() { return FDependencies; }
  const std::vector<std::shared_ptr<TTargetDependency>>& GetItems() const { return FDependencies; }
  qsizetype IndexOf(QStringView targetID) const;  // the first one on that list; -1 when there is none

  void Assign(const TTargetDependencies& source) {
    FDependencies = source.FDependencies;
  }  // the same objects
  std::shared_ptr<TTargetDependencies> Clone() const;

 private:
  std::vector<std::shared_ptr<TTargetDependency>> FDependencies;
};

}  // namespace Tarvo
