#include "Utils/ForHosts/StringTokeniser.h"

#include <algorithm>

#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo {

void TStringTokeniser::SetTheString(const QString& text) {
  FString = text;
  Reset();
}

QChar TStringTokeniser::NextToken() {
  if (!EOL()) ++FIndex;
  return Token();
}

void TStringTokeniser::CheckToken(QChar character) {
  const QChar found = NextToken();
  if (found != character) throw EException(u"Expected: "_s + character + u" but found : "_s + found);
}

QString TStringTokeniser::SkipToTokenEx(QChar character, bool preserveWhitespace) {
  if (Token() == character) return {};
  if (!preserveWhitespace) SkipBlanks();
  return TakeTo(FString.indexOf(character, FIndex));
}

QString TStringTokeniser::SkipToTokenEx(QStringView characters, bool preserveWhitespace) {
  if (characters.contains(Token())) return {};
  if (!preserveWhitespace) SkipBlanks();
  // The first character belongs to the piece in any case, also one of the given ones behind blanks.
  const auto end = std::find_first_of(FString.cbegin() + std::min(FIndex + 1, FString.size()), FString.cend(),
                                      characters.begin(), characters.end());
  return TakeTo(end - FString.cbegin());
}

QString TStringTokeniser::SkipToString(QStringView text, bool includeText) {
  const qsizetype found = text.isEmpty() ? -1 : FString.indexOf(text, FIndex);
  if (found < 0) {
    FIndex = FString.size();
    return {};
  }
  QString piece = TakeTo(found);
  FIndex += text.size();
  if (includeText) piece += text;
  return piece;
}

QString TStringTokeniser::SkipToEOL() {
  SkipBlanks();
  return TakeTo(-1);
}

void TStringTokeniser::SkipBlanks() {
  while (Token() == u' ') ++FIndex;
}

// The text from the cursor to the index, or to the end when it is negative. The cursor moves there.
QString TStringTokeniser::TakeTo(qsizetype index) {
  if (index < 0) index = FString.size();
  const qsizetype begin = std::exchange(FIndex, index);
  return FString.sliced(begin, index - begin);
}

}  // namespace Tarvo
