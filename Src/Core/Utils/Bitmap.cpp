#include "Utils/Bitmap.h"

#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo {

QString TBitmapUtils::GetBitmapAsString(const QByteArray& bitmap) {
  return UpperAscii(QString::fromLatin1(bitmap.toHex()));
}

void TBitmapUtils::SetBitmapFromString(const QString& text, QByteArray& bitmap) {
  qsizetype end = 0;
  const auto isHex = [&](QChar c) { return u"0123456789ABCDEFabcdef"_s.contains(c); };
  while (end + 1 < text.size() && isHex(text[end]) && isHex(text[end + 1])) end += 2;
  const QByteArray bytes = QByteArray::fromHex(text.left(end).toLatin1());
  if (!bytes.startsWith("BM")) throw EException(u"Bitmap image is not valid"_s);
  bitmap = bytes;
}

}  // namespace Tarvo
