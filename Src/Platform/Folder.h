// The entries of folders, read fast enough for whole disks.
#pragma once

#include <memory>
#include <optional>

#include <QString>

namespace Tarvo::Platform {

// What the system knows of a file or folder.
struct TFileStatus {
  bool Exists = false;
  bool IsFolder = false;
  bool IsRegular = false;   // holds data, unlike a folder, a pipe or a device
  bool IsReadOnly = false;  // its owner may not write to it
  qint64 Size = 0;          // of a regular file

  // Seconds since 1970, UTC.
  qint64 Created = 0;  // where the system does not keep it, the time of the last write
  qint64 Modified = 0;
  qint64 Accessed = 0;
};

// Reads one folder, entry by entry. A link counts as what it leads to, or as itself when that is gone.
//
//   TFolderReader folder(path);
//   while (folder.Next()) Show(folder.GetName(), folder.GetStatus().Size);
class TFolderReader {
 public:
  explicit TFolderReader(const QString& path);  // without entries when it cannot be read
  ~TFolderReader();
  TFolderReader(const TFolderReader&) = delete;
  TFolderReader& operator=(const TFolderReader&) = delete;

  // Which folder it is, whatever path has led there.
  struct TIdentity {
    quint64 Device = 0, Number = 0;
    bool operator==(const TIdentity&) const = default;
  };
  TIdentity GetIdentity() const;
  QString GetError() const;  // why it cannot be read; none also where there is no such folder

  bool Next();  // false at the end
  QString GetName() const;
  bool IsFolder() const;                 // costs nothing for most entries, unlike the status
  const TFileStatus& GetStatus() const;  // nothing exists any more where somebody has deleted it meanwhile

 private:
  struct TStream;
  const std::unique_ptr<TStream> FStream;
  mutable std::optional<TFileStatus> FStatus;
};

}  // namespace Tarvo::Platform
