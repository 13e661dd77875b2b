// Moments in the text form of ISO 8601.
#pragma once

#include "Utils/DateTime.h"

namespace Tarvo::Yaml {

class TYAMLDateUtils {
 public:
  // "2001-12-14T21:59:43.100Z"; with the local zone's offset in place of "Z" unless it is 0. The moment 0
  // gives an empty text.
  static QString UTCDateToISO8601Str(TDateTime value);
  static QString LocalDateToISO8601Str(TDateTime value);

  // A text without a zone is local time. A time may be missing, a blank stand for the "T". Raises
  // EConvertError.
  static TDateTime ISO8601StrToUTCDateTime(const QString& value);
  static TDateTime ISO8601StrToLocalDateTime(const QString& value);
};

}  // namespace Tarvo::Yaml
