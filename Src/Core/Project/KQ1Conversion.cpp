// Projects of the first generation, which had two lists of actions and no collections.
#include <QBuffer>
#include <QRegularExpression>

#include "Project/ApplicationInstance.h"
#include "Utils/Host.h"
#include "Utils/Strings.h"
#include "Utils/TypeConversions.h"

namespace Tarvo {

namespace {

constexpr int FailureListID = 999996, FirstVariableID = 999994;

// In this order. Some pass through a name such as TKQXX, which keeps a class from being renamed for the name
// of another one in its own.
constexpr QStringView Replacements[][2] = {
    {u"<?xml version=\"1.0\"?>", u"<?xml version=\"1.0\" encoding=\"ISO-8859-1\" ?>"},
    {u"\"TExportFormat\">XML<", u"\"TExportFormat\">efXML<"},
    {u"\"TExportFormat\">HTML<", u"\"TExportFormat\">efHTML<"},
    {u"\"TExportFormat\">Text<", u"\"TExportFormat\">efText<"},
    {u"tarvo:PropertyType", u"type"},
    {u"tarvo:PropertyName", u"name"},
    {u"tarvo:", u""},
    {u"TTRDotNetBuildAction", u"TKQXX"},
    {u"TBuildAction", u"TKQAction"},
    {u"TKQXX", u"TTRDotNetBuildAction"},
    {u"ExpandExpression", u"Action.ExpandExpression"},
    {u"SetLogTitle", u"Action.SetLogTitle"},
    {u"SetRunTitle", u"Action.SetLogTitle"},
    {u"ExportLogFile", u"'- ExportLogFile not available in KQ2"},
    {u"ExportLogRunFile", u"'- ExportLogRunFile not available in KQ2"}};

QString ToCurrentNames(QString text) {
  static const QRegularExpression declaration(u"\\sxmlns:tarvo=(\"[^\"]*\"|'[^']*')"_s,
                                              QRegularExpression::CaseInsensitiveOption);
  if (!text.contains(declaration)) throw EException(u"Not a kelquin 1 project file"_s);
  text.remove(declaration);
  for (const auto& [old, current] : Replacements)
    text =
        SuperFastStringReplace(text, old, current, {TReplaceFlag::rfReplaceAll, TReplaceFlag::rfIgnoreCase});
  return text;
}

TXMLNode AddObject(TXMLNode parent, QStringView className, const QString& id = NewGUIDString()) {
  TXMLNode object = parent.AddElement(u"Object");
  object.SetAttribute(u"Class", className);
  object.SetAttribute(u"XMLID", id);
  return object;
}

void AddProperty(TXMLNode object, QStringView name, QStringView type, const QString& value) {
  TXMLNode property = object.AddElement(u"Property");
  if (type != u"Boolean") property.SetAttribute(u"MultiValue", u"0");
  property.SetAttribute(u"name", name);
  property.SetAttribute(u"type", type);
  property.SetText(value);
}

void AddActionList(TXMLNode lists, const QString& id, bool isFailure, const TXMLNode& actions) {
  TXMLNode list = AddObject(lists, u"TTarget", id);
  AddProperty(list, u"IsFailure", u"Boolean", BooleanToString(isFailure));
  AddProperty(list, u"IsMain", u"Boolean", BooleanToString(!isFailure));
  AddProperty(list, u"ListID", u"String", NewGUIDString());
  AddProperty(list, u"Name", u"String", isFailure ? u"OnFailure"_s : u"Main"_s);
  list.AddCopy(actions);
}

void AddVariable(TXMLNode variables, int id, const TXMLNode& source) {
  const TXMLNode variable = AddObject(variables, u"TKQVariable", QString::number(id));
  AddProperty(variable, u"DefaultValue", u"String", source.GetAttribute(u"defaultvalue"));
  AddProperty(variable, u"IsMacro", u"Boolean", u"False"_s);
  AddProperty(variable, u"MakeEnv", u"Boolean", BooleanToString(source.GetAttribute(u"makeenv") != u"0"));
  AddProperty(variable, u"Name", u"String", source.GetAttribute(u"name"));
  AddProperty(variable, u"VariableType", u"TVariableScope", u"vtProject"_s);
}

// As the file is to hold it: characters that its encoding lacks are references.
QString GetFileText(const TXMLDocument& document) {
  QBuffer file;
  file.open(QIODevice::WriteOnly);
  document.SaveToStream(file);
  return QString::fromLatin1(file.data());
}

}  // namespace

QString TKQApplication::ConvertKQ1Project(const QString& source) {
  TXMLDocument old;
  if (!old.LoadFromText(ToCurrentNames(source))) return {};
  for (TXMLNode& object : old.SelectNodes(u"//Object"_s)) object.SetAttribute(u"XMLID", NewGUIDString());
  for (TXMLNode& property : old.SelectNodes(u"//Property[not(*)]"_s))
    property.SetText(property.GetText());  // a CDATA section could have no references
  const std::vector<TXMLNode> actions = old.SelectNodes(u"//TRXML/Object[@Class=\"TKQAction\"]"_s);
  if (actions.empty()) return {};

  TXMLDocument document(u"ISO-8859-1"_s);
  const TXMLNode project = AddObject(document.AddElement(u"TRXML"), u"TKQProject");
  AddProperty(project, u"Name", u"String", u"Imported KQ1 Project"_s);
  AddProperty(project, u"ProjectID", u"String", {});
  const TXMLNode lists = AddObject(project, u"TTargetCollection");
  AddActionList(lists, NewGUIDString(), false, actions[0]);
  if (actions.size() > 1) AddActionList(lists, QString::number(FailureListID), true, actions[1]);
  const TXMLNode variables = AddObject(project, u"TKQVariablesCollection");
  int id = FirstVariableID;
  for (const TXMLNode& variable : old.SelectNodes(u"//TRXML/projectvariable"_s))
    AddVariable(variables, id--, variable);
  return GetFileText(document);
}

}  // namespace Tarvo
