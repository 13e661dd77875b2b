#pragma once

#include "Packages/EventDef.h"
#include "Packages/PropertyPageDef.h"
#include "ProjectObjects/PropertyStore.h"

namespace Tarvo {

class TKQUserActionPackageDef;

// By what an action type is implemented.
enum class TKQUserActionImplType { atScript, atComObject, atDotNet, atRuntimeScript };

// What its actions behave like.
enum class TKQUserActionBaseType { StandardAction, ExecuteProgramAction, IteratorAction, DecisionAction };

// A type of action that a package defines.
class TKQUserActionDef {
 public:
  explicit TKQUserActionDef(const QString& fileName = {});

  QString Name;         // as people call it
  QString ActionID;     // a GUID, by which projects know the type
  QString SerializeAs;  // the name of its actions in project files
  QString Category, Description, SearchKeyWords;
  QString IconString;  // a bitmap as text
  QString Author, Copyright;
  qint32 ActionVersion = 0;
  bool AutoIncVer = false;  // saving the package raises the version
  bool Enabled = true;      // else the type exists only for editors
  QString FileName;         // of the package

  // Both are changed by their functions, which keep the scripts in step.
  TKQUserActionImplType ActionImplType = TKQUserActionImplType::atDotNet;
  TKQUserActionBaseType BaseType = TKQUserActionBaseType::StandardAction;
  void SetActionImplType(TKQUserActionImplType type);
  void SetBaseType(TKQUserActionBaseType type);

  QString ProgID;    // of a native class
  QString Assembly;  // of a .NET class
  quint32 CodePage = 1;

  TPropertyDefs Properties;
  TDefinitionList<TKQUserActionEventDef> Events;

  // Those that the implementation consists of: one for each event of the base type, and standalone ones,
  // which these can use.
  TDefinitionList<TKQUserScriptDef> Scripts;
  QString ScriptLanguage = QStringLiteral("JavaScript");
  void ResetScripts() { MergeScripts({}); }  // to those that a new type has
  // The same with stored scripts: they take the place of those of their name, and others follow behind.
  void MergeScripts(std::vector<TKQUserScriptDef> stored);
  TStringList Losses;  // what of the stored scripts never runs, for people
  QString GetStandaloneScriptText() const;

  TPropertyPageDefs PropertyPages;
  QString PropertyPageFactory;  // a .NET class that makes pages
  QString UIScriptLanguage;     // of the pages, where they need not have that of the scripts
  QString GetUIScriptLanguage() const;
  void SetUIScriptLanguage(const QString& language);
  void ResolveSharedPageProxies(const TKQUserActionPackageDef& package);  // puts the pages in their place

  QString QuickHelpFilename;
  qint32 HelpTopicID = 0;

  // What an action says of itself, with names of properties in braces.
  QString DescriptionFormat = QStringLiteral("{Action Name}");
  QString GetFormattedDescription() const;  // that of a new action

  void NewActionID();
  void Validate(TStringList& messages);

 private:
  void ValidateDescriptionFormat(TStringList& messages) const;
};

}  // namespace Tarvo
