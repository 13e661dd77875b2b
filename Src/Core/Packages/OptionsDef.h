#pragma once

#include "Packages/PropertyPageDef.h"
#include "ProjectObjects/PropertyStore.h"

namespace Tarvo {

enum class TKQOptionsSaveLocation { olMachine, olUser };

// Options that all actions of a package share.
struct TKQUserOptionsDef {
  TKQUserOptionsDef() { NewOptionGUID(); }

  QString OptionGUID;
  QString OptionTitle = QStringLiteral("Options Title");  // names the section that they are stored in, too
  QString Category, SearchKeyWords;
  QString IconString;      // a bitmap as text
  QString OptionsKeyName;  // kept for other readers of the file
  TKQOptionsSaveLocation OptionsLocation = TKQOptionsSaveLocation::olMachine;
  quint32 OptionsFrameHelpTopic = 0;
  bool IsPublic = false;  // from a plain file, where everybody can read the default values
  TPropertyDefs Properties;
  TPropertyPageDefs OptionPages;

  void NewOptionGUID();
  void Validate(TStringList& messages);
};

}  // namespace Tarvo
