// The types of values, and which of them a text without quotes has.
#pragma once

#include <QStringView>

namespace Tarvo::Yaml {

enum class TYAMLValueType {
  vtNull,
  vtBoolean,
  vtInteger,
  vtFloat,
  vtString,
  vtSequence,
  vtMapping,
  vtSet,
  vtTimestamp,
  vtAlias  // no document holds one: an alias stands for the very value that it names
};

// Blanks around the text do not count.
TYAMLValueType PlainTextType(QStringView text, bool jsonMode);

// vtInteger or vtFloat for a decimal number, else vtString. Between the digits of its whole part it may have
// underscores.
TYAMLValueType DecimalType(QStringView text);

}  // namespace Tarvo::Yaml
