#pragma once

#include "BuiltIn/FlowControl/Calls.h"
#include "BuiltIn/FlowControl/ProjectParameters.h"

namespace Tarvo {

class TIncludedProject;
class TTarget;
class TTargetParamValueList;
struct TRunResult;

// Runs an action list of another project file, "Default" unless another one is named. That project has its
// own variables and can be given values for them, or it shares those that this action sees.
class TIncludeProjectAction : public TCallingAction<TKQAction>,
                              public IKQIncludeProjectAction,
                              public IActionSearchInternals,
                              public IActionRenameVariableReferences {
 public:
  static void Describe(TClass<TIncludeProjectAction, TKQAction>& c);
  void GetChildren(const TSerializeChildProc& proc) const override;
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override;

  TKQActionType GetActionType() const override { return TKQActionType::atIncludeProjectAction; }
  QString GetFormattedDescription() const override;
  QString GetProjectFileName() const override { return ExpandExpression(FProjectFile, false); }

  const std::shared_ptr<TProjectParameterCollection>& GetParams() const { return FParams; }
  // As older projects have them: lines of the form name=value.
  TStringList GetParametersList() const;
  void SetParameters(const TStringList& lines);

  void RenameVariableReference(const TStringList& names) override;
  void DoInternalSearch(const TTest& test, const TRegister& found) const override;
  void DoInternalReplace(const QString& propertyName, const QString& oldText, const QString& newText,
                         bool ignoreCase) override;

 protected:
  bool Execute() override;

 private:
  bool RunProject(const TIncludedProject& project);
  bool ExpandValues(const TIncludedProject& project, TTargetParamValueList& values);
  bool SetVariables(const TIncludedProject& project, const TTarget& list,
                    const TTargetParamValueList& values);
  bool RunActionList(const TIncludedProject& project, const std::shared_ptr<TTarget>& list,
                     const TTargetParamValueList& values);
  void Report(const TRunResult& result);
  bool TakeValues(const TIncludedProject& project, const TTarget& list, const TTargetParamValueList& values);

  QString FProjectFile, FRunActionList;
  std::shared_ptr<TProjectParameterCollection> FParams = New<TProjectParameterCollection>();
  bool FAreParamsLines = false;  // older projects have these beside the collection, which counts
  bool FShareHostVariableNameSpace = true, FFailIfUndefinedVars = false, FLogParameters = false;
};

}  // namespace Tarvo
