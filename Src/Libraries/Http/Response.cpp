#include "Http/Response.h"

#include <QDir>

#include "Utils/Encodings.h"
#include "Utils/Path.h"
#include "Utils/Streams.h"
#include "Utils/Text.h"

namespace Tarvo::Http {

namespace {

struct TReason {
  int Status;
  QStringView Text;
};

constexpr TReason Reasons[] = {
    {100, u"Continue"},
    {101, u"Switching Protocols"},
    {300, u"Multiple Choices"},
    {301, u"Moved Permanently"},
    {302, u"Moved Temporarily"},
    {303, u"See Other"},
    {304, u"Not Modified"},
    {305, u"Use Proxy"},
    {400, u"Bad Request"},
    {401, u"Unauthorized"},
    {402, u"Payment Required"},
    {403, u"Forbidden"},
    {404, u"Not Found"},
    {405, u"Method Not Allowed"},
    {406, u"Not Acceptable"},
    {407, u"Proxy Authentication Required"},
    {408, u"Request Time-out"},
    {409, u"Conflict"},
    {410, u"Gone"},
    {411, u"Length Required"},
    {412, u"Precondition Failed"},
    {413, u"Request Entity Too Large"},
    {414, u"Request-URI Too Large"},
    {415, u"Unsupported Media Type"},
    {416, u"Range Not Satisfiaable"},
    {417, u"Expectation Failed"},
    {418, u"I'm a teapot"},
    {422, u"Unprocessable Entity"},
    {425, u"Too Early"},
    {426, u"Upgrade Required"},
    {429, u"Too Many Requests"},
    {431, u"Request Header Fields Too Large"},
    {451, u"Unavailable for Legal Reasons"},
    {500, u"Internal Server Error"},
    {501, u"Not Implemented"},
    {502, u"Bad Gateway"},
    {503, u"Service Unavailable"},
    {504, u"Gateway Time-out"},
    {505, u"HTTP Version not supported"},
    {506, u"Variant Also Negotiates"},
    {507, u"Insuffcient Storage"},
    {508, u"Loop Detected"},
    {510, u"Not Extended"},
    {511, u"Network Authentication Required"},
};

void MakeFolderOf(const QString& path) { MakeFolder(ExtractFilePath(path)); }

}  // namespace

THttpResponse::THttpResponse(const QString& saveAsFile) : FSaveAsFile(saveAsFile) {
  if (saveAsFile.isEmpty()) {
    FStream = MemoryStream();
    return;
  }
  MakeFolderOf(saveAsFile);
  FFile = std::make_unique<TReplacedFile>(saveAsFile);
}

QString THttpResponse::GetErrorMessage() const {
  if (IsSuccess()) return {};
  const auto* found = std::ranges::find(Reasons, FStatusCode, &TReason::Status);
  return found == std::end(Reasons) ? u"Unknown error."_s : found->Text.toString();
}

QString THttpResponse::GetResponse() const {
  if (!FStream || !GetIsStringResponse()) return {};
  return DecodeText(FStream->data(), TTextEncoding::Utf8);
}

bool THttpResponse::GetIsStringResponse() const { return GetSuggestedFileName().isEmpty(); }

QString THttpResponse::GetFileName() const {
  return FSaveAsFile.isEmpty() ? GetSuggestedFileName() : FSaveAsFile;
}

void THttpResponse::SaveTo(const QString& folder, const QString& fileName) const {
  const QString name = fileName.isEmpty() ? GetSuggestedFileName() : fileName;
  if (name.isEmpty())
    throw EArgumentException(
        u"Filename parameter is empty and content-disposition header did not provide a filename"_s);
  const QString path = QDir(ToHostPath(folder)).filePath(ToHostPath(name));
  const std::shared_ptr<QIODevice> body =
      FStream ? FStream : std::shared_ptr<QIODevice>(OpenForReading(FSaveAsFile));
  Rewind(*body);

  MakeFolderOf(path);
  ReplaceFile(path, *body);
}

void THttpResponse::SetStatusCode(int value) {
  FStatusCode = value;
  if (!FFile || IsSuccess()) return;
  FFile.reset();
  FSaveAsFile.clear();
  FStream = MemoryStream();
}

void THttpResponse::SetHeaders(const TNameValues& headers) {
  FHeaders = headers;
  const QString disposition = headers.GetValue(u"Content-Disposition");
  if (!disposition.isEmpty()) FContentDisposition.emplace(disposition);
}

void THttpResponse::WriteBuffer(const char* buffer, qsizetype count) {
  if (FMaxResponseSize > 0 && FTotalBytesReceived + count > FMaxResponseSize)
    throw EHttpClientException(u"Response size exceeds maximum allowed size"_s, ClientError::BufferTooSmall);
  WriteBytes(FFile ? FFile->GetStream() : *FStream, QByteArray::fromRawData(buffer, count));
  FTotalBytesReceived += count;
}

void THttpResponse::FinalizeContent() {
  if (FFile) {
    FFile->Commit();
    FFile.reset();
  } else {
    FStream->seek(0);
  }
}

QString THttpResponse::GetSuggestedFileName() const {
  return FContentDisposition ? FContentDisposition->GetFileName() : QString();
}

}  // namespace Tarvo::Http
