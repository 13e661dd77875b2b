// URIs taken apart and put together again.
//
//   https://user:password@host:8443/some/path?name=value&other=1#fragment
#pragma once

#include <optional>
#include <vector>

#include <QString>

#include "Http/Common.h"

namespace Tarvo::Http {

using TQueryParam = TNameValue;

// The parts of a URI, as written: nothing is encoded or decoded. One with a host always has an authority
// ("//"). Drive paths and UNC paths are URIs of the scheme "file".
class TUri {
 public:
  const QString& GetOriginal() const { return FOriginal; }  // the text that was parsed
  const QString& GetScheme() const { return FScheme; }
  const QString& GetUsername() const { return FUsername; }
  const QString& GetPassword() const { return FPassword; }
  const QString& GetHost() const { return FHost; }  // an IPv6 address stands in its brackets
  int GetPort() const { return FPort; }             // -1 when neither the text nor the scheme gives one
  const QString& GetPath() const { return FPath; }  // without the first "/"
  const QString& GetQueryString() const { return FQuery; }
  std::vector<TQueryParam> GetQueryParams() const;
  const QString& GetFragment() const { return FFragment; }

  void SetScheme(const QString& value) { FScheme = value; }
  void SetUsername(const QString& value) { FUsername = value; }
  void SetPassword(const QString& value) { FPassword = value; }
  void SetHost(const QString& value) { FHost = value; }
  void SetPort(int value) { FPort = value; }
  void SetPath(const QString& value) { FPath = value; }
  void SetQueryString(const QString& value) { FQuery = value; }
  void SetQueryParams(const std::vector<TQueryParam>& value);
  void SetFragment(const QString& value) { FFragment = value; }

  bool GetHasAuthority() const { return FHasAuthority || !FHost.isEmpty(); }
  bool GetIsEmpty() const { return FScheme.isEmpty(); }
  bool GetIsFile() const { return FScheme == u"file"; }
  bool GetIsUnc() const { return GetIsFile() && !FHost.isEmpty(); }

  QString GetAbsoluteUri() const;
  QString ToString() const { return GetAbsoluteUri(); }
  QString GetAbsolutePath() const { return u'/' + FPath; }
  QString GetLocalPath() const;      // of a file: the drive path, UNC path or path of this system
  QString GetPathAndQuery() const;   // with the fragment
  QString GetBaseUriString() const;  // scheme, host and port

  // Both raise "Invalid baseuri : ..." and then change nothing.
  void SetBaseUriString(const QString& value);
  void SetPathAndQuery(const QString& value);

  // -1 when the scheme, in lower case, is neither "http" nor "https".
  static int GetDefaultPortForScheme(QStringView scheme);

 private:
  friend class TUriFactory;

  QString GetQueryAndFragment() const;
  QString GetPortSuffix() const;

  QString FOriginal, FScheme, FUsername, FPassword, FHost;
  int FPort = 0;
  QString FPath, FQuery, FFragment;
  bool FHasAuthority = false;
};

// The base is what GetBaseUriString gives; the "/" behind it may be left out.
QString JoinUri(const QString& base, const QString& pathAndQuery);

class TUriFactory {
 public:
  static TUri Parse(const QString& uriString);
  // Blanks around the text do not count here.
  static std::optional<TUri> TryParse(const QString& uriString);
  static std::optional<TUri> TryParseWithError(const QString& uriString, QString& error);
};

}  // namespace Tarvo::Http
