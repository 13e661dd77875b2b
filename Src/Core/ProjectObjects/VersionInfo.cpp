#include "ProjectObjects/VersionInfo.h"

#include <QCoreApplication>
#include <QtEndian>

#include "Actions/Interfaces.h"
#include "Platform/VersionResource.h"
#include "Utils/FormatSettings.h"
#include "Utils/Path.h"
#include "Utils/RegularExpression.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr struct {
  QStringView Name;
  QString TVersionRec::*Field;
} TextEntries[] = {{u"FileDescription", &TVersionRec::FileDescription},
                   {u"InternalName", &TVersionRec::InternalName},
                   {u"LegalCopyright", &TVersionRec::LegalCopyright},
                   {u"LegalTrademarks", &TVersionRec::LegalTrademarks},
                   {u"OriginalFilename", &TVersionRec::OriginalFilename},
                   {u"ProductName", &TVersionRec::ProductName},
                   {u"ProductVersion", &TVersionRec::ProductVersion},
                   {u"Comments", &TVersionRec::Comments},
                   {u"CompanyName", &TVersionRec::CompanyName}};

// Upper-case, with at least so many digits.
QString Hex(quint32 number, int digits) {
  return UpperAscii(QString::number(number, 16)).rightJustified(digits, u'0');
}

// Signature, structure version, file version, each of 32 bits, and more.
bool ReadFixedInformation(const QByteArray& bytes, TVersionRec& version) {
  constexpr qsizetype Size = 52;
  if (bytes.size() < Size) return false;
  const auto number = [&](int position) { return qFromLittleEndian<quint32>(bytes.constData() + position); };
  const quint32 high = number(8), low = number(12);
  version.Signature = Hex(number(0), 8);
  version.MajorVersion = int(high >> 16);
  version.MinorVersion = int(high & 0xFFFF);
  version.ReleaseVersion = int(low >> 16);
  version.BuildVersion = int(low & 0xFFFF);
  version.FileVersion = Format(u"%d.%d.%d.%d", version.MajorVersion, version.MinorVersion,
                               version.ReleaseVersion, version.BuildVersion);
  return true;
}

// The texts of the first language that the resource lists; none when there are none.
const Platform::TVersionEntry* FindTexts(const Platform::TVersionEntry& resource) {
  const Platform::TVersionEntry* translation = resource.Find(u"VarFileInfo\\Translation");
  if (!translation || translation->Value.size() < 4) return nullptr;
  const char* bytes = translation->Value.constData();
  const QString language =
      Hex(qFromLittleEndian<quint16>(bytes), 4) + Hex(qFromLittleEndian<quint16>(bytes + 2), 4);
  return resource.Find(u"StringFileInfo\\"_s + language);
}

QString GetText(const Platform::TVersionEntry* texts, QStringView name) {
  const Platform::TVersionEntry* text = texts ? texts->Find(name) : nullptr;
  return text ? text->GetText() : QString();
}

// The first four numbers in the text, without leading zeros; empty when there are none.
QString FourNumbers(const QString& text) {
  static const TRegularExpression pattern(u"(\\d*)\\.(\\d*)\\.(\\d*)\\.(\\d*)"_s);
  const TMatch match = pattern.Match(text);
  if (!match.GetSuccess()) return {};
  const auto number = [&](int group) { return match.GetGroup(group).GetValue().toInt(); };
  return Format(u"%d.%d.%d.%d", number(1), number(2), number(3), number(4));
}

QString CommaSeparated(QString version) { return version.replace(u'.', u','); }

QString Quoted(QString text) { return u'"' + text.replace(u'"', u"\"\""_s) + u'"'; }

QString FileTypeCode(TVersionFileType type) {
  switch (type) {
    case TVersionFileType::Library:
      return u"0x2L"_s;
    case TVersionFileType::Driver:
      return u"0x3L"_s;
    case TVersionFileType::VirtualDevice:
      return u"0x5L"_s;
    case TVersionFileType::Application:
      break;
  }
  return u"0x1L"_s;
}

// The entries that the script gets, as lines of the form name=value. The two versions are always among them.
TStringList ScriptEntries(const TVersionInfoContainer& info) {
  TStringList entries = info.VersionInfoKeys;
  if (!info.IsSpecial) entries.SetValue(u"SpecialBuildDetails"_s, {});
  if (info.IncludeCompileDate) entries.SetValue(u"CompileDate"_s, info.GetCompileDate());
  for (const QString& name : {u"FileVersion"_s, u"ProductVersion"_s})
    if (!entries.ContainsName(name)) entries.push_back(name + u'=');
  return entries;
}

void AppendHeader(const TVersionInfoContainer& info, const QString& fileVersion,
                  const QString& productVersion, TStringList& lines) {
  const QString numbers = FourNumbers(productVersion);
  lines.insert(
      lines.end(),
      {u"FILEVERSION "_s + CommaSeparated(fileVersion),
       u"PRODUCTVERSION "_s + CommaSeparated(numbers.isEmpty() ? fileVersion : numbers),
       u"FILEFLAGSMASK 0x3FL"_s, u"FILEFLAGS "_s + TVersionInfo::GetFileFlagString(info),
       u"FILEOS 0x40004L"_s, u"FILETYPE "_s + FileTypeCode(info.FileType),
       u"FILESUBTYPE 0x"_s + Hex(info.FileSubType, 2) + u'L', u"BEGIN"_s, u"    BLOCK \"StringFileInfo\""_s,
       u"    BEGIN"_s, u"         BLOCK \""_s + Hex(info.Locale, 4) + Hex(info.CodePage, 4) + u'"',
       u"         BEGIN"_s});
}

// False when a text cannot be expanded.
bool AppendTexts(const TVersionInfoContainer& info, const QString& fileVersion, const QString& productVersion,
                 const QString& projectName, TStringList& lines) {
  for (const QString& entry : ScriptEntries(info)) {
    const QString name = entry.section(u'=', 0, 0);
    QString value = entry.mid(name.size() + 1);
    value.replace(u"$(ModuleName)"_s, projectName, Qt::CaseInsensitive);
    value.replace(u"$(MSBuildProjectName)"_s, projectName, Qt::CaseInsensitive);
    QString text;
    if (!info.TryExpandExpression(name, value, text, false)) return false;
    if (SameAscii(name, u"FileVersion")) {
      if (info.AutoUpdateFileVersionString) text = fileVersion;
    } else if (SameAscii(name, u"ProductVersion")) {
      if (info.AutoUpdateProductVersionString) text = productVersion;
    } else if (text.trimmed().isEmpty()) {
      continue;
    }
    lines.push_back(u"              VALUE "_s + Quoted(name) + u", "_s + Quoted(text + u"\\0"_s));
  }
  return true;
}

void AppendEnd(const TVersionInfoContainer& info, TStringList& lines) {
  lines.insert(lines.end(),
               {u"         END"_s, u"    END"_s, u"    BLOCK \"VarFileInfo\""_s, u"    BEGIN"_s,
                Format(u"         VALUE \"Translation\", 0x%s, %d", Hex(info.Locale, 4), info.CodePage),
                u"    END"_s, u"END"_s});
}

}  // namespace

QString TVersionInfoContainer::GetFileVersion() const {
  return Format(u"%d.%d.%d.%d", MajorVersion, MinorVersion, ReleaseVersion, BuildVersion);
}

QString TVersionInfoContainer::GetProductVersion() const {
  const QString version = LinkFileAndProductVersion ? GetFileVersion() : ProductVersion;
  return version.isEmpty() ? VersionInfoKeys.GetValue(u"ProductVersion") : version;
}

QString TVersionInfoContainer::GetFileVersionString() const {
  return AutoUpdateFileVersionString ? GetFileVersion() : VersionInfoKeys.GetValue(u"FileVersion");
}

QString TVersionInfoContainer::GetProductVersionString() const {
  return AutoUpdateProductVersionString ? GetProductVersion() : VersionInfoKeys.GetValue(u"ProductVersion");
}

QString TVersionInfoContainer::GetCompileDate() const {
  const TFormatSettings& settings = FormatSettings();
  return FormatDateTime(settings.ShortDateFormat + u' ' + settings.ShortTimeFormat, TDateTime::Now());
}

bool TVersionInfoContainer::TryExpandExpression(const QString& propertyName, const QString& value,
                                                QString& result, bool failIfBlank) const {
  return FTryExpand && FTryExpand(propertyName, value, result, failIfBlank);
}

TVersionRec TVersionInfo::GetVersion(const QString& fileName, IKQActionInternal* action, TStatusTag infoTag) {
  const auto tell = [&](const QString& text) {
    if (action) action->SendMessage(text, infoTag);
  };
  const QString path = fileName.isEmpty() ? QCoreApplication::applicationFilePath() : fileName;
  const std::optional<QByteArray> bytes = Platform::ReadVersionResource(ToHostPath(path));
  TVersionRec version;
  if (!bytes) {
    tell(u"Version Information block not in file"_s);
    return version;
  }
  version.FullFileName = path;
  version.FileName = ExtractFileName(path);
  const std::optional<Platform::TVersionEntry> resource = Platform::ParseVersionResource(*bytes);
  if (!resource) return version;
  if (!ReadFixedInformation(resource->Value, version))
    tell(u"Can't read fixed file information (VerQueryValue returned false)"_s);
  const Platform::TVersionEntry* texts = FindTexts(*resource);
  for (const auto& [name, field] : TextEntries) version.*field = GetText(texts, name);
  version.Loaded = true;
  return version;
}

QString TVersionInfo::GetCustomValue(const QString& fileName, const QString& name) {
  if (fileName.isEmpty()) return {};
  const auto bytes = Platform::ReadVersionResource(ToHostPath(fileName));
  const auto resource = bytes ? Platform::ParseVersionResource(*bytes) : std::nullopt;
  return resource ? GetText(FindTexts(*resource), name) : QString();
}

QString TVersionInfo::GetFileFlagString(const TVersionInfoContainer& info) {
  const int flags = (info.IsDebug ? 0x01 : 0) | (info.IsPreRelease ? 0x02 : 0) | (info.IsPrivate ? 0x08 : 0) |
                    (info.IsSpecial ? 0x20 : 0);
  return u"0x"_s + Hex(flags, 2) + u'L';
}

bool TVersionInfo::GenerateVersionInfoRC(const TVersionInfoContainer& info, TStringList& lines,
                                         const QString& msbuildProjectName, bool addVersionHeader,
                                         const TGenerateResourceScriptCallback& callback) {
  if (addVersionHeader) lines.push_back(u"1 VERSIONINFO"_s);
  QString fileVersion = info.GetFileVersion();
  QString productVersion;
  if (!info.TryExpandExpression(u"ProductVersion"_s, info.GetProductVersion(), productVersion, false))
    return false;
  if (info.LinkFileAndProductVersion || productVersion.isEmpty()) productVersion = fileVersion;
  const QString numbers = FourNumbers(productVersion);
  if (fileVersion == u"0.0.0.0" && !numbers.isEmpty()) fileVersion = numbers;

  bool isCancelled = false;
  if (callback) callback(fileVersion, productVersion, isCancelled);
  if (isCancelled) return false;

  AppendHeader(info, fileVersion, productVersion, lines);
  if (!AppendTexts(info, fileVersion, productVersion, msbuildProjectName, lines)) return false;
  AppendEnd(info, lines);
  return true;
}

}  // namespace Tarvo
