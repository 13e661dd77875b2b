#include "Scripting/ScriptEngine.h"

#include "Actions/Base.h"
#include "Scripting/Automation/ScriptError.h"
#include "Utils/StringList.h"

namespace Tarvo {

namespace {

QString PlaceOf(const TScriptPosition& position) {
  if (position.Line == 0) return {};
  QString place = u"Line: "_s + QString::number(position.Line);
  if (!position.Text.isEmpty()) place = u"In "_s + position.Text + u", "_s + place;
  if (position.Column != 0) place += u"\r\nChar : "_s + QString::number(position.Column);
  return place;
}

}  // namespace

void TKQScriptEngine::SendLogMessage(const QString& text, TStatusTag tag) const {
  if (FAction) FAction->SendMessage(text, tag);
}

bool TKQScriptEngine::Attempt(const QString& scriptName, const std::function<void()>& work) const {
  TStringList messages = {u"Error Executing script : "_s + scriptName};
  try {
    work();
    return true;
  } catch (const EScriptError& error) {
    messages.push_back(DescribeError(error));
    if (const QString place = PlaceOf(error.GetPosition()); !place.isEmpty()) messages.push_back(place);
  } catch (...) {
    messages.push_back(CurrentExceptionMessage());
  }
  if (!FAction || !FAction->GetActionContext()) throw EException(messages.Join(u"\r\n"));
  for (const QString& message : messages) SendLogMessage(message, TStatusTag::Error);
  return false;
}

QString TKQScriptEngine::DescribeError(const EScriptError& error) {
  const QString& source = error.GetSource();
  return source.isEmpty() ? error.GetMessage() : source + u"\r\n"_s + error.GetMessage();
}

}  // namespace Tarvo
