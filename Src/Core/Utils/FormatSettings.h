// How dates and numbers are shown to people. One object for the whole process, which tests can replace.
#pragma once

#include <QString>

namespace Tarvo {

// Patterns are those of FormatDateTime.
struct TFormatSettings {
  QChar DecimalSeparator = u'.';
  QString ShortDateFormat = QStringLiteral("yyyy-mm-dd");
  QString ShortTimeFormat = QStringLiteral("hh:nn");
  QString LongTimeFormat = QStringLiteral("hh:nn:ss");
  QChar ThousandSeparator = u',';
};

const TFormatSettings& FormatSettings();

// Only while no other thread uses the engine.
void SetFormatSettings(const TFormatSettings& settings);

}  // namespace Tarvo
