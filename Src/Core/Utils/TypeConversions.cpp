/*
 * Converts booleans, single characters and floating-point numbers to and from their spelling in
 * text, without any shared state. Input that fits no spelling is either answered with false,
 * leaving the output untouched, or raised as an exception.
 */
#include "Utils/TypeConversions.h"

#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo {

QString BooleanToString(bool value) { return value ? u"True"_s : u"False"_s; }
bool StringToBoolean(QStringView text) { return SameAscii(text, u"TRUE"); }
QString BooleanToPlusMinus(int value) { return value != 0 ? u"+"_s : u"-"_s; }

bool TryTextToBoolean(QStringView text, bool& value) {
  double number = 0;
  if (SameAscii(text, u"True"))
    value = true;
  else if (SameAscii(text, u"False"))
    value = false;
  else if (TryTextToNumber(text, number))
    value = number != 0;
  else
    return false;
  return true;
}

QString CharToHex(QChar character) {
  // U+000A becomes "0A". Above U+00FF there are three or four digits, which HexToChar does not
  // take.
  return UpperAscii(QString::number(character.unicode(), 16)).rightJustified(2, u'0');
}

QChar HexToChar(const QString& text) {
  // The length is checked first, so "041" raises EException, while "4G" gets as far as the
  // conversion and raises EConvertError.
  if (text.size() != 2) throw EException(u"Bad format of HexStr : "_s + text);
  bool valid = false;
  const ushort code = text.toUShort(&valid, 16);
  if (!valid) throw EConvertError(Format(u"'%s' is not a valid integer value", text));
  return QChar(code);
}

double FileTextToNumber(QStringView text) {
  if (SameAscii(text, u"NAN") || SameAscii(text, u"INF") || SameAscii(text, u"-INF")) return 0;
  return TextToNumber(text);
}

}  // namespace Tarvo
