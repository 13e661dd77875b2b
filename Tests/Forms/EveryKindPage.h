// An action with properties of all kinds, and a page with all kinds of controls.
#pragma once

#include "Actions/Base.h"
#include "Pages/PropertyPage.h"

namespace Tarvo {

enum class TSampleMode { Names, Numbers, Unicode };
enum class TSamplePart { Types, Methods, Fields };

class TSampleAction : public TKQAction {
 public:
  static void Describe(TClass<TSampleAction, TKQAction>& c);

  QString File, Folder, Passphrase, Notes, FileSet, Variable, Target, Culture;
  TStringList Files, Rules, Properties;
  int Size = 640, Offset = -1;
  TDateTime Since{45000.5};
  bool Fails = false, LimitsSize = true, IsQuiet = false;
  TSampleMode Mode = TSampleMode::Numbers, Level = TSampleMode::Names;
  TSet<TSamplePart> Parts{TSamplePart::Methods};

 protected:
  bool Execute() override { return true; }
};

class TEveryKindPage : public TPropertyPage {
 public:
  TEveryKindPage();
};

}  // namespace Tarvo
