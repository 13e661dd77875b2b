// Small pictures: those of the loaded modules, and their form as text, in which packages keep them. A bitmap
// is the content of a .bmp file.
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

// What the resources of all loaded modules have under the name: a PNG file or a bitmap; empty when there is
// none.
QByteArray LoadPicture(const QString& name);
// Whether a picture has 16 by 16 pixels. Only its header is read, since the engine cannot decode pictures.
bool IsIcon(const QByteArray& picture);

}  // namespace Tarvo
