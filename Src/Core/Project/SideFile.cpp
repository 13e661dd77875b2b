#include "Project/SideFile.h"

#include "Utils/Exceptions.h"
#include "Utils/Files/FileMutex.h"
#include "Utils/Path.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr int Indent = 2;

}  // namespace

QString GetSideFileName(const QString& projectFileName, const QString& extension) {
  return projectFileName.isEmpty() ? QString() : ChangeFileExt(projectFileName, extension);
}

void LoadSideFile(TXMLDocument& document, const QString& project, const QString& fileName,
                  QStringView kind) try {
  TFileMutex mutex;
  mutex.Acquire(fileName);
  Platform::CheckExistingFile(ToHostPath(fileName), {.File = ToHostPath(project)});
  if (!document.LoadFromFile(fileName)) throw EException(document.GetParseError().Reason);
} catch (const std::exception&) {
  throw EException(
      Format(u"Error loading %s information file (%s): %s", kind, fileName, CurrentExceptionMessage()));
}

void SaveSideFile(const TXMLDocument& document, const QString& project, const QString& fileName,
                  QStringView kind) try {
  TFileMutex mutex;
  mutex.Acquire(fileName);
  TReplacedFile file(fileName, {.File = project, .WithOwner = true});
  document.SaveToStream(file.GetStream(), Indent);
  file.Commit();
} catch (const EException& error) {
  throw EException(Format(u"Error saving %s info file : %s\r\n%s", kind, fileName, error.GetMessage()));
}

}  // namespace Tarvo
