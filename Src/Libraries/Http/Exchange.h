// The way of a request to its final answer.
#pragma once

#include <memory>
#include <optional>

#include "Http/Client.h"
#include "Http/Transfer.h"

namespace Tarvo::Http {

// Follows redirects and answers the challenges of the server and of the proxy, each scheme once. What is
// meant for the client's own server (its login, some headers) is sent to no other.
class TExchange {
 public:
  TExchange(const THttpClient& client, CURLM* connections, TRequest& request,
            const ICancellationToken* token);

  std::shared_ptr<THttpResponse> Run();

 private:
  enum class TNextStep { Finish, FollowRedirect, LogInToServer, LogInToProxy };

  // Where a request goes.
  struct TTarget {
    QByteArray Url, Scheme, Host, Port;

    bool IsHttp() const;
    bool HasServerOf(const TTarget& other) const;
  };

  // The schemes of a login, as libcurl numbers them: those tried so far, and the last of them.
  struct TLogin {
    long Tried = 0;
    long Scheme = 0;

    // Takes the best scheme that is offered and was not tried. Raises when there is none.
    void Continue(long offered, const QString& userName);
  };

  static std::optional<TTarget> FindTarget(const QByteArray& url, const QByteArray& base = {});
  static TTarget GetFirstTarget(TUri uri, const QByteArray& resource);

  void Send();
  void SetUpContent();
  void SetUpHeaders();
  void SetUpSecurity();
  void SetUpProxy();
  void SetUpLogins();

  TNextStep GetNextStep() const;
  void FollowRedirect();
  void LogInToServer();
  void LogInToProxy();

  const THttpClient& FClient;
  CURLM* FConnections;
  TRequest& FRequest;
  TTransferLimits FLimits;

  THttpMethod FMethod;
  std::shared_ptr<QIODevice> FBody;
  const TTarget FOwnTarget;
  TTarget FTarget;
  int FRedirects = 0;
  TLogin FServerLogin, FProxyLogin;

  std::unique_ptr<TTransfer> FTransfer;  // the latest one
  std::shared_ptr<THttpResponse> FResponse;
};

}  // namespace Tarvo::Http
