// What is sent and received, without a server.
#include <QBuffer>
#include <QDir>
#include <QTemporaryDir>

#include "Http/MultipartFormData.h"
#include "Http/Request.h"
#include "Http/Response.h"
#include "Support.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Streams.h"

namespace Tarvo::Http {
namespace {

TRequest RequestFor(const QString& uri, THttpMethod method = THttpMethod::GET) {
  TRequest request(TUriFactory::Parse(uri));
  request.SetHttpMethod(method);
  return request;
}

QByteArray BodyOf(TRequest& request) {
  const std::shared_ptr<QIODevice> body = request.GetBody();
  return body ? ReadBytes(*body) : "none";
}

TEST(Http, HasTextsForCodes) {
  EXPECT_EQ(UrlEncode(u"a b-._~/*é"_s), u"a+b-._~%2F%2A%C3%A9"_s);
  EXPECT_EQ(HttpMethodToString(THttpMethod::PATCH), u"PATCH"_s);
  EXPECT_EQ(ClientErrorToString(u"Oops"_s, 12029), u"Oops: Cannot connect."_s);
  EXPECT_EQ(ClientErrorToString({}, 0x8000FFFF), u": Unexpected value"_s);
  EXPECT_EQ(ClientErrorToString({}, 0xABC), u": Unknown Error 0x00000ABC"_s);
}

TEST(Request, SendsAQueryAsItStands) {
  for (const QString& target :
       {u"/x?wsdl"_s, u"/x?a=1&a=2"_s, u"/x?a=b%20c"_s, u"/x?t=x=="_s, u"/x?&&a[]=/?:@"_s}) {
    for (const auto method : {THttpMethod::GET, THttpMethod::POST}) {
      TRequest request = RequestFor(u"http://h"_s + target, method);
      EXPECT_EQ(request.GetTarget(), target.toUtf8());
      EXPECT_EQ(BodyOf(request), "none");
    }
  }
  EXPECT_EQ(RequestFor(u"http://h/a é%41%?b c=\"100%\"#f"_s).GetTarget(),
            "/a%20%C3%A9%41%25?b%20c=%22100%25%22");
}

TEST(Request, PutsParametersIntoTheQueryOrTheForm) {
  const QString uri = u"http://h/x?a=1&B=2&a=3"_s;
  TRequest request = RequestFor(uri).WithParameter(u"a"_s, u"é&"_s).WithParameter(u"c d"_s, u"x"_s);
  EXPECT_EQ(request.GetTarget(), "/x?a=%C3%A9%26&B=2&c+d=x");

  request.SetHttpMethod(THttpMethod::POST);
  EXPECT_EQ(request.GetTarget(), "/x?a=1&B=2&a=3");
  EXPECT_EQ(BodyOf(request), "a=%C3%A9%26&c+d=x");
  EXPECT_EQ(request.GetContentType(), u"application/x-www-form-urlencoded"_s);
  EXPECT_EQ(request.GetCharSet(), u"utf-8"_s);

  request.WithParameter(u"A"_s, u"9"_s).WithParameter(u"b"_s, {});
  EXPECT_EQ(BodyOf(request), "A=9&c+d=x");
  request.WithBody(u"é"_s, TTextEncoding::Utf16LE);
  EXPECT_EQ(request.GetTarget(), "/x?A=9&c+d=x");
  EXPECT_EQ(BodyOf(request), QByteArray("\xE9\0", 2));
  EXPECT_EQ(request.GetContentLength(), 2);
  EXPECT_EQ(request.GetContentType(), QString());
}

TEST(Request, FillsPlaceholdersOfThePath) {
  TRequest request =
      RequestFor(u"http://h/{ID}/{id}/{other}"_s, THttpMethod::POST).AddUrlSegment(u"id"_s, u"a/b ?é"_s);
  EXPECT_EQ(request.GetTarget(), "/a%2Fb%20%3F%C3%A9/a%2Fb%20%3F%C3%A9/%7Bother%7D");
  request.SetResource(u"/{id}"_s);
  EXPECT_EQ(request.GetResource(), u"/{id}"_s);
}

TEST(Request, KeepsTheLatestHeader) {
  TRequest request = RequestFor(u"http://h"_s).WithAccept(u"x"_s).WithHeader(u"ACCEPT"_s, u"y"_s);
  request.WithContentType(u"text/plain"_s, u"utf-8"_s).WithAcceptLanguage(u"en"_s).WithAcceptLanguage({});
  EXPECT_EQ(request.GetHeaders(),
            (TNameValues{{u"ACCEPT"_s, u"y"_s}, {u"Content-Type"_s, u"text/plain; charset=utf-8"_s}}));
}

TEST(Multipart, HoldsFieldsAndFiles) {
  const QTemporaryDir folder;
  const QString path = folder.filePath(u"a\"=b,.PDF"_s);
  ReplaceFile(path, "content\r\n");
  TRequest request = RequestFor(u"http://h"_s, THttpMethod::POST);
  request.WithFile(path).WithFile(path, u"f\r\n"_s, u"text/x"_s).WithParameter(u"p"_s, u"é"_s);
  const QByteArray body = BodyOf(request);
  const QByteArray boundary = request.GetContentType().section(u"boundary="_s, 1).toLatin1();
  EXPECT_EQ(boundary.size(), 54);
  EXPECT_EQ(request.GetContentType(), u"multipart/form-data; boundary="_s + QString::fromLatin1(boundary));
  EXPECT_EQ(QByteArray(body).replace(boundary, "B"),
            "--B\r\nContent-Disposition: form-data; name=\"p\"\r\n\r\n\xC3\xA9\r\n"
            "--B\r\nContent-Disposition: form-data; name=\"a%22=b,.PDF\"; filename=\"a%22=b,.PDF\"\r\n"
            "Content-Type: application/pdf\r\n\r\ncontent\r\n\r\n"
            "--B\r\nContent-Disposition: form-data; name=\"f%0D%0A\"; filename=\"a%22=b,.PDF\"\r\n"
            "Content-Type: text/x\r\n\r\ncontent\r\n\r\n"
            "--B--\r\n");

  TMultipartFormData form;
  EXPECT_NE(form.GetBoundary().toLatin1(), boundary);
  EXPECT_EQ(MessageOf([&] { form.AddFile(u"f"_s, u"/no/file"_s); }), u"File not found: /no/file"_s);
  EXPECT_EQ(ReadBytes(*form.Generate()), "\r\n--" + form.GetBoundary().toLatin1() + "--\r\n");
  EXPECT_THROW(form.AddField(u"a"_s, u"b"_s), EAssertionFailed);
}

TEST(Multipart, FindsContentTypes) {
  const std::pair<QString, QByteArray> cases[] = {
      {u"a.jpg"_s, "image/jpeg"},      {u"a.b.zip"_s, "application/zip"},
      {u"a.jfi"_s, "image/jpeg"},      {u"a.json"_s, "application/json"},
      {u"a.htm"_s, "text/html"},       {u"Makefile"_s, "application/octet-stream"},
      {{}, "application/octet-stream"}};
  for (const auto& [name, type] : cases) {
    TMultipartFormData form;
    QBuffer stream;
    stream.open(QIODevice::ReadOnly);
    form.AddStream(u"f"_s, stream, {}, name);
    EXPECT_THAT(ReadBytes(*form.Generate()).toStdString(),
                testing::HasSubstr(("Content-Type: " + type + "\r\n").toStdString()));
  }
}

TEST(Response, KnowsTheReasonOfAFailure) {
  THttpResponse response;
  const std::pair<int, QString> cases[] = {
      {200, {}}, {299, {}}, {302, u"Moved Temporarily"_s}, {404, u"Not Found"_s}, {499, u"Unknown error."_s}};
  for (const auto& [status, message] : cases) {
    response.SetStatusCode(status);
    EXPECT_EQ(response.GetErrorMessage(), message);
  }
}

TEST(Response, TakesNoFolderFromTheServer) {
  const std::pair<QString, QString> cases[] = {
      {u"attachment; filename=report.txt"_s, u"report.txt"_s},
      {uR"(attachment; size=1; FILENAME="my \"big\" report; 1.txt")"_s, uR"(my "big" report; 1.txt)"_s},
      {u"attachment; filename=\"../../etc/passwd\""_s, u"passwd"_s},
      {uR"(attachment; filename="C:\x\y.txt")"_s, u"y.txt"_s},
      {u"attachment; filename=a/.."_s, {}},
      {u"attachment; filename=."_s, {}},
      {u"attachment"_s, {}},
  };
  for (const auto& [header, name] : cases) {
    const TContentDisposition disposition(header);
    EXPECT_EQ(disposition.GetDispositionType(), u"attachment"_s);
    EXPECT_EQ(disposition.GetFileName(), name);
  }
}

TEST(Response, HoldsABodyInMemory) {
  THttpResponse response;
  response.SetMaxResponseSize(10);
  response.WriteBuffer("123456789\xC3", 10);
  EXPECT_EQ(MessageOf([&] { response.WriteBuffer("\xA9", 1); }),
            u"Response size exceeds maximum allowed size"_s);
  response.SetMaxResponseSize(0);
  response.WriteBuffer("\xA9", 1);
  response.FinalizeContent();
  EXPECT_EQ(response.GetResponse(), u"123456789é"_s);
  EXPECT_EQ(response.GetContentLength(), 11);
  EXPECT_EQ(ReadBytes(*response.GetResponseStream()).size(), 11);

  const QTemporaryDir folder;
  const QString into = folder.filePath(u"new/er"_s);
  EXPECT_EQ(MessageOf([&] { response.SaveTo(into); }),
            u"Filename parameter is empty and content-disposition header did not provide a filename"_s);
  response.SetHeaders(
      {{u"x"_s, u"1"_s}, {u"content-disposition"_s, u"attachment; filename=/a/b"_s}, {u"X"_s, u"2"_s}});
  EXPECT_EQ(response.GetHeaders().size(), 3u);
  EXPECT_FALSE(response.GetIsStringResponse());
  EXPECT_EQ(response.GetResponse(), QString());
  EXPECT_EQ(response.GetFileName(), u"b"_s);
  response.SaveTo(into);
  EXPECT_EQ(ReadFile(into + u"/b"_s).size(), 11);
}

TEST(Response, ReplacesAFileWhenItIsComplete) {
  const QTemporaryDir folder;
  const QString path = folder.filePath(u"new/file"_s);
  {
    THttpResponse response(path);
    response.WriteBuffer("old", 3);
    EXPECT_FALSE(QFile::exists(path));
    response.FinalizeContent();
  }
  {
    THttpResponse broken(path);
    broken.WriteBuffer("half", 4);
  }
  EXPECT_EQ(ReadFile(path), "old");
  THttpResponse response(path);
  response.WriteBuffer("new", 3);
  response.FinalizeContent();
  EXPECT_EQ(ReadFile(path), "new");
  EXPECT_EQ(response.GetResponseStream(), nullptr);
  EXPECT_EQ(response.GetContentLength(), 0);
  EXPECT_EQ(response.GetFileName(), path);
  response.SaveTo(folder.path(), u"copy"_s);
  EXPECT_EQ(ReadFile(folder.filePath(u"copy"_s)), "new");
  EXPECT_EQ(QDir(folder.filePath(u"new"_s)).entryList(QDir::Files), QStringList{u"file"_s});
}

}  // namespace
}  // namespace Tarvo::Http
