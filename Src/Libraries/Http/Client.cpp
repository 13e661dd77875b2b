#include "Http/Client.h"

#include <curl/curl.h>

#include "Http/Exchange.h"

namespace Tarvo::Http {

namespace {

// Held while a client sends.
class TSending {
 public:
  explicit TSending(std::atomic<bool>& isSending) : FIsSending(isSending) {
    if (isSending.exchange(true)) throw EException(u"A request is in progress.. winhttp is not reentrant!"_s);
  }
  ~TSending() { FIsSending = false; }

 private:
  std::atomic<bool>& FIsSending;
};

}  // namespace

THttpClient::THttpClient(const TUri& uri) : FUri(uri), FSession(curl_multi_init(), curl_multi_cleanup) {}

TRequest THttpClient::CreateRequest(const QString& resource) const {
  if (resource.isEmpty()) return CreateRequest(FUri);
  QString error;
  const auto uri = TUriFactory::TryParseWithError(JoinUri(GetBaseUri(), resource), error);
  if (!uri) throw EArgumentException(u"Invalid Uri : "_s + error);
  return CreateRequest(*uri);
}

TRequest THttpClient::CreateRequest(const TUri& uri) const {
  TRequest request(uri);
  request.SetConnectionTimeout(FConnectionTimeout);
  request.SetSendTimeout(FSendTimeout);
  request.SetResponseTimeout(FResponseTimeout);
  return request;
}

std::shared_ptr<THttpResponse> THttpClient::Get(TRequest& request, const ICancellationToken* token) {
  return SendWith(THttpMethod::GET, request, token);
}

std::shared_ptr<THttpResponse> THttpClient::Post(TRequest& request, const ICancellationToken* token) {
  return SendWith(THttpMethod::POST, request, token);
}

std::shared_ptr<THttpResponse> THttpClient::Put(TRequest& request, const ICancellationToken* token) {
  return SendWith(THttpMethod::PUT, request, token);
}

std::shared_ptr<THttpResponse> THttpClient::Patch(TRequest& request, const ICancellationToken* token) {
  return SendWith(THttpMethod::PATCH, request, token);
}

std::shared_ptr<THttpResponse> THttpClient::Delete(TRequest& request, const ICancellationToken* token) {
  return SendWith(THttpMethod::DELETE, request, token);
}

std::shared_ptr<THttpResponse> THttpClient::SendWith(THttpMethod method, TRequest& request,
                                                     const ICancellationToken* token) {
  request.SetHttpMethod(method);
  return Send(request, token);
}

std::shared_ptr<THttpResponse> THttpClient::Send(TRequest& request, const ICancellationToken* token) {
  const TSending sending(FIsSending);
  return TExchange(*this, FSession.get(), request, token).Run();
}

void THttpClient::UseSerializer(const TUseSerializerFunc&) {
  throw EException(u"Serialization not implemented yet"_s);
}

void THttpClient::UseSerializer(const std::shared_ptr<IRestSerializer>&) {
  throw EException(u"Serialization not implemented yet"_s);
}

std::shared_ptr<THttpClient> THttpClientFactory::CreateClient(const QString& uri) {
  QString error;
  const auto parsed = TUriFactory::TryParseWithError(uri, error);
  if (!parsed) throw EArgumentException(u"Invalid Uri : "_s + error);
  return CreateClient(*parsed);
}

std::shared_ptr<THttpClient> THttpClientFactory::CreateClient(const TUri& uri) {
  const auto client = std::make_shared<THttpClient>(uri);
  client->SetConnectionTimeout(FDefaultConnectionTimeout);
  client->SetSendTimeout(FDefaultSendTimeout);
  client->SetResponseTimeout(FDefaultResponseTimeout);
  return client;
}

}  // namespace Tarvo::Http
