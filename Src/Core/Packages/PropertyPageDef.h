#pragma once

#include "Packages/ScriptDef.h"
#include "ProjectObjects/DefinitionList.h"

namespace Tarvo {

// The script for one event of one control. Parameters are names.
struct TKQUserActionControlEventDef {
  QString Name, ControlName;
  TStringList Parameters;
  QString Script;

  QString GetScriptHeader(const QString& language, const QString& methodPrefix) const;
  QString GetScriptFooter(const QString& language) const;
  void Validate(TStringList& messages, const QString& language);

 private:
  std::optional<QString> FValidScript;
};

// Where a page belongs to, which decides about its language and about the parameters of its scripts.
enum class TPageOwner {
  Action,     // its scripts have the language of the action type
  Options,    // of the package
  Package,    // any action type of the package can share it
  SharedPage  // it only stands for the shared page of that name
};

// A page on which people edit an action or options. Its controls are XML, which the host's dialog
// understands. Three scripts fill them, store what they hold, and check it.
struct TKQUserActionPropertyPageDef {
  explicit TKQUserActionPropertyPageDef(TPageOwner owner = TPageOwner::Action);

  QString Name;
  TPageOwner Owner;
  QString ScriptLanguage = QStringLiteral("JavaScript");  // of a page that has one of its own
  QString ControlsXMLSource = QStringLiteral("<controls/>");
  std::vector<TKQUserActionControlEventDef> ControlEvents;
  TKQUserScriptDef ReadDataScript, WriteDataScript, ValidateScript;

  bool HasLanguage() const { return Owner == TPageOwner::Options || Owner == TPageOwner::Package; }
  bool IsSharedPageProxy() const { return Owner == TPageOwner::SharedPage; }
  // The names of the parameters are comma text.
  TKQUserActionControlEventDef& AddControlEvent(const QString& controlName, const QString& eventName,
                                                const QString& parameters);
  TKQUserActionControlEventDef* FindControlEvent(QStringView eventName);

  void RenameControls(const TStringList& names);  // lines old=new
  void Validate(TStringList& messages, const QString& actionLanguage = {});
};

using TPropertyPageDefs = TDefinitionList<TKQUserActionPropertyPageDef>;

}  // namespace Tarvo
