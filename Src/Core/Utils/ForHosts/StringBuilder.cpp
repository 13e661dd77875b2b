#include "Utils/ForHosts/StringBuilder.h"

#include <algorithm>

#include "Utils/ReplaceFile.h"
#include "Utils/Strings.h"

namespace Tarvo {

TKQStringBuilder& TKQStringBuilder::AddString(const TTextPiece& piece, qsizetype count) {
  while (count-- > 0) FString += piece.GetText();
  return *this;
}

TKQStringBuilder& TKQStringBuilder::AddLine(const TTextPiece& piece) {
  return AddString(piece).AddString(u"\r\n");
}

TKQStringBuilder& TKQStringBuilder::Insert(qsizetype index, const TTextPiece& piece, qsizetype count) {
  FString.insert(std::clamp<qsizetype>(index, 0, FString.size()), piece.GetText().repeated(count));
  return *this;
}

TKQStringBuilder& TKQStringBuilder::Remove(qsizetype startIndex, qsizetype length) {
  if (startIndex >= 0) FString.remove(startIndex, length);
  return *this;
}

TKQStringBuilder& TKQStringBuilder::Reset(const QString& text) {
  FString = text;
  return *this;
}

TKQStringBuilder& TKQStringBuilder::Replace(QStringView oldValue, QStringView newValue) {
  return Replace(oldValue, newValue, 0, FString.size());
}

TKQStringBuilder& TKQStringBuilder::Replace(QStringView oldValue, QStringView newValue, qsizetype startIndex,
                                            qsizetype count) {
  return ReplaceIn(startIndex, count, oldValue, newValue, true);
}

TKQStringBuilder& TKQStringBuilder::ReplaceNoCase(QStringView oldValue, QStringView newValue) {
  return ReplaceNoCase(oldValue, newValue, 0, FString.size());
}

TKQStringBuilder& TKQStringBuilder::ReplaceNoCase(QStringView oldValue, QStringView newValue,
                                                  qsizetype startIndex, qsizetype count) {
  return ReplaceIn(startIndex, count, oldValue, newValue, false);
}

TKQStringBuilder& TKQStringBuilder::Reverse() {
  std::u32string letters = FString.toStdU32String();
  std::ranges::reverse(letters);
  return Reset(QString::fromStdU32String(letters));
}

TKQStringBuilder& TKQStringBuilder::LowerCase() { return Reset(LowerLocale(FString)); }
TKQStringBuilder& TKQStringBuilder::UpperCase() { return Reset(UpperLocale(FString)); }

void TKQStringBuilder::SaveToFile(const QString& path, TTextEncoding encoding, bool writeBOM) const {
  ReplaceFile(path, EncodeText(FString, encoding, writeBOM));
}

TKQStringBuilder& TKQStringBuilder::ReplaceIn(qsizetype startIndex, qsizetype count, QStringView oldValue,
                                              QStringView newValue, bool caseSensitive) {
  if (startIndex < 0 || count < 0 || startIndex > FString.size() - count) throw ArgumentOutOfRangeException();
  const QString part = FString.mid(startIndex, count);
  FString.replace(startIndex, count, FastReplace(part, oldValue, newValue, caseSensitive));
  return *this;
}

}  // namespace Tarvo
