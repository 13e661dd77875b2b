#include "Http/Common.h"

#include <algorithm>

#include <QUrl>

#include "Utils/Enums.h"
#include "Utils/Text.h"

namespace Tarvo::Http {

namespace {

struct TErrorText {
  quint32 Code;
  QStringView Text;
};

constexpr TErrorText ErrorTexts[] = {
    {12001, u"Out of handles."},
    {12002, u"Timeout."},
    {12004, u"Internal error."},
    {12005, u"Invalid url."},
    {12006, u"Unrecognized scheme."},
    {12007, u"Name not resolved."},
    {12009, u"Invalid option."},
    {12011, u"Option not settable."},
    {12012, u"Shutdown."},
    {12015, u"Login failure."},
    {12017, u"Operation cancelled."},
    {12018, u"Incorrect handle type."},
    {12019, u"Incorrect handle state."},
    {12029, u"Cannot connect."},
    {12030, u"Connection error."},
    {12032, u"Resend Request."},
    {12037, u"A required certificate is not within its validity period."},
    {12038, u"A certificate CN name does not match the passed value."},
    {12044, u"The server requires SSL client Authentication."},
    {12045,
     u"A certificate chain was processed, but terminated in a root certificate that is not trusted by the "
     u"trust provider."},
    {12057, u"Certificate revocation cannot be checked because the revocation server was offline."},
    {12100, u"Cannot call before open."},
    {12101, u"Cannot call before send."},
    {12102, u"Cannot call after send."},
    {12103, u"Cannot call after open."},
    {12150, u"Header not found."},
    {12152, u"Invalid server response."},
    {12153, u"Invalid header"},
    {12154, u"Invalid query request."},
    {12155, u"Header already exists"},
    {12156, u"Redirect failed."},
    {12157, u"An error occurred with a secure channel."},
    {12166, u"An error occurred executing the script code in the Proxy Auto-Configuration (PAC) file."},
    {12167, u"The PAC file cannot be downloaded."},
    {12169, u"Invalid certificate."},
    {12170, u"A certificate has been revoked"},
    {12172, u"Not Initialized."},
    {12175,
     u"One or more errors were found in the Secure Sockets Layer (SSL) certificate sent by the server."},
    {12178, u"A proxy for the specified URL cannot be located."},
    {12179, u"A certificate is not valid for the requested usage"},
    {12180, u"a proxy for the specified URL cannot be located."},
    {12181, u"A larger number of headers were present in a response than WinHTTP could receive."},
    {12182, u"The size of headers received exceeds the limit for the request handle"},
    {12183, u"An overflow condition is encountered in the course of parsing chunked encoding."},
    {12184, u"An incoming response exceeds an internal WinHTTP size limit."},
    {12185,
     u"The context for the SSL client certificate does not have a private key associated with it. The client "
     u"certificate may have been imported to the computer without the private key."},
    {12186,
     u"The application does not have the required privileges to access the private key associated with the "
     u"client certificate."},
    {0x8000FFFF, u"Unexpected value"},
};

}  // namespace

EHttpClientException::EHttpClientException(quint32 errorCode, const QString& prefix)
    : EHttpClientException(ClientErrorToString(prefix, errorCode), errorCode) {}

QString ClientErrorToString(const QString& prefix, quint32 code) {
  const auto* found = std::ranges::find(ErrorTexts, code, &TErrorText::Code);
  if (found != std::end(ErrorTexts)) return prefix + u": "_s + found->Text.toString();
  const QString digits = UpperAscii(QString::number(code, 16)).rightJustified(8, u'0');
  return prefix + u": Unknown Error 0x"_s + digits;
}

QString HttpMethodToString(THttpMethod method) { return EnumName(method); }

QString UrlEncode(const QString& text) {
  return QString::fromLatin1(QUrl::toPercentEncoding(text).replace("%20", "+"));
}

void TNameValues::push_back(const TNameValue& item) {
  FPlaces.try_emplace(item.Name, FItems.size());
  FItems.push_back(item);
}

QString TNameValues::GetValue(QStringView name) const {
  const size_t* place = FindName(FPlaces, name);
  return place ? FItems[*place].Value : QString();
}

void TNameValues::SetValue(const QString& name, const QString& value) {
  const size_t* place = FindName(FPlaces, name);
  if (!value.isEmpty()) {
    if (place)
      FItems[*place] = {name, value};
    else
      push_back({name, value});
  } else if (place) {
    std::vector<TNameValue> items = std::move(FItems);
    items.erase(items.begin() + qsizetype(*place));
    *this = {};
    for (const TNameValue& item : items) push_back(item);
  }
}

std::shared_ptr<QBuffer> MemoryStream(const QByteArray& content) {
  const auto stream = std::make_shared<QBuffer>();
  stream->setData(content);
  stream->open(QIODevice::ReadWrite);
  return stream;
}

void Rewind(QIODevice& stream) {
  if (!stream.seek(0)) throw EException(u"The stream cannot be read from its beginning"_s);
}

}  // namespace Tarvo::Http
