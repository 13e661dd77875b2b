// What is wrong with a text, and where.
#pragma once

#include "Serialization/TextPosition.h"

namespace Tarvo {

template <class TErrorType>
struct TParseError {
  QString ErrorDescription;
  TTextPositionRange TextPositionRange;
  TErrorType ErrorType;
};

// A token in a message: no more of it than helps to find the place.
QString ShortenToken(QStringView token);

// "[Expression Error]: ", the message, and a window of the text with a mark between the two tokens.
QString DescribeParseError(const QString& message, QStringView text, const TTextRange& previousToken,
                           const TTextRange& currentToken);

}  // namespace Tarvo
