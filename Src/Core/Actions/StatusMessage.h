#pragma once

#include "Actions/Types.h"
#include "Utils/Objects/Object.h"
#include "Utils/StringList.h"

namespace Tarvo {

// A message of an action on its way to the log, as the script OnStatusMessage sees and changes it.
class TActionStatusMessageScriptImpl : public TObject {
 public:
  static void Describe(TClass<TActionStatusMessageScriptImpl, TObject>& c);
  TActionStatusMessageScriptImpl(const QString& text, TStatusTag tag) : FStatusTag(tag) {
    SetMessageText(text);
  }

  QString GetMessageText() const { return FLines.Join(u"\r\n"); }
  void SetMessageText(const QString& text) { FLines = TStringList::FromText(text); }
  TStatusTag GetStatusTag() const { return FStatusTag; }

 private:
  TStringList FLines;
  QString FMessageTitle;
  TStatusTag FStatusTag;
};

}  // namespace Tarvo
