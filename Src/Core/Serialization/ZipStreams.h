// The zip archive that holds a project, as its only entry.
#pragma once

#include <QByteArray>
#include <QIODevice>

#include "Serialization/Types.h"

namespace Tarvo {

// Packs a project into an archive, and takes it out again.
class TKQProjectZipStream {
 public:
  static void StreamToZip(QIODevice& project, QIODevice& archive, bool usePassword);
  // Each version has another name for the entry. Where there is none of that name, the first one is taken.
  static void ZipToStream(QIODevice& archive, TProjectFileVersion version, QIODevice& project);

  // A setting of the whole process. What is written under one password is read only under the same.
  static void SetPassword(const QByteArray& password);
};

}  // namespace Tarvo
