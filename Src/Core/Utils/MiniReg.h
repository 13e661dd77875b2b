// Reading the registry in one call. Behind its last backslash a path names the value, with nothing there the
// key's default value; ForHosts/MiniReg.h has more.
#pragma once

#include <QString>

#include "Platform/Registry.h"

namespace Tarvo {

using Platform::TRegistryRoot;
using Platform::TRegistryType;
using Platform::TRegistryView;

// False means that there is no such value, or that it is of another type; the text is then unchanged.
bool RegGetString(TRegistryRoot root, const QString& path, QString& text,
                  TRegistryView view = TRegistryView::Bits64);
// The same for any type of text, without its last NUL.
bool RegGetText(TRegistryRoot root, const QString& path, TRegistryType type, QString& text,
                TRegistryView view = TRegistryView::Bits64);
bool RegKeyExists(TRegistryRoot root, const QString& path);  // the key before the last backslash

// Where a path leads. A path without a backslash leads nowhere.
struct TRegistryPlace {
  std::optional<Platform::TRegistryKey> Key;
  QString Name;  // of the value

  TRegistryPlace(TRegistryRoot root, const QString& path, Platform::TRegistryKey::TAccess access,
                 TRegistryView view = TRegistryView::Bits64);
  std::optional<Platform::TRegistryValue> GetValue() const;
};

}  // namespace Tarvo
