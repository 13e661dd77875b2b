#include "Variables/Utils.h"

#include <cmath>
#include <limits>

#include <QLocale>

#include "Utils/FormatSettings.h"
#include "Utils/Objects/Variants.h"
#include "Utils/Text.h"
#include "Variables/Exceptions.h"

namespace Tarvo {

namespace {

// The one placeholder of a format, and what stands around it.
struct TPlaceholder {
  QString Before, After;
  bool AlignLeft = false;
  qsizetype Width = 0;
  int Precision = -1;
  QChar Type;
};

int ReadNumber(QStringView format, qsizetype& position) {
  int number = 0;
  while (position < format.size() && format[position] >= u'0' && format[position] <= u'9' && number < 1000)
    number = number * 10 + format[position++].digitValue();
  return number;
}

// False when there is no placeholder, or more than one.
bool ReadFormat(QStringView format, TPlaceholder& placeholder) {
  bool isFound = false;
  for (qsizetype i = 0; i < format.size();) {
    QString& text = isFound ? placeholder.After : placeholder.Before;
    if (format[i] != u'%') {
      text += format[i++];
      continue;
    }
    if (format.mid(i, 2) == u"%%") {
      text += u'%';
      i += 2;
      continue;
    }
    if (isFound) return false;
    isFound = true;
    if (format.mid(++i, 2) == u"0:") i += 2;  // the number of the value
    if (format.mid(i, 1) == u"-") {
      placeholder.AlignLeft = true;
      ++i;
    }
    placeholder.Width = ReadNumber(format, i);
    if (format.mid(i, 1) == u".") placeholder.Precision = ReadNumber(format, ++i);
    if (i == format.size()) return false;
    placeholder.Type = format[i++].toLower();
  }
  return isFound;
}

// By %e, %f, %g or %n, with the separators of the locale.
QString FormatNumber(double value, QChar type, int precision) {
  const int digits = precision < 0 ? 15 : precision;  // all of them for %e and %g, else those of the fraction
  QString number = type == u'g'   ? QString::number(value, 'G', digits)
                   : type == u'e' ? QString::number(value, 'E', std::max(digits - 1, 1))
                                  : QString::number(value, 'f', precision < 0 ? 2 : precision);
  const qsizetype point = number.indexOf(u'.');
  if (point >= 0) number[point] = FormatSettings().DecimalSeparator;
  if (type != u'n') return number;

  const qsizetype first = number.startsWith(u'-') ? 1 : 0;
  for (qsizetype i = (point < 0 ? number.size() : point) - 3; i > first; i -= 3)
    number.insert(i, QLocale().groupSeparator());
  return number;
}

QString FormatPlaceholder(const TPlaceholder& placeholder, const TVariant& value) {
  const int precision = placeholder.Precision;
  const bool isWhole =
      value.GetKind() == TVariant::TKind::Integer || value.GetKind() == TVariant::TKind::Int64;
  const auto digits = [&](QString number) {
    const bool isNegative = number.startsWith(u'-');
    number = number.mid(isNegative ? 1 : 0).rightJustified(precision, u'0');
    return isNegative ? u'-' + number : number;
  };

  switch (placeholder.Type.unicode()) {
    case u's':
      if (value.GetKind() == TVariant::TKind::Text) return value.ToText().left(precision);
      break;
    case u'd':
      if (isWhole) return digits(QString::number(value.ToInt64()));
      break;
    case u'u':
      if (isWhole) return digits(QString::number(quint64(value.ToInt64())));
      break;
    case u'x':
      if (isWhole) return digits(UpperAscii(QString::number(quint64(value.ToInt64()), 16)));
      break;
    case u'm':
      if (isWhole || value.GetKind() == TVariant::TKind::Double)
        return QLocale().toCurrencyString(value.ToDouble(), {}, precision);
      break;
    case u'e':
    case u'f':
    case u'g':
    case u'n':
      if (isWhole || value.GetKind() == TVariant::TKind::Double)
        return FormatNumber(value.ToDouble(), placeholder.Type, precision);
      break;
    default:
      break;
  }
  throw EVariableFormatException(u"The value has no form such as %"_s + placeholder.Type);
}

}  // namespace

TVariant CreateDefaultValue(const TVariant& value) {
  if (value.IsEmptyOrNull()) return QString();
  const QString text = LowerAscii(value.ToText());
  if (text.startsWith(u"0x") || text.startsWith(u'x') || text.startsWith(u'$')) return value;

  qint64 whole = 0;
  if (TryTextToInteger(text, whole) && std::in_range<qint32>(whole)) return qint32(whole);
  double number = 0;
  if (TryLocaleTextToNumber(text, number) && std::isfinite(number)) return number;  // "nan" is a text
  if (text == u"true" || text == u"false") return text == u"true";
  return value;
}

QString FormatValue(TVariableType type, const QString& format, const TVariant& value) {
  const bool hasFormat = TVariableTypes({TVariableType::btString, TVariableType::btInteger,
                                         TVariableType::btDouble, TVariableType::btDateTime})
                             .Contains(type);
  if (format.isEmpty() || !hasFormat)
    return value.IsEmptyOrNull() || !TVariantUtils::VarCanConvertToString(value) ? QString() : value.ToText();
  if (value.GetKind() == TVariant::TKind::DateTime) return FormatDateTime(format, value.ToDateTime());

  TPlaceholder placeholder;
  if (!ReadFormat(format, placeholder))
    throw EVariableFormatException(u"The format \""_s + format + u"\" has not exactly one placeholder"_s);
  const QString text = FormatPlaceholder(placeholder, value);
  return placeholder.Before +
         (placeholder.AlignLeft ? text.leftJustified(placeholder.Width)
                                : text.rightJustified(placeholder.Width)) +
         placeholder.After;
}

}  // namespace Tarvo
