#include "Utils/Text.h"

#include <cmath>

#include <QLocale>
#include <QVarLengthArray>

#include "Utils/Exceptions.h"
#include "Utils/FormatSettings.h"

namespace Tarvo {

namespace {

char16_t LowerAsciiUnit(char16_t c) { return c >= u'A' && c <= u'Z' ? c + 32 : c; }
char16_t UpperAsciiUnit(char16_t c) { return c >= u'a' && c <= u'z' ? c - 32 : c; }

template <class F>
QString MapUnits(QStringView text, F map) {
  QString result(text.size(), Qt::Uninitialized);
  std::transform(text.utf16(), text.utf16() + text.size(), reinterpret_cast<char16_t*>(result.data()), map);
  return result;
}

// Maps code point by code point. A letter whose partner is of another length in UTF-16 stays as it is, so
// positions in the result are positions in the text.
template <class F>
QString MapLetters(QStringView text, F map) {
  QString result(text.size(), Qt::Uninitialized);
  QChar* to = result.data();
  for (qsizetype i = 0; i < text.size(); ++i) {
    const QChar c = text[i];
    if (c.isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate()) {
      const char32_t letter = QChar::surrogateToUcs4(c, text[i + 1]);
      char32_t mapped = map(letter);
      if (!QChar::requiresSurrogates(mapped)) mapped = letter;
      *to++ = QChar(QChar::highSurrogate(mapped));
      *to++ = QChar(QChar::lowSurrogate(mapped));
      ++i;
    } else {
      const char32_t mapped = map(c.unicode());
      *to++ = mapped > 0xFFFF ? c : QChar(char16_t(mapped));
    }
  }
  return result;
}

char32_t LowerLetter(char32_t letter) { return QChar::toLower(letter); }
char32_t UpperLetter(char32_t letter) { return QChar::toUpper(letter); }

}  // namespace

QString LowerAscii(QStringView text) { return MapUnits(text, LowerAsciiUnit); }
QString UpperAscii(QStringView text) { return MapUnits(text, UpperAsciiUnit); }

bool SameAscii(QStringView left, QStringView right) {
  return left.size() == right.size() &&
         std::equal(left.utf16(), left.utf16() + left.size(), right.utf16(),
                    [](char16_t a, char16_t b) { return LowerAsciiUnit(a) == LowerAsciiUnit(b); });
}

int CompareAscii(QStringView left, QStringView right) {
  const qsizetype shared = std::min(left.size(), right.size());
  for (qsizetype i = 0; i < shared; ++i) {
    const int difference = UpperAsciiUnit(left[i].unicode()) - UpperAsciiUnit(right[i].unicode());
    if (difference != 0) return difference;
  }
  return left.size() == right.size() ? 0 : left.size() < right.size() ? -1 : 1;
}

QString LowerLetters(QStringView text) { return MapLetters(text, LowerLetter); }
QString UpperLetters(QStringView text) { return MapLetters(text, UpperLetter); }

bool SameLetters(QStringView left, QStringView right) {
  return left.size() == right.size() && CompareLetters(left, right) == 0;
}

int CompareLetters(QStringView left, QStringView right) {
  const qsizetype shared = std::min(left.size(), right.size());
  for (qsizetype i = 0; i < shared; ++i) {
    const char16_t a = left[i].unicode(), b = right[i].unicode();
    if (a == b) continue;
    if (QChar::isSurrogate(a) || QChar::isSurrogate(b)) {
      const qsizetype begin = i > 0 && left[i - 1].isHighSurrogate() ? i - 1 : i;  // a letter of two units
      return LowerLetters(left.mid(begin)).compare(LowerLetters(right.mid(begin)));
    }
    const char32_t x = LowerLetter(a), y = LowerLetter(b);
    if (x != y) return x < y ? -1 : 1;
  }
  return left.size() == right.size() ? 0 : left.size() < right.size() ? -1 : 1;
}

QString LowerLocale(const QString& text) { return QLocale().toLower(text); }
QString UpperLocale(const QString& text) { return QLocale().toUpper(text); }
bool SameLocale(const QString& left, const QString& right) { return LowerLocale(left) == LowerLocale(right); }

QStringView TrimLeft(QStringView text) {
  while (!text.isEmpty() && text.front() <= u' ') text = text.sliced(1);
  return text;
}

QStringView TrimRight(QStringView text) {
  while (!text.isEmpty() && text.back() <= u' ') text.chop(1);
  return text;
}

QStringView Trim(QStringView text) { return TrimLeft(TrimRight(text)); }

QString NumberToText(double value) {
  if (std::isnan(value)) return u"NAN"_s;
  if (std::isinf(value)) return value < 0 ? u"-INF"_s : u"INF"_s;
  QString text = QString::number(value, 'g', 15);
  const qsizetype exponent = text.indexOf(u'e');
  if (exponent < 0) return text;
  // 1e+20 and 1e-05 are written 1E20 and 1E-5.
  return text.left(exponent) + u'E' + QString::number(text.mid(exponent + 1).toInt());
}

bool TryTextToNumber(QStringView text, double& value) {
  bool valid = false;
  const double number = text.trimmed().toDouble(&valid);  // always in the C locale
  if (valid) value = number;
  return valid;
}

double TextToNumber(QStringView text) {
  double value = 0;
  if (!TryTextToNumber(text, value))
    throw EConvertError(Format(u"'%s' is not a valid floating point value", text));
  return value;
}

bool TryTextToInteger(QStringView text, qint64& value) {
  text = text.trimmed();
  int base = 10;
  if (text.startsWith(u'$')) {
    text = text.mid(1);
    base = 16;
  } else if (text.startsWith(u"0x") || text.startsWith(u"0X")) {
    text = text.mid(2);
    base = 16;
  }
  bool valid = false;
  const qint64 number = text.toLongLong(&valid, base);
  if (valid) value = number;
  return valid;
}

QString NumberToLocaleText(double value) {
  return NumberToText(value).replace(u'.', FormatSettings().DecimalSeparator);
}

bool TryLocaleTextToNumber(QStringView text, double& value) {
  const QChar separator = FormatSettings().DecimalSeparator;
  if (separator == u'.') return TryTextToNumber(text, value);
  return !text.contains(u'.') && TryTextToNumber(text.toString().replace(separator, u'.'), value);
}

double LocaleTextToNumber(QStringView text) {
  double value = 0;
  if (!TryLocaleTextToNumber(text, value))
    throw EConvertError(Format(u"'%s' is not a valid floating point value", text));
  return value;
}

// Messages are made all the time, so each is written in one go.
QString Format(QStringView pattern, std::initializer_list<TFormatValue> values) {
  constexpr qsizetype widest = 16;
  qsizetype longest = pattern.size();
  for (const TFormatValue& value : values) longest += std::max(value.GetText().size(), widest);
  QVarLengthArray<char16_t, 256> buffer(longest);
  char16_t* to = buffer.data();

  const TFormatValue* next = values.begin();
  for (qsizetype i = 0; i < pattern.size(); ++i) {
    if (pattern[i] != u'%') {
      *to++ = pattern[i].unicode();
      continue;
    }
    qsizetype width = 0;
    if (++i < pattern.size() && pattern[i] == u'.')
      while (++i < pattern.size() && pattern[i].isDigit()) width = width * 10 + pattern[i].digitValue();
    Assert(i < pattern.size(), "A format ends inside a placeholder");
    if (pattern[i] == u'%') {
      *to++ = u'%';
      continue;
    }
    Assert((pattern[i] == u's' || pattern[i] == u'd') && width <= widest, "Unknown placeholder in a format");
    Assert(next != values.end(), "A format has more placeholders than values");
    const QStringView text = next++->GetText();
    to = std::fill_n(to, std::max<qsizetype>(width - text.size(), 0), u'0');
    to = std::copy_n(text.utf16(), text.size(), to);
  }
  return QStringView(buffer.constData(), to).toString();
}

}  // namespace Tarvo
