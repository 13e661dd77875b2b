#include "Utils/MiniReg.h"

#include <QtEndian>

#include "Utils/StringList.h"

namespace Tarvo {

using Platform::TRegistryKey;
using Platform::TRegistryValue;

namespace {

// The key before the last backslash, and the name behind it.
struct TNamedPlace {
  std::optional<TRegistryKey> Key;
  QString Name;
};

TNamedPlace Open(TRegistryRoot root, const QString& path, TRegistryKey::TAccess access,
                 TRegistryView view = TRegistryView::Bits64) {
  const qsizetype end = path.lastIndexOf(u'\\');
  if (end < 0) return {};
  return {TRegistryKey::Open(root, path.left(end), access, view), path.mid(end + 1)};
}

bool SetValue(TRegistryRoot root, const QString& path, const TRegistryValue& value) {
  TNamedPlace place = Open(root, path, TRegistryKey::TAccess::Create);
  return place.Key && place.Key->SetValue(place.Name, value);
}

bool SetText(TRegistryRoot root, const QString& path, TRegistryType type, const QString& text, int nuls) {
  const QString ended = text + QString(nuls, QChar(0));
  QByteArray bytes(ended.size() * 2, Qt::Uninitialized);
  qToLittleEndian<char16_t>(ended.utf16(), ended.size(), bytes.data());
  return SetValue(root, path, {type, bytes});
}

std::optional<TRegistryValue> GetValue(TRegistryRoot root, const QString& path,
                                       TRegistryView view = TRegistryView::Bits64) {
  const TNamedPlace place = Open(root, path, TRegistryKey::TAccess::Read, view);
  return place.Key ? place.Key->GetValue(place.Name) : std::nullopt;
}

// Without the last NUL.
bool GetText(TRegistryRoot root, const QString& path, TRegistryType type, QString& text,
             TRegistryView view = TRegistryView::Bits64) {
  const std::optional<TRegistryValue> value = GetValue(root, path, view);
  if (!value || value->Type != type) return false;
  text = QString(value->Data.size() / 2, Qt::Uninitialized);
  qFromLittleEndian<char16_t>(value->Data.constData(), text.size(), text.data());
  if (text.endsWith(QChar(0))) text.chop(1);
  return true;
}

QString Joined(const std::vector<QString>& names) {
  return TStringList(names.begin(), names.end()).Join(u"\r\n");
}

}  // namespace

bool RegSetString(TRegistryRoot root, const QString& path, const QString& text) {
  return SetText(root, path, TRegistryType::String, text, 1);
}

bool RegSetExpandString(TRegistryRoot root, const QString& path, const QString& text) {
  return SetText(root, path, TRegistryType::ExpandString, text, 1);
}

bool RegSetMultiString(TRegistryRoot root, const QString& path, const QString& text) {
  return SetText(root, path, TRegistryType::MultiString, text, 2);
}

bool RegSetDWORD(TRegistryRoot root, const QString& path, quint32 number) {
  QByteArray bytes(sizeof number, Qt::Uninitialized);
  qToLittleEndian(number, bytes.data());
  return SetValue(root, path, {TRegistryType::Number, bytes});
}

bool RegGetString(TRegistryRoot root, const QString& path, QString& text, TRegistryView view) {
  if (!GetText(root, path, TRegistryType::String, text, view)) return false;
  text = text.section(QChar(0), 0, 0);
  return true;
}

bool RegGetExpandString(TRegistryRoot root, const QString& path, QString& text) {
  return GetText(root, path, TRegistryType::ExpandString, text);
}

bool RegGetMultiString(TRegistryRoot root, const QString& path, QString& text) {
  return GetText(root, path, TRegistryType::MultiString, text);
}

bool RegGetDWORD(TRegistryRoot root, const QString& path, quint32& number) {
  const std::optional<TRegistryValue> value = GetValue(root, path);
  if (!value || value->Type != TRegistryType::Number || value->Data.size() != sizeof number) return false;
  number = qFromLittleEndian<quint32>(value->Data.constData());
  return true;
}

bool RegValueExists(TRegistryRoot root, const QString& path) { return GetValue(root, path).has_value(); }

bool RegGetValueType(TRegistryRoot root, const QString& path, quint32& type) {
  const std::optional<TRegistryValue> value = GetValue(root, path);
  type = value ? quint32(value->Type) : 0;
  return value.has_value();
}

bool RegKeyExists(TRegistryRoot root, const QString& path) {
  return Open(root, path, TRegistryKey::TAccess::Read).Key.has_value();
}

bool RegDelValue(TRegistryRoot root, const QString& path) {
  TNamedPlace place = Open(root, path, TRegistryKey::TAccess::Write);
  return place.Key && place.Key->DeleteValue(place.Name);
}

bool RegDelKey(TRegistryRoot root, const QString& path) {
  TNamedPlace place = Open(root, path, TRegistryKey::TAccess::Write);
  return place.Key && place.Key->DeleteKey(place.Name);
}

bool RegEnumValues(TRegistryRoot root, const QString& path, QString& list) {
  const std::optional<TRegistryKey> key = TRegistryKey::Open(root, path, TRegistryKey::TAccess::Read);
  list = key ? Joined(key->GetValueNames()) : QString();
  return key.has_value();
}

bool RegEnumKeys(TRegistryRoot root, const QString& path, QString& list) {
  const std::optional<TRegistryKey> key = TRegistryKey::Open(root, path, TRegistryKey::TAccess::Read);
  list = key ? Joined(key->GetKeyNames()) : QString();
  return key.has_value();
}

}  // namespace Tarvo
