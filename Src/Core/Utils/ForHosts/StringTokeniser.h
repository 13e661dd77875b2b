// Cuts a text into pieces.
#pragma once

#include <QString>

namespace Tarvo {

// A cursor that walks over a text. Positions count from 1; at the end, the current character is U+0000.
//
//   TStringTokeniser pairs(u"quote=double:sep=comma"_s);
//   while (!pairs.EOL()) {
//     const QString pair = pairs.SkipToToken(u':');  // the cursor stands on the colon
//     pairs.NextToken();
//   }
class TStringTokeniser {
 public:
  explicit TStringTokeniser(const QString& text = {}) : FString(text) {}

  const QString& GetTheString() const { return FString; }
  void SetTheString(const QString& text);  // begins anew
  void Reset() { FIndex = 0; }

  bool EOL() const { return FIndex >= FString.size(); }
  qsizetype GetPosition() const { return FIndex + 1; }
  QString RemainingString() const { return FString.mid(FIndex); }

  QChar Token() const { return CharacterAt(FIndex); }
  QChar PeekNextToken() const { return CharacterAt(FIndex + 1); }
  QChar NextToken();                 // steps on
  void CheckToken(QChar character);  // steps on and raises when another character stands there

  // What stands before the character (or, of several, the first that comes), or else the whole rest. Blanks
  // before it are skipped. Nothing when the cursor stands on the character already.
  QString SkipToToken(QChar character) { return SkipToTokenEx(character, false); }
  QString SkipToToken(QStringView characters) { return SkipToTokenEx(characters, false); }
  QString SkipToTokenEx(QChar character, bool preserveWhitespace);
  QString SkipToTokenEx(QStringView characters, bool preserveWhitespace);

  // What stands before the text, which is stepped over. Without it in the rest: nothing, and the end.
  QString SkipToString(QStringView text, bool includeText);
  QString SkipToEOL();  // the rest behind blanks
  void SkipBlanks();

 private:
  QChar CharacterAt(qsizetype index) const { return index < FString.size() ? FString[index] : QChar(); }
  QString TakeTo(qsizetype index);

  QString FString;
  qsizetype FIndex = 0;
};

}  // namespace Tarvo
