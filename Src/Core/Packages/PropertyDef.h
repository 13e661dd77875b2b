#pragma once

#include "Actions/ActionScript.h"
#include "Packages/DefinitionList.h"
#include "ProjectObjects/PropertyStore.h"

namespace Tarvo {

// What the editor of a text offers.
enum class TKQStringPropertySubtype { stDefault, stFilePath, stFolderPath, stKQVariable };

// A property of an action type, of the options of a package or of a type of property set.
struct TKQUserActionPropertyDef {
  QString Name;
  TKQUserActionPropertyType PropertyType = TKQUserActionPropertyType::ptString;
  TKQStringPropertySubtype StringPropertySubtype = TKQStringPropertySubtype::stDefault;
  QString FileFilter;  // of the dialog for a file path
  QString DefaultValue;
  bool Required = false;
  bool Encrypted = false;  // projects and options store the value encrypted
  bool IsHidden = false;
  bool IsReadOnly = false;  // for people; actions may change it
  QString Description, Category, Alias;

  void Validate(TStringList& messages) const;
};
template <>
inline constexpr QStringView DefinitionKind<TKQUserActionPropertyDef> = u"Property";

using TPropertyDefs = TDefinitionList<TKQUserActionPropertyDef>;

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
