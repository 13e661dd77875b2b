// What the client, its requests and its responses share.
#pragma once

#include <memory>
#include <vector>

#include <QBuffer>
#include <QString>

#include "Utils/Exceptions.h"
#include "Utils/NameMap.h"

namespace Tarvo::Http {

enum class THttpMethod { GET, POST, PUT, PATCH, DELETE };

enum class THttpAuthType { None, Basic, NegotiateOrNtlm };

// The codes that the client itself raises; ClientErrorToString knows some more.
namespace ClientError {
enum : quint32 {
  InvalidParameter = 87,
  BufferTooSmall = 122,
  Timeout = 12002,
  InternalError = 12004,
  InvalidUrl = 12005,
  UnrecognizedScheme = 12006,
  NameNotResolved = 12007,
  LoginFailure = 12015,
  OperationCancelled = 12017,
  IncorrectHandleType = 12018,
  CannotConnect = 12029,
  ConnectionError = 12030,
  CertificateDateInvalid = 12037,
  CertificateNameInvalid = 12038,
  ClientCertificateNeeded = 12044,
  CertificateAuthorityInvalid = 12045,
  RevocationCheckFailed = 12057,
  InvalidServerResponse = 12152,
  InvalidHeader = 12153,
  RedirectFailed = 12156,
  SecureChannelError = 12157,
  CertificateRevoked = 12170,
  SecureFailure = 12175,
  CertificateWrongUsage = 12179,
  HeadersTooLarge = 12182,
};
}  // namespace ClientError

// A request that got no answer.
class EHttpClientException : public EException {
 public:
  EHttpClientException(const QString& message, quint32 errorCode) : EException(message), FError(errorCode) {}
  explicit EHttpClientException(quint32 errorCode, const QString& prefix = {});  // with the text of the code

  quint32 GetErrorCode() const { return FError; }

 private:
  quint32 FError;
};

// "prefix: text of the code"
QString ClientErrorToString(const QString& prefix, quint32 code);

QString HttpMethodToString(THttpMethod method);  // as it is sent

// For a form or a query: a blank becomes "+".
QString UrlEncode(const QString& text);

struct TNameValue {
  QString Name;
  QString Value;

  bool operator==(const TNameValue&) const = default;
};

// Headers or parameters in the order in which they came. Names are found without regard to letter case.
class TNameValues {
 public:
  TNameValues() = default;
  TNameValues(std::initializer_list<TNameValue> items) {
    for (const TNameValue& item : items) push_back(item);
  }

  auto begin() const { return FItems.begin(); }
  auto end() const { return FItems.end(); }
  bool empty() const { return FItems.empty(); }
  size_t size() const { return FItems.size(); }
  bool operator==(const TNameValues& other) const { return FItems == other.FItems; }

  void push_back(const TNameValue& item);    // behind others of its name
  QString GetValue(QStringView name) const;  // the first one of the name; empty when there is none
  // Replaces the name as well as the value. An empty value removes them.
  void SetValue(const QString& name, const QString& value);

 private:
  std::vector<TNameValue> FItems;
  TNameMap<size_t> FPlaces;  // of the first item of each name
};

// Open for reading and writing, at its beginning.
std::shared_ptr<QBuffer> MemoryStream(const QByteArray& content = {});

void Rewind(QIODevice& stream);  // raises when the stream is closed or has no beginning to return to

}  // namespace Tarvo::Http
