#include "Logging/Utils.h"

#include "Utils/Path.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

QString Sanitise(const QString& fileName, bool (*isKept)(QChar)) {
  const QString file = ExtractFileName(fileName);
  QString name = file.chopped(ExtractFileExt(fileName).size());
  for (QChar& c : name)
    if (!isKept(c)) c = u'_';
  return fileName.chopped(file.size()) + name;
}

bool IsPlain(QChar c) { return c.unicode() < 128 && (c.isLetterOrNumber() || c == u'_'); }
bool IsPlainOrBlank(QChar c) { return IsPlain(c) || c == u' ' || c == u'-'; }

}  // namespace

QString SanitiseText(const QString& fileName) {
  return Sanitise(fileName, [](QChar c) {
    return IsPlainOrBlank(c) || c == u'.' || c.isLetterOrNumber() || c.isMark() || c.isSurrogate();
  });
}

TStringList FormerSanitisedTexts(const QString& fileName) {
  return {Sanitise(fileName, IsPlain), Sanitise(fileName, IsPlainOrBlank)};
}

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
