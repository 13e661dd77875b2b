#pragma once

#include "Actions/ActionScript.h"
#include "ProjectObjects/DefinitionList.h"

namespace Tarvo {

template <>
inline constexpr QStringView DefinitionKind<TScriptParam> = u"Parameter";

// An event of an action type, which projects can have scripts for.
struct TKQUserActionEventDef {
  QString Name, Description;
  TDefinitionList<TScriptParam> Parameters;

  void Validate(TStringList& messages) const;
};
template <>
inline constexpr QStringView DefinitionKind<TKQUserActionEventDef> = u"Event";

}  // namespace Tarvo
