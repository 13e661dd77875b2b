#include "Serialization/ZipStreams.h"

#include <memory>

#include <zip.h>

#include "Utils/Exceptions.h"
#include "Utils/Guarded.h"
#include "Utils/Streams.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

// A small archive can have an entry that fills all memory.
constexpr qint64 MaximumEntrySize = 256 << 20;

TGuarded<QByteArray> Password("qk3vtrplowne;");

const char* GetEntryName(TProjectFileVersion version) {
  switch (version) {
    case TProjectFileVersion::or1:
      return "project.kqp";
    case TProjectFileVersion::or2:
      return "project.kqp2";
    case TProjectFileVersion::or3:
      return "project.kqp6";
    case TProjectFileVersion::or4:
      return "project.kqp7";
    default:
      return "project.kqp8";
  }
}

struct TFree {
  void operator()(zip_source_t* source) const { zip_source_free(source); }
  void operator()(zip_t* archive) const { zip_discard(archive); }
  void operator()(zip_file_t* entry) const { zip_fclose(entry); }
};
template <class T>
using TOwned = std::unique_ptr<T, TFree>;

struct TZipError : zip_error_t {
  TZipError() { zip_error_init(this); }
  ~TZipError() { zip_error_fini(this); }
};

[[noreturn]] void Fail(zip_error_t* error) {
  throw EException(u"Error in zip archive : "_s + QString::fromUtf8(zip_error_strerror(error)));
}
void Check(bool isDone, const TOwned<zip_t>& archive) {
  if (!isDone) Fail(zip_get_error(archive.get()));
}

// What libzip reads from or writes to. The bytes must outlive it. Without any, it grows by what is written.
TOwned<zip_source_t> CreateSource(const QByteArray& bytes) {
  TZipError error;
  zip_source_t* source = zip_source_buffer_create(bytes.data(), bytes.size(), 0, &error);
  if (!source) Fail(&error);
  return TOwned<zip_source_t>(source);
}

TOwned<zip_t> OpenArchive(const TOwned<zip_source_t>& source, int flags) {
  TZipError error;
  zip_t* archive = zip_open_from_source(source.get(), flags, &error);
  if (!archive) Fail(&error);
  zip_source_keep(source.get());  // the archive frees it too
  return TOwned<zip_t>(archive);
}

void CheckSize(qint64 size) {
  if (size > MaximumEntrySize) throw EException(u"The project in the zip archive is too large"_s);
}

void CopySource(const TOwned<zip_source_t>& source, QIODevice& stream) {
  QByteArray piece(1 << 16, Qt::Uninitialized);
  zip_source_open(source.get());
  for (zip_int64_t size; (size = zip_source_read(source.get(), piece.data(), piece.size())) > 0;)
    WriteBytes(stream, piece.first(size));
  zip_source_close(source.get());
}

}  // namespace

void TKQProjectZipStream::StreamToZip(QIODevice& project, QIODevice& archive, bool usePassword) {
  const QByteArray content = ReadBytes(project);
  CheckSize(content.size());
  const TOwned<zip_source_t> output = CreateSource({});
  TOwned<zip_t> zip = OpenArchive(output, ZIP_TRUNCATE);
  TOwned<zip_source_t> input = CreateSource(content);
  const zip_int64_t index =
      zip_file_add(zip.get(), GetEntryName(TProjectFileVersion::or5), input.get(), ZIP_FL_ENC_UTF_8);
  Check(index >= 0, zip);
  input.release();  // now the archive's
  if (usePassword)
    Check(zip_file_set_encryption(zip.get(), index, ZIP_EM_TRAD_PKWARE, Password.Get()) == 0, zip);
  Check(zip_close(zip.get()) == 0, zip);
  zip.release();
  CopySource(output, archive);
}

void TKQProjectZipStream::ZipToStream(QIODevice& archive, TProjectFileVersion version, QIODevice& project) {
  const QByteArray bytes = ReadBytes(archive);
  if (bytes.isEmpty()) throw EException(u"Error in zip archive : The file is empty"_s);
  const TOwned<zip_source_t> input = CreateSource(bytes);
  const TOwned<zip_t> zip = OpenArchive(input, ZIP_RDONLY);
  const zip_int64_t named = zip_name_locate(zip.get(), GetEntryName(version), ZIP_FL_NOCASE | ZIP_FL_NODIR);
  const TOwned<zip_file_t> entry(
      zip_fopen_index_encrypted(zip.get(), named < 0 ? 0 : named, 0, Password.Get()));
  Check(entry != nullptr, zip);

  QByteArray piece(1 << 16, Qt::Uninitialized);
  for (qint64 total = 0;;) {
    const zip_int64_t size = zip_fread(entry.get(), piece.data(), piece.size());
    if (size < 0) Fail(zip_file_get_error(entry.get()));
    if (size == 0) break;
    CheckSize(total += size);
    WriteBytes(project, piece.first(size));
  }
}

void TKQProjectZipStream::SetPassword(const QByteArray& password) { Password.Set(password); }

}  // namespace Tarvo
