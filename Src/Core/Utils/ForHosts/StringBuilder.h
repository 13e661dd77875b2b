// Builds a text piece by piece.
#pragma once

#include "Utils/Encodings.h"
#include "Utils/Exceptions.h"
#include "Utils/Text.h"
#include "Utils/TypeConversions.h"

namespace Tarvo {

// A part that a caller names does not lie within the text.
class ArgumentOutOfRangeException : public EException {
 public:
  ArgumentOutOfRangeException() : EException(u"Argument out of range"_s) {}
};

// What a builder takes: a text, a character, a Boolean ("True" or "False") or a number in its locale form.
class TTextPiece {
 public:
  TTextPiece(const QString& text) : FText(text) {}                     // NOLINT(runtime/explicit)
  TTextPiece(QStringView text) : FText(text.toString()) {}             // NOLINT(runtime/explicit)
  TTextPiece(const char16_t* text) : TTextPiece(QStringView(text)) {}  // NOLINT(runtime/explicit)
  TTextPiece(QChar character) : FText(character) {}                    // NOLINT(runtime/explicit)
  TTextPiece(char16_t character) : FText(QChar(character)) {}          // NOLINT(runtime/explicit)
  TTextPiece(double number) : FText(NumberToLocaleText(number)) {}     // NOLINT(runtime/explicit)
  template <std::integral T>
  TTextPiece(T value) {  // NOLINT(runtime/explicit)
    if constexpr (std::same_as<T, bool>)
      FText = BooleanToString(value);
    else
      FText = QString::number(value);
  }

  const QString& GetText() const { return FText; }

 private:
  QString FText;
};

// A text that grows piece by piece and can be changed anywhere. Indexes count from 0. What lies outside the
// text is left out, except by the functions that replace in a part of it: they raise
// ArgumentOutOfRangeException. No replacement is searched again.
class TKQStringBuilder {
 public:
  explicit TKQStringBuilder(const QString& text = {}) : FString(text) {}

  TKQStringBuilder& AddString(const TTextPiece& piece, qsizetype count = 1);
  TKQStringBuilder& AddLine(const TTextPiece& piece = u""_s);  // ended by CR LF
  TKQStringBuilder& Insert(qsizetype index, const TTextPiece& piece, qsizetype count = 1);
  TKQStringBuilder& Remove(qsizetype startIndex, qsizetype length);
  TKQStringBuilder& Reset(const QString& text = {});

  TKQStringBuilder& Replace(QStringView oldValue, QStringView newValue);
  TKQStringBuilder& Replace(QStringView oldValue, QStringView newValue, qsizetype startIndex,
                            qsizetype count);
  TKQStringBuilder& ReplaceNoCase(QStringView oldValue, QStringView newValue);
  TKQStringBuilder& ReplaceNoCase(QStringView oldValue, QStringView newValue, qsizetype startIndex,
                                  qsizetype count);

  TKQStringBuilder& Reverse();
  TKQStringBuilder& LowerCase();
  TKQStringBuilder& UpperCase();

  const QString& AsString() const { return FString; }
  qsizetype GetActualLength() const { return FString.size(); }
  bool IsEmptyString() const { return FString.isEmpty(); }
  bool operator==(const TKQStringBuilder&) const = default;

  void SaveToFile(const QString& path, TTextEncoding encoding = TTextEncoding::Utf16LE,
                  bool writeBOM = true) const;

 private:
  TKQStringBuilder& ReplaceIn(qsizetype startIndex, qsizetype count, QStringView oldValue,
                              QStringView newValue, bool caseSensitive);

  QString FString;
};

}  // namespace Tarvo
