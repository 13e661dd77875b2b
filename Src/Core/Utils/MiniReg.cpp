/*
 * Splits a path into key and value name, opens the key and turns the value's bytes into text; the
 * three functions all go through TRegistryPlace.
 */
#include "Utils/MiniReg.h"

#include <QtEndian>

namespace Tarvo {

using Platform::TRegistryKey;
using Platform::TRegistryValue;

TRegistryPlace::TRegistryPlace(TRegistryRoot root, const QString& path, TRegistryKey::TAccess access,
                               TRegistryView view) {
  // "Software\App\Size" gives the key "Software\App" and the name "Size".
  const qsizetype end = path.lastIndexOf(u'\\');
  if (end < 0) return;
  Key = TRegistryKey::Open(root, path.left(end), access, view);
  Name = path.mid(end + 1);
}

std::optional<TRegistryValue> TRegistryPlace::GetValue() const {
  return Key ? Key->GetValue(Name) : std::nullopt;
}

bool RegGetText(TRegistryRoot root, const QString& path, TRegistryType type, QString& text,
                TRegistryView view) {
  const auto value = TRegistryPlace(root, path, TRegistryKey::TAccess::Read, view).GetValue();
  if (!value || value->Type != type) return false;
  // Two bytes make one character, and an odd last byte is dropped: 7 bytes give 3.
  text = QString(value->Data.size() / 2, Qt::Uninitialized);
  qFromLittleEndian<char16_t>(value->Data.constData(), text.size(), text.data());
  if (text.endsWith(QChar(0))) text.chop(1);
  return true;
}

bool RegGetString(TRegistryRoot root, const QString& path, QString& text, TRegistryView view) {
  if (!RegGetText(root, path, TRegistryType::String, text, view)) return false;
  // Text behind an inner NUL goes too: "ab", NUL, "cd" becomes "ab".
  text = text.section(QChar(0), 0, 0);
  return true;
}

bool RegKeyExists(TRegistryRoot root, const QString& path) {
  return TRegistryPlace(root, path, TRegistryKey::TAccess::Read).Key.has_value();
}

}  // namespace Tarvo
