#include "Http/Uri.h"
#include "Support.h"

namespace Tarvo::Http {
namespace {

TEST(Uri, IsTakenApartAndPutTogether) {
  struct TCase {
    QString Text, Scheme, Username, Password, Host;
    int Port;
    QString Path, Query, Fragment, AbsoluteUri, BaseUri;
  };
  const TCase cases[] = {
      {u"http://h/p"_s, u"http"_s, {}, {}, u"h"_s, 80, u"p"_s, {}, {}, u"http://h/p"_s, u"http://h"_s},
      {u"http://h/"_s, u"http"_s, {}, {}, u"h"_s, 80, {}, {}, {}, u"http://h"_s, u"http://h"_s},
      {u"https://me:pw@h:8443/a/b?x=1&y=2#top"_s, u"https"_s, u"me"_s, u"pw"_s, u"h"_s, 8443, u"a/b"_s,
       u"x=1&y=2"_s, u"top"_s, u"https://me:pw@h:8443/a/b?x=1&y=2#top"_s, u"https://h:8443"_s},
      // The letter case of the scheme changes nothing but the port that the URI itself tells.
      {u"HTTPS://h/"_s, u"HTTPS"_s, {}, {}, u"h"_s, -1, {}, {}, {}, u"https://h"_s, u"HTTPS://h"_s},
      {u"HTTPS://h:8443"_s,
       u"HTTPS"_s,
       {},
       {},
       u"h"_s,
       8443,
       {},
       {},
       {},
       u"https://h:8443"_s,
       u"HTTPS://h:8443"_s},
      {u"ftp://h:21/f"_s, u"ftp"_s, {}, {}, u"h"_s, 21, u"f"_s, {}, {}, u"ftp://h/f"_s, u"ftp://h"_s},
      {u"http://[::1]:81/"_s,
       u"http"_s,
       {},
       {},
       u"[::1]"_s,
       81,
       {},
       {},
       {},
       u"http://[::1]:81"_s,
       u"http://[::1]:81"_s},
      {u"http://h?a=1#f"_s,
       u"http"_s,
       {},
       {},
       u"h"_s,
       80,
       {},
       u"a=1"_s,
       u"f"_s,
       u"http://h?a=1#f"_s,
       u"http://h"_s},
      {u"http://h/p?to=/x?y#f?g"_s,
       u"http"_s,
       {},
       {},
       u"h"_s,
       80,
       u"p"_s,
       u"to=/x?y"_s,
       u"f?g"_s,
       u"http://h/p?to=/x?y#f?g"_s,
       u"http://h"_s},
      {u"urn:isbn:12?3"_s, u"urn"_s, {}, {}, {}, -1, u"isbn:12?3"_s, {}, {}, u"urn:isbn:12?3"_s, u"urn://"_s},
  };
  for (const TCase& c : cases) {
    SCOPED_TRACE(c.Text.toStdString());
    const TUri uri = TUriFactory::Parse(c.Text);
    EXPECT_EQ(uri.GetScheme(), c.Scheme);
    EXPECT_EQ(uri.GetUsername(), c.Username);
    EXPECT_EQ(uri.GetPassword(), c.Password);
    EXPECT_EQ(uri.GetHost(), c.Host);
    EXPECT_EQ(uri.GetPort(), c.Port);
    EXPECT_EQ(uri.GetPath(), c.Path);
    EXPECT_EQ(uri.GetQueryString(), c.Query);
    EXPECT_EQ(uri.GetFragment(), c.Fragment);
    EXPECT_EQ(uri.GetAbsoluteUri(), c.AbsoluteUri);
    EXPECT_EQ(uri.GetBaseUriString(), c.BaseUri);
  }
}

TEST(Uri, StandsForAFile) {
  struct TCase {
    QString Text, AbsoluteUri, LocalPath;
    bool IsUnc;
  };
  const TCase cases[] = {
      {uR"(C:\a b\c?#.txt)"_s, u"file:///C:/a b/c?#.txt"_s, uR"(C:\a b\c?#.txt)"_s, false},
      {uR"(\\server\share\f)"_s, u"file://server/share/f"_s, uR"(\\server\share\f)"_s, true},
      {u"file:///home/me/f"_s, u"file:///home/me/f"_s, u"/home/me/f"_s, false},
  };
  for (const TCase& c : cases) {
    const TUri uri = TUriFactory::Parse(c.Text);
    EXPECT_TRUE(uri.GetIsFile());
    EXPECT_EQ(uri.GetIsUnc(), c.IsUnc);
    EXPECT_EQ(uri.GetAbsoluteUri(), c.AbsoluteUri);
    EXPECT_EQ(uri.GetLocalPath(), c.LocalPath);
  }
}

TEST(Uri, FailsWithAReason) {
  const std::pair<QString, QString> cases[] = {
      {{}, u"Empty uri string"_s},
      {u" http://h"_s, u"Uri must start with alpha character [a..z,A..Z]"_s},
      {u"_x:y"_s, u"Non scheme characters found in scheme."_s},
      {u"www.example.com"_s, u"Invalid Uri : www.example.com"_s},
      {u"http://[::1/"_s, u"Missing closing ] for ipv6 address"_s},
      {u"http://h:/"_s, u"Invalid url, found : but no port"_s},
      {u"http://h:80x/"_s, u"Invalid url, found : but no port"_s},
      {u"http://me@/"_s, u"No host segment found"_s},
  };
  for (const auto& [text, message] : cases) {
    EXPECT_EQ(MessageOf([&] { TUriFactory::Parse(text); }), message);
  }
  QString error;
  EXPECT_TRUE(TUriFactory::TryParseWithError(u"\t http://h \n"_s, error));
  EXPECT_FALSE(TUriFactory::TryParseWithError(u"h"_s, error));
  EXPECT_EQ(error, u"Invalid Uri : h"_s);
}

TEST(Uri, ChangesPartByPart) {
  TUri uri = TUriFactory::Parse(u"http://me@h/p?a&b=&c=1=2&&a=3#f"_s);
  using TParams = std::vector<TQueryParam>;
  EXPECT_EQ(uri.GetQueryParams(),
            (TParams{{u"a"_s, {}}, {u"b"_s, {}}, {u"c"_s, u"1=2"_s}, {u"a"_s, u"3"_s}}));
  uri.SetQueryParams({{u"x"_s, u"1"_s}, {u"y"_s, {}}});
  uri.SetBaseUriString(u"https://other:444/ignored"_s);
  EXPECT_EQ(uri.GetAbsoluteUri(), u"https://me@other:444/p?x=1&y=#f"_s);
  for (const QString& text : {u"q/r?z=1#g"_s, u"/q/r?z=1#g"_s}) {
    uri.SetPathAndQuery(text);
    EXPECT_EQ(uri.GetPathAndQuery(), u"/q/r?z=1#g"_s);
  }
  EXPECT_EQ(MessageOf([&] { uri.SetBaseUriString(u"nowhere"_s); }),
            u"Invalid baseuri : Invalid Uri : nowhere"_s);
  EXPECT_EQ(uri.GetAbsoluteUri(), u"https://me@other:444/q/r?z=1#g"_s);

  TUri made;
  EXPECT_TRUE(made.GetIsEmpty());
  made.SetScheme(u"http"_s);
  made.SetHost(u"h"_s);
  made.SetPath(u"p"_s);
  EXPECT_EQ(made.ToString(), u"http://h/p"_s);
}

}  // namespace
}  // namespace Tarvo::Http
