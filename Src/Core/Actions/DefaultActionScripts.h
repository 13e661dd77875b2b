#pragma once

#include <QString>

namespace Tarvo {

// The texts with which the events of a new user-defined action begin: those that the file
// DefaultActionScripts.xml in the program's folder has for a language, a base type and an event. It raises
// when the file cannot be read.
//
//   <defaultscripts>
//     <scripts language="JavaScript">
//       <action type="StandardAction">
//         <script name="OnValidate"><![CDATA[return true;]]></script>
QString GetDefaultActionScript(const QString& language, const QString& actionType, const QString& scriptName);

// How functions return a value where there is no such file; "%s" stands for the name of the event. Each
// language registers its texts with its engine.
struct TDefaultScriptTexts {
  QString True, EmptyText;
  QString IsSuccess;  // whether the parameter iRes is 0
  QString Failure;    // logs iRes and returns False
};
void RegisterDefaultScriptTexts(const QString& language, const TDefaultScriptTexts& texts);

}  // namespace Tarvo
