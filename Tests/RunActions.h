// Runs actions in the real engine, as a host does. Most tests of actions need no more:
//
//   const QString loop = ActionText(u"action.forloop"_s, {u"kqvariable = I"_s, u"tovalue = 3"_s});
//   EXPECT_THAT(RunActions({{.Name = u"I"_s}}, loop), Contains(u"  Success: Looping with I set to 3"_s));
#pragma once

#include <vector>

#include <QStringList>

#include "Variables/Namespace.h"

namespace Tarvo {

// The actions stand in the list "Default" of a new project. What comes back are the lines that the example
// host prints: the title of each action, below it what it says and its metrics, and at last how the run has
// ended.
std::vector<QString> RunActions(const std::vector<TVariableDefinition>& variables, const QString& actions);

// One action as project files have it. The properties are lines; the children are texts of actions or
// scripts.
QString ActionText(const QString& name, const QStringList& properties = {}, const QString& children = {});

// The same as RunActions for the text of a whole project, in a file with that extension. One of the
// oldest kind (.orp) is in ISO-8859-1.
std::vector<QString> RunProject(const std::vector<TVariableDefinition>& variables, const QString& project,
                                const QString& extension = u".orp5"_s);

}  // namespace Tarvo
