// Files are replaced, never overwritten: a crash or a full disk leaves the old content or the new one.
#pragma once

#include <QByteArray>
#include <QIODevice>
#include <QSaveFile>
#include <QString>

namespace Tarvo {

// The new content is written beside the file and takes its place with Commit. Without Commit nothing
// changes. Raises EException when anything fails.
class TReplacedFile {
 public:
  explicit TReplacedFile(const QString& path);

  QIODevice& GetStream() { return FFile; }
  void Commit();

 private:
  // Large content goes to the disk while it is being written, so that Commit need not wait for all of it.
  class TFile : public QSaveFile {
   public:
    using QSaveFile::QSaveFile;

   protected:
    qint64 writeData(const char* data, qint64 size) override;

   private:
    qint64 FWaiting = 0;  // bytes
  };

  TFile FFile;
};

void ReplaceFile(const QString& path, const QByteArray& content);

}  // namespace Tarvo
