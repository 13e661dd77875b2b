#pragma once

#include <list>

#include <QString>
#include <jsapi.h>

namespace Tarvo {

// The long texts that the engine and a script have in common, in both their forms. Each crosses only once:
// otherwise a loop that reads each letter of a variable, or adds to it, would take time with the square of
// its length.
class TLongTexts {
 public:
  static constexpr qsizetype ShortestLength = 1000;  // shorter ones can well cross each time

  explicit TLongTexts(JSContext* js) : FJs(js) {}

  JSString* ToScript(const QString& text);
  QString FromScript(JS::HandleString string);

 private:
  struct TLongText {
    JS::PersistentRootedString String;
    QString Text;        // the same
    QString TextBefore;  // the shorter one that the script has made Text from
  };

  TLongText& Add(JS::HandleString string, const QString& text);
  void Extend(TLongText& known, JS::HandleString string);

  JSContext* const FJs;
  std::list<TLongText> FTexts;  // the newest first
};

}  // namespace Tarvo
