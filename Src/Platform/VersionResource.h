// What programs and libraries for Windows say of themselves, above all their version resource.
#pragma once

#include <optional>
#include <vector>

#include <QByteArray>
#include <QString>

namespace Tarvo::Platform {

bool IsAssembly(const QString& fileName);  // one of .NET

// An entry with its value and the entries below it. The resource itself is one.
struct TVersionEntry {
  QString Name;
  QByteArray Value;
  std::vector<TVersionEntry> Entries;

  // Backslashes separate the names in a path; letter case does not matter.
  const TVersionEntry* Find(QStringView path) const;
  QString GetText() const;
};

// The resource as it stands in the file. None when the file has none, or is no such program.
std::optional<QByteArray> ReadVersionResource(const QString& fileName);
std::optional<TVersionEntry> ParseVersionResource(QByteArrayView resource);

}  // namespace Tarvo::Platform
