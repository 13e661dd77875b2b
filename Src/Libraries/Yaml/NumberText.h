// Numbers as texts: as documents hold them, and as both writers write them.
#pragma once

#include <QString>

namespace Tarvo::Yaml {

// A sum of money: exact, with four decimal places.
struct TCurrency {
  qint64 TenThousandths = 0;
  auto operator<=>(const TCurrency&) const = default;
};

// Decimal, or behind "0x", "0o" or "0b". A number from 2^63 up to 2^64 gives its bits, as a negative number.
// Raises EConvertError.
qint64 ReadInteger(const QString& text);
double ReadFloat(const QString& text);  // also ".nan" and ".inf"
TCurrency ReadCurrency(const QString& text);
// An integer or floating-point number of any form, for comparisons; exact for integers up to 2^64.
long double ReadNumber(const QString& text);

QString FloatToText(double value);
QString CurrencyToText(TCurrency value);

// The number with all its digits, as every reader of YAML and JSON takes it for an integer ("31") or a
// floating-point number ("5.0", "1.0E+20", ".inf", ".nan"). Empty when the text is no number.
QString PortableInteger(QStringView text);
QString PortableFloat(const QString& text);

}  // namespace Tarvo::Yaml
