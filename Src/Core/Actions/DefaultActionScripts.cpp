#include "Actions/DefaultActionScripts.h"

#include <QFileInfo>

#include "Utils/Exceptions.h"
#include "Utils/Guarded.h"
#include "Utils/NameMap.h"
#include "Utils/Path.h"
#include "Utils/XML/XML.h"

namespace Tarvo {

namespace {

TGuarded<TNameMap<TDefaultScriptTexts>>& Texts() {
  static TGuarded<TNameMap<TDefaultScriptTexts>> texts;
  return texts;
}

// Procedures, and functions that are the type's own job, begin blank.
QString GetBuiltInScript(const QString& language, const QString& scriptName) {
  static const TNameMap<QString TDefaultScriptTexts::*> functions = {
      {u"OnValidate"_s, &TDefaultScriptTexts::True},
      {u"GetStartDir"_s, &TDefaultScriptTexts::EmptyText},
      {u"GetEnvironmentBlock"_s, &TDefaultScriptTexts::True},
      {u"GetCommandLine"_s, &TDefaultScriptTexts::True},
      {u"BeforeExecute"_s, &TDefaultScriptTexts::True},
      {u"OnInterpretResult"_s, &TDefaultScriptTexts::IsSuccess},
      {u"OnSuccess"_s, &TDefaultScriptTexts::True},
      {u"OnFailure"_s, &TDefaultScriptTexts::Failure},
      {u"IsVariableCompulsory"_s, &TDefaultScriptTexts::True}};
  const auto* const function = FindName(functions, scriptName);
  const auto texts = Texts().Lock();
  const TDefaultScriptTexts* const found = FindName(*texts, language);
  return function && found ? Format(found->**function, scriptName) : QString();
}

}  // namespace

void RegisterDefaultScriptTexts(const QString& language, const TDefaultScriptTexts& texts) {
  Texts().Lock()->insert_or_assign(language, texts);
}

QString GetDefaultActionScript(const QString& language, const QString& actionType,
                               const QString& scriptName) {
  const QString fileName = TPathUtils::GetAppPath() + u"DefaultActionScripts.xml"_s;
  if (!QFileInfo::exists(fileName)) return GetBuiltInScript(language, scriptName);

  TXMLDocument document;
  if (!document.LoadFromFile(fileName))
    throw EException(u"Error loading DefaultActionScripts.xml : "_s + document.GetParseError().Reason);
  TXMLNode node = document.SelectNode(u"/defaultscripts/scripts[@language="_s + QuoteForXPath(language) +
                                      u"]/action[@type="_s + QuoteForXPath(actionType) +
                                      u"]/script[@name="_s + QuoteForXPath(scriptName) + u"]"_s);
  for (node = node.GetFirstChild(); node; node = node.GetNextSibling())
    if (node.GetKind() == TXMLNodeKind::CData) return node.GetText();
  return {};
}

}  // namespace Tarvo
