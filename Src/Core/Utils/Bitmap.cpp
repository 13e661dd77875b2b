#include "Utils/Bitmap.h"

#include <QFile>
#include <QtEndian>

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

QByteArray LoadPicture(const QString& name) {
  for (const QStringView extension : {u".png", u".bmp"}) {
    QFile file(Format(u":/Images/%s%s", name, extension));
    if (file.open(QIODevice::ReadOnly)) return file.readAll();
  }
  return {};
}

bool IsIcon(const QByteArray& picture) {
  constexpr quint32 size = 16;
  if (picture.size() < 26) return false;
  const char* const data = picture.constData();
  if (picture.startsWith("\x89PNG"))
    return qFromBigEndian<quint32>(data + 16) == size && qFromBigEndian<quint32>(data + 20) == size;
  return picture.startsWith("BM") && qFromLittleEndian<quint32>(data + 18) == size &&
         qFromLittleEndian<quint32>(data + 22) == size;
}

}  // namespace Tarvo
