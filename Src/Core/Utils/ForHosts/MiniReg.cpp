#include "Utils/ForHosts/MiniReg.h"

#include <QtEndian>

#include "Utils/StringList.h"

namespace Tarvo {

using Platform::TRegistryKey;
using Platform::TRegistryValue;
using TAccess = TRegistryKey::TAccess;

namespace {

bool SetValue(TRegistryRoot root, const QString& path, const TRegistryValue& value) {
  TRegistryPlace place(root, path, TAccess::Create);
  return place.Key && place.Key->SetValue(place.Name, value);
}

bool SetText(TRegistryRoot root, const QString& path, TRegistryType type, const QString& text, int nuls) {
  const QString ended = text + QString(nuls, QChar(0));
  QByteArray bytes(ended.size() * 2, Qt::Uninitialized);
  qToLittleEndian<char16_t>(ended.utf16(), ended.size(), bytes.data());
  return SetValue(root, path, {type, bytes});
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

bool RegGetExpandString(TRegistryRoot root, const QString& path, QString& text) {
  return RegGetText(root, path, TRegistryType::ExpandString, text);
}

bool RegGetMultiString(TRegistryRoot root, const QString& path, QString& text) {
  return RegGetText(root, path, TRegistryType::MultiString, text);
}

bool RegGetDWORD(TRegistryRoot root, const QString& path, quint32& number) {
  const std::optional<TRegistryValue> value = TRegistryPlace(root, path, TAccess::Read).GetValue();
  if (!value || value->Type != TRegistryType::Number || value->Data.size() != sizeof number) return false;
  number = qFromLittleEndian<quint32>(value->Data.constData());
  return true;
}

bool RegValueExists(TRegistryRoot root, const QString& path) {
  return TRegistryPlace(root, path, TAccess::Read).GetValue().has_value();
}

bool RegGetValueType(TRegistryRoot root, const QString& path, quint32& type) {
  const std::optional<TRegistryValue> value = TRegistryPlace(root, path, TAccess::Read).GetValue();
  type = value ? quint32(value->Type) : 0;
  return value.has_value();
}

bool RegDelValue(TRegistryRoot root, const QString& path) {
  TRegistryPlace place(root, path, TAccess::Write);
  return place.Key && place.Key->DeleteValue(place.Name);
}

bool RegDelKey(TRegistryRoot root, const QString& path) {
  TRegistryPlace place(root, path, TAccess::Write);
  return place.Key && place.Key->DeleteKey(place.Name);
}

bool RegEnumValues(TRegistryRoot root, const QString& path, QString& list) {
  const std::optional<TRegistryKey> key = TRegistryKey::Open(root, path, TAccess::Read);
  list = key ? Joined(key->GetValueNames()) : QString();
  return key.has_value();
}

bool RegEnumKeys(TRegistryRoot root, const QString& path, QString& list) {
  const std::optional<TRegistryKey> key = TRegistryKey::Open(root, path, TAccess::Read);
  list = key ? Joined(key->GetKeyNames()) : QString();
  return key.has_value();
}

}  // namespace Tarvo
