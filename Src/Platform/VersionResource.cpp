#include "Platform/VersionResource.h"

#include <algorithm>

#include <QtEndian>

#include "Platform/OpenFile.h"

namespace Tarvo::Platform {

namespace {

// Little-endian numbers in bytes that may end anywhere; what is missing reads as 0.
template <class T>
T NumberAt(QByteArrayView bytes, qint64 position) {
  return position + qint64(sizeof(T)) <= bytes.size() ? qFromLittleEndian<T>(bytes.data() + position) : T(0);
}

// A program file: a header that says where its sections begin, and the sections, which know each other by the
// addresses that they have in memory.
class TProgramFile {
 public:
  explicit TProgramFile(const QString& fileName) {
    if (!OpenToRead(fileName, FFile).isEmpty()) return;
    const QByteArray start = Read(0, 0x40);
    if (!start.startsWith("MZ")) return;
    const qint64 header = NumberAt<quint32>(start, 0x3C);
    const QByteArray fileHeader = Read(header, 24);
    if (!fileHeader.startsWith(QByteArray("PE\0\0", 4))) return;
    const int optionalSize = NumberAt<quint16>(fileHeader, 20);
    const QByteArray optional = Read(header + 24, optionalSize);
    const bool is64Bit = NumberAt<quint16>(optional, 0) == 0x20B;
    FResources = NumberAt<quint32>(optional, is64Bit ? 128 : 112);
    FIsAssembly = NumberAt<quint32>(optional, is64Bit ? 224 : 208) != 0;
    FSections = Read(header + 24 + optionalSize, NumberAt<quint16>(fileHeader, 6) * SectionSize);
  }

  quint32 GetResources() const { return FResources; }  // their address; 0 when there are none
  bool IsAssembly() const { return FIsAssembly; }

  QByteArray ReadAddress(quint32 address, qint64 size) {
    for (qint64 section = 0; section < FSections.size(); section += SectionSize) {
      const quint32 begin = NumberAt<quint32>(FSections, section + 12);
      const quint32 length = NumberAt<quint32>(FSections, section + 16);
      if (address >= begin && address - begin < length)
        return Read(qint64(NumberAt<quint32>(FSections, section + 20)) + (address - begin), size);
    }
    return {};
  }

 private:
  static constexpr int SectionSize = 40;

  // A damaged file can name any size.
  QByteArray Read(qint64 position, qint64 size) {
    const qint64 left = FFile.size() - position;
    return left > 0 && FFile.seek(position) ? FFile.read(std::min(size, left)) : QByteArray();
  }

  QFile FFile;
  quint32 FResources = 0;
  bool FIsAssembly = false;
  QByteArray FSections;
};

// A directory of resources has entries with a number (or a name) and an offset, whose highest bit tells
// whether it leads to a further directory. Answers the offset under the number, or the first one for 0.
quint32 FindResource(TProgramFile& program, quint32 offset, quint32 number) {
  const quint32 address = program.GetResources() + (offset & 0x7FFFFFFF);
  const QByteArray counts = program.ReadAddress(address, 16);
  const int count = NumberAt<quint16>(counts, 12) + NumberAt<quint16>(counts, 14);
  const QByteArray entries = program.ReadAddress(address + 16, count * 8);
  for (qint64 entry = 0; entry < entries.size(); entry += 8)
    if (number == 0 || NumberAt<quint32>(entries, entry) == number)
      return NumberAt<quint32>(entries, entry + 4);
  return 0;
}

qint64 Aligned(qint64 position) { return (position + 3) & ~qint64(3); }

QByteArrayView Slice(QByteArrayView bytes, qint64 position, qint64 size) {
  position = std::min(position, bytes.size());
  return bytes.sliced(position, std::min(size, bytes.size() - position));
}

constexpr qint64 EntryHeaderSize = 6;  // length, length of the value, whether that is text; 16 bits each
constexpr int MaxDepth = 4;

// Behind the header stand the name with its NUL, the value and the entries below, each on a multiple of 4.
TVersionEntry ParseEntry(QByteArrayView bytes, int depth) {
  TVersionEntry entry;
  qint64 position = EntryHeaderSize;
  for (char16_t unit; (unit = NumberAt<quint16>(bytes, position)) != 0; position += 2)
    entry.Name += QChar(unit);
  position = Aligned(position + 2);

  const bool isText = NumberAt<quint16>(bytes, 4) == 1;
  const qint64 valueSize = NumberAt<quint16>(bytes, 2) * (isText ? 2 : 1);
  entry.Value = Slice(bytes, position, valueSize).toByteArray();
  position = Aligned(position + valueSize);

  while (depth < MaxDepth) {
    const qint64 size = NumberAt<quint16>(bytes, position);
    if (size < EntryHeaderSize) break;
    entry.Entries.push_back(ParseEntry(Slice(bytes, position, size), depth + 1));
    position = Aligned(position + size);
  }
  return entry;
}

}  // namespace

bool IsAssembly(const QString& fileName) { return TProgramFile(fileName).IsAssembly(); }

const TVersionEntry* TVersionEntry::Find(QStringView path) const {
  const TVersionEntry* found = this;
  for (const QStringView name : path.split(u'\\')) {
    const auto below = std::ranges::find_if(found->Entries, [&](const TVersionEntry& entry) {
      return name.compare(entry.Name, Qt::CaseInsensitive) == 0;
    });
    if (below == found->Entries.end()) return nullptr;
    found = &*below;
  }
  return found;
}

QString TVersionEntry::GetText() const {
  QString text;
  for (qint64 i = 0; char16_t unit = NumberAt<quint16>(Value, i); i += 2) text += QChar(unit);
  return text;
}

std::optional<QByteArray> ReadVersionResource(const QString& fileName) {
  constexpr quint32 VersionType = 16;
  TProgramFile program(fileName);
  quint32 offset = FindResource(program, 0, VersionType);
  if (offset != 0) offset = FindResource(program, offset, 0);  // its only name
  if (offset != 0) offset = FindResource(program, offset, 0);  // its first language
  if (offset == 0) return {};
  const QByteArray place = program.ReadAddress(program.GetResources() + offset, 8);
  return program.ReadAddress(NumberAt<quint32>(place, 0), NumberAt<quint32>(place, 4));
}

std::optional<TVersionEntry> ParseVersionResource(QByteArrayView resource) {
  if (resource.size() < EntryHeaderSize) return {};
  return ParseEntry(Slice(resource, 0, NumberAt<quint16>(resource, 0)), 0);
}

}  // namespace Tarvo::Platform
