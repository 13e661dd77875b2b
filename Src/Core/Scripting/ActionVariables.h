#pragma once

#include <memory>

#include "Actions/ActionScript.h"
#include "Utils/Objects/Variant.h"

namespace Tarvo {

class IVariable;

// What a script knows by bare names because of its owner: parameters that its language cannot pass by
// reference, and the property sets, file sets and variables of its action. Only the first and the last can be
// set.
class TUserVarWrapper : public IDispatch {
 public:
  explicit TUserVarWrapper(const TKQAction* action) : FAction(action) {}  // none: only parameters

  void SetParams(TScriptParams* params) { FParams = params; }  // none: no parameters
  void SetHasVariables(bool hasVariables) { FHasVariables = hasVariables; }

  TMemberKind FindMember(QStringView name) const override;
  TVariant Invoke(QStringView name, std::span<TVariant> arguments) override;
  void Put(QStringView name, std::span<TVariant> arguments) override;
  std::vector<QString> GetMemberNames() const override;

 private:
  TScriptParam* FindParam(QStringView name) const;
  std::shared_ptr<IDispatch> FindObject(QStringView name) const;
  std::shared_ptr<IVariable> FindVariable(QStringView name) const;

  const TKQAction* const FAction;
  TScriptParams* FParams = nullptr;
  bool FHasVariables = true;
};

}  // namespace Tarvo
