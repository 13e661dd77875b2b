#include "Logging/Utils.h"

#include "Utils/Path.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

QString Sanitise(const QString& fileName, QStringView otherCharacters) {
  const QString file = ExtractFileName(fileName);
  QString name = file.chopped(ExtractFileExt(fileName).size());
  for (QChar& c : name) {
    const bool isPlain = c.unicode() < 128 && (c.isLetterOrNumber() || c == u'_');
    if (!isPlain && !otherCharacters.contains(c)) c = u'_';
  }
  return fileName.chopped(file.size()) + name;
}

}  // namespace

QString SanitiseTextOld(const QString& fileName) { return Sanitise(fileName, {}); }
QString SanitiseText(const QString& fileName) { return Sanitise(fileName, u" -"); }
QString SanitiseLogFileName(const QString& fileName) {
  return SanitiseText(fileName) + ExtractFileExt(fileName);
}

bool IsKQLogArchiveDB(const QString& fileName) {
  const QString extension = ExtractFileExt(fileName);
  return SameAscii(extension, u".log5") || SameAscii(extension, u".log4");
}

QString SafeSQLString(QString text) {
  return text.replace(u'\'', u' ').replace(u'"', u' ').replace(u"\r\n"_s, u" "_s);
}

}  // namespace Tarvo
