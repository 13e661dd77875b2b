#include "Serialization/ParseError.h"

#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr qsizetype WindowLength = 50;
constexpr qsizetype LongestToken = 50;

// The text between two offsets, as far as there is any.
QStringView Between(QStringView text, qsizetype first, qsizetype last) {
  first = std::clamp<qsizetype>(first, 1, text.size() + 1);
  return text.mid(first - 1, std::clamp<qsizetype>(last, first, text.size() + 1) - first);
}

}  // namespace

QString ShortenToken(QStringView token) {
  return token.size() > LongestToken ? token.first(LongestToken).toString() + u"..."_s : token.toString();
}

QString DescribeParseError(const QString& message, QStringView text, const TTextRange& previousToken,
                           const TTextRange& currentToken) {
  const auto [currentStart, previousEnd] = std::pair(currentToken.StartOffset, previousToken.EndOffset);
  const qsizetype previousStart = std::max(previousToken.StartOffset, previousEnd - LongestToken);
  const qsizetype currentEnd = std::min(currentToken.EndOffset, currentStart + LongestToken);
  const qsizetype width = (WindowLength - (previousEnd - previousStart) - (currentEnd - currentStart)) / 2;
  QStringView before, after;
  if (width > 0 && previousStart > 0) before = Between(text, previousStart - width, previousStart);
  if (width > 0 && currentStart > 0) after = Between(text, currentEnd, currentEnd + width);
  return Format(u"[Expression Error]: %s [%s%s\u2038%s%s]", message, before,
                Between(text, previousStart, previousEnd), Between(text, currentStart, currentEnd), after);
}

}  // namespace Tarvo
