#include "Http/Request.h"

#include <QUrl>

#include "Http/MultipartFormData.h"
#include "Utils/Path.h"

namespace Tarvo::Http {

namespace {

bool IsHexCode(QByteArrayView text) {
  return text.size() == 2 && std::ranges::all_of(text, [](char c) { return isxdigit(uchar(c)) != 0; });
}

// Encodes what a URL does not allow, and leaves alone what is encoded already.
QByteArray EncodeForUrl(const QString& text) {
  QByteArray result = QUrl::toPercentEncoding(text, "!$&'()*+,;=:@/?[]");
  for (qsizetype i = result.indexOf("%25"); i >= 0; i = result.indexOf("%25", i + 3))
    if (IsHexCode(result.mid(i + 3, 2))) result.remove(i + 1, 2);
  return result;
}

QString DecodeQueryName(const QString& name) {
  return QString::fromUtf8(QByteArray::fromPercentEncoding(name.toUtf8().replace('+', ' ')));
}

// The query with each parameter in the place of those that have its name, or at its end. One without a value
// is taken away.
QString SetQueryParameters(const QString& query, const TNameValues& parameters) {
  TNameMap<QString> waiting;
  for (const auto& [name, value] : parameters)
    waiting[name] = value.isEmpty() ? QString() : UrlEncode(name) + u'=' + UrlEncode(value);
  QStringList parts;
  const auto place = [&parts](QString& text) {
    if (!text.isEmpty()) parts += std::exchange(text, {});
  };
  for (const QString& part : query.split(u'&', query.isEmpty() ? Qt::SkipEmptyParts : Qt::KeepEmptyParts)) {
    if (QString* text = FindName(waiting, DecodeQueryName(part.section(u'=', 0, 0))))
      place(*text);
    else
      parts += part;
  }
  for (const TNameValue& parameter : parameters) place(waiting[parameter.Name]);
  return parts.join(u'&');
}

QString CharSetName(TTextEncoding encoding) {
  switch (encoding) {
    case TTextEncoding::Ansi:
      return u"windows-1252"_s;
    case TTextEncoding::Utf16LE:
      return u"utf-16le"_s;
    case TTextEncoding::Utf16BE:
      return u"utf-16be"_s;
    default:
      return u"utf-8"_s;
  }
}

}  // namespace

TRequest& TRequest::WithContentType(const QString& value, const QString& charSet) {
  return WithHeader(u"Content-Type"_s, charSet.isEmpty() ? value : value + u"; charset="_s + charSet);
}

TRequest& TRequest::WithHeader(const QString& name, const QString& value) {
  FHeaders.SetValue(name, value);
  return *this;
}

TRequest& TRequest::WithBody(const QString& value, TTextEncoding encoding) {
  return WithBody(MemoryStream(EncodeText(value, encoding)), encoding);
}

TRequest& TRequest::WithBody(std::shared_ptr<QIODevice> value, std::optional<TTextEncoding> encoding) {
  FContent = std::move(value);
  FEncoding = encoding;
  return *this;
}

TRequest& TRequest::AddUrlSegment(const QString& name, const QString& value) {
  FUrlSegments.SetValue(name, value);
  return *this;
}

TRequest& TRequest::WithParameter(const QString& name, const QString& value) {
  FRequestParams.SetValue(name, value);
  if (value.isEmpty()) FURI.SetQueryString(SetQueryParameters(FURI.GetQueryString(), {{name, value}}));
  return *this;
}

TRequest& TRequest::WithFile(const QString& filePath, const QString& fieldName, const QString& contentType) {
  FFiles.push_back({fieldName.isEmpty() ? ExtractFileName(filePath) : fieldName, filePath, contentType});
  return *this;
}

TRequest& TRequest::ForceFormData(bool value) {
  FForceFormData = value;
  return *this;
}

TRequest& TRequest::WillSaveAsFile(const QString& fileName) {
  FSaveAsFile = fileName;
  return *this;
}

TRequest& TRequest::WillFollowRedirects() {
  FFollowRedirects = true;
  return *this;
}

TRequest& TRequest::WillNotFollowRedirects() {
  FFollowRedirects = false;
  return *this;
}

void TRequest::SetResource(const QString& value) {
  FURI.SetPath(value.startsWith(u'/') ? value.mid(1) : value);
}

QByteArray TRequest::GetTarget() const {
  QString path = GetResource();
  for (const TNameValue& segment : FUrlSegments) {
    const QString value = QString::fromLatin1(QUrl::toPercentEncoding(segment.Value));
    path.replace(u'{' + segment.Name + u'}', value, Qt::CaseInsensitive);
  }
  const QString query =
      SetQueryParameters(FURI.GetQueryString(), HasFormBody() ? TNameValues() : FRequestParams);
  if (!query.isEmpty()) path += (path.contains(u'?') ? u'&' : u'?') + query;
  return EncodeForUrl(path);
}

QString TRequest::GetContentType() const {
  return HasFormBody() && !FFormContentType.isEmpty() ? FFormContentType : FHeaders.GetValue(u"Content-Type");
}

std::shared_ptr<QIODevice> TRequest::GetBody() {
  FFormContentType.clear();
  if (FHttpMethod == THttpMethod::GET) return nullptr;
  if (FContent) {
    Rewind(*FContent);
    return FContent;
  }
  if (!FFiles.empty() || FForceFormData) return BuildFormWithFiles();
  return FRequestParams.empty() ? nullptr : BuildForm();
}

std::shared_ptr<QIODevice> TRequest::BuildFormWithFiles() {
  TMultipartFormData form;
  for (const TNameValue& parameter : FRequestParams) form.AddField(parameter.Name, parameter.Value);
  for (const TFormFile& file : FFiles) form.AddFile(file.FieldName, file.Path, file.ContentType);
  FFormContentType = form.GetContentType();
  FEncoding.reset();
  return form.Generate();
}

std::shared_ptr<QIODevice> TRequest::BuildForm() {
  FFormContentType = u"application/x-www-form-urlencoded"_s;
  FEncoding = TTextEncoding::Utf8;
  return MemoryStream(SetQueryParameters({}, FRequestParams).toLatin1());
}

qint64 TRequest::GetContentLength() {
  const std::shared_ptr<QIODevice> body = GetBody();
  return body ? body->size() : 0;
}

QString TRequest::GetCharSet() const { return FEncoding ? CharSetName(*FEncoding) : QString(); }

}  // namespace Tarvo::Http
