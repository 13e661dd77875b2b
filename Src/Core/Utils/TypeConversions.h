// Booleans, characters and numbers as files hold them.
#pragma once

#include <QString>

namespace Tarvo {

QString BooleanToString(bool value);     // "True" or "False"
bool StringToBoolean(QStringView text);  // only "True", in any letter case, is true
QString BooleanToPlusMinus(int value);   // "+" unless it is 0

// "True" and "False" in any letter case, or a number; anything else sets nothing.
bool TryTextToBoolean(QStringView text, bool& value);

QString CharToHex(QChar character);    // at least two digits
QChar HexToChar(const QString& text);  // exactly two digits, else it raises

// A floating-point value as a file holds it; NAN and INF count as 0. Raises EConvertError.
double FileTextToNumber(QStringView text);

}  // namespace Tarvo
