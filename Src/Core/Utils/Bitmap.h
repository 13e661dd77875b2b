// Small pictures as text, the form in which packages keep them. A bitmap is the content of a .bmp file.
#pragma once

#include <QByteArray>
#include <QString>

namespace Tarvo {

class TBitmapUtils {
 public:
  static QString GetBitmapAsString(const QByteArray& bitmap);  // two upper-case hexadecimal digits a byte
  // Ends at the first pair that is not hexadecimal. Raises when the result is no bitmap; the given one
  // then stays as it was.
  static void SetBitmapFromString(const QString& text, QByteArray& bitmap);
};

}  // namespace Tarvo
