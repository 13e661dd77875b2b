// Version resources of Windows programs: read from a file, described, and written as a resource script.
#pragma once

#include <functional>

#include <QString>

#include "Actions/Types.h"
#include "Utils/StringList.h"

namespace Tarvo {

class IKQActionInternal;

// What the version resource of a file says.
struct TVersionRec {
  QString FileName;
  QString FullFileName;
  QString FileVersion;  // "1.2.3.4"
  QString Signature;
  int MajorVersion = 0;
  int MinorVersion = 0;
  int ReleaseVersion = 0;
  int BuildVersion = 0;
  QString CompanyName;
  QString FileDescription;
  QString InternalName;
  QString LegalCopyright;
  QString LegalTrademarks;
  QString OriginalFilename;
  QString ProductName;
  QString ProductVersion;
  QString Comments;
  bool Loaded = false;
};

// Expands variables in the value of an entry. False when it cannot.
using TTryExpandProc =
    std::function<bool(const QString& propertyName, const QString& value, QString& result, bool failIfBlank)>;

enum class TVersionFileType { Application, Library, Driver, VirtualDevice };

// What a version resource is to say.
class TVersionInfoContainer {
 public:
  explicit TVersionInfoContainer(TTryExpandProc tryExpand = {}) : FTryExpand(std::move(tryExpand)) {}

  bool AutoIncBuild = true;
  bool IncludeVersionInfo = true;

  int MajorVersion = 0;
  int MinorVersion = 0;
  int ReleaseVersion = 0;
  int BuildVersion = 0;
  QString ProductVersion;

  bool IsDebug = false;
  bool IsPreRelease = false;
  bool IsSpecial = false;
  bool IsPrivate = false;
  TVersionFileType FileType = TVersionFileType::Application;
  quint32 FileSubType = 0;

  int Locale = 1033;
  int CodePage = 1252;
  TStringList VersionInfoKeys;  // the texts, as lines of the form name=value
  bool IncludeCompileDate = false;

  bool LinkFileAndProductVersion = true;
  bool AutoUpdateFileVersionString = true;  // the text follows the four numbers
  bool AutoUpdateProductVersionString = false;

  QString GetFileVersion() const;
  QString GetProductVersion() const;
  QString GetFileVersionString() const;
  QString GetProductVersionString() const;
  QString GetCompileDate() const;  // now
  bool TryExpandExpression(const QString& propertyName, const QString& value, QString& result,
                           bool failIfBlank) const;

 private:
  TTryExpandProc FTryExpand;
};

// May change the two versions before the script is written; setting the flag ends it.
using TGenerateResourceScriptCallback =
    std::function<void(QString& fileVersion, QString& productVersion, bool& isCancelled)>;

class TVersionInfo {
 public:
  // An empty name is the running host. What cannot be read becomes a message of the action, if there is one.
  static TVersionRec GetVersion(const QString& fileName, IKQActionInternal* action = nullptr,
                                TStatusTag infoTag = TStatusTag::Information);
  // The text of that name in the file's first language; empty when anything is missing.
  static QString GetCustomValue(const QString& fileName, const QString& name);

  static QString GetFileFlagString(const TVersionInfoContainer& info);  // "0x21L"

  // Appends the script to the lines. False when a value cannot be expanded or the callback ends it; the lines
  // then hold what was written so far.
  static bool GenerateVersionInfoRC(const TVersionInfoContainer& info, TStringList& lines,
                                    const QString& msbuildProjectName, bool addVersionHeader,
                                    const TGenerateResourceScriptCallback& callback = {});
};

}  // namespace Tarvo
