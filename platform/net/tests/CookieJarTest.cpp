#include "platform/net/CookieJar.h"

#include <gtest/gtest.h>

#include "base/Wait.h"
#include "base/net/HttpServer.h"

namespace platform {
namespace {

QNetworkCookie cookie(const char* name, const char* value, const char* domain) {
  QNetworkCookie result(name, value);
  result.setDomain(domain);
  result.setPath("/");
  return result;
}

TEST(CookieJar, SendsWhatFitsAndReplacesWhatIsTheSame) {
  CookieJar jar;
  jar.set(cookie("uin", "o1", ".zelvar.test"));
  jar.set(cookie("uin", "o2", ".zelvar.test"));
  jar.set(cookie("skey", "s", "www.zelvar.test"));
  QNetworkCookie secure = cookie("safe", "1", ".zelvar.test");
  secure.setSecure(true);
  jar.set(secure);
  const struct {
    const char* url;
    const char* header;
  } cases[] = {
      {"http://zelvar.test/", "uin=o2"},
      {"http://www.zelvar.test", "uin=o2; skey=s"},
      {"https://a.www.zelvar.test/x", "uin=o2; safe=1"},
      {"http://evilzelvar.test/", ""},
  };
  for (const auto& [url, header] : cases) EXPECT_EQ(jar.headerFor(QUrl(url)), header) << url;
  jar.remove(cookie("uin", "", ".zelvar.test"));
  EXPECT_EQ(jar.all().size(), 2);
}

TEST(CookieJar, AnswersSetCookiesOfTheirOwnHostOnly) {
  CookieJar jar;
  const QUrl url("http://www.zelvar.test/login/page");
  jar.take({{"set-cookie", "a=1"},
            {"Set-Cookie", "b=2; Domain=zelvar.test; Path=/"},
            {"Set-Cookie", "c=3; Domain=other.test"},
            {"Set-Cookie", "d=4; Domain=test"}},
           url);
  EXPECT_EQ(jar.headerFor(url), "a=1; b=2");
  EXPECT_EQ(jar.headerFor(QUrl("http://www.zelvar.test/")), "b=2") << "the path is the page's";
  jar.take({{"Set-Cookie", "a=; Expires=Thu, 01 Jan 1970 00:00:00 GMT"}}, url);
  EXPECT_EQ(jar.headerFor(url), "b=2");
}

TEST(CookieJar, RequestsCarryThemUnlessTheyBringTheirOwn) {
  const base::HttpServer server([](const base::HttpRequest& request, base::Connection&) {
    return base::HttpResponse{200, {{"Set-Cookie", "seen=yes"}}, request.header("Cookie")};
  });
  const HttpClient client;
  const auto fetch = [&](const HttpHeaders& headers) {
    HttpRequest request;
    request.url = QString::fromStdString(server.url("/"));
    request.headers = headers;
    QByteArray body;
    Queue(QStringLiteral("worker")).sync([&] { body = client.fetchAndWait(request).first.body; });
    return body;
  };
  for (const QNetworkCookie& old : CookieJar::shared()->all()) CookieJar::shared()->remove(old);
  EXPECT_EQ(fetch({}), "");
  EXPECT_EQ(fetch({}), "seen=yes");
  EXPECT_EQ(fetch({{"cookie", "own=1"}}), "own=1");
}

TEST(CookieJar, EveryHopOfARedirectSetsAndGetsItsOwn) {
  const base::HttpServer server([](const base::HttpRequest& request, base::Connection&) {
    if (request.path() != "/start") return base::HttpResponse{200, {}, request.header("Cookie")};
    return base::HttpResponse{
        302, {{"Set-Cookie", "session=1; Path=/page"}, {"Location", "/page"}}, ""};
  });
  const auto& jar = CookieJar::shared();
  for (const QNetworkCookie& old : jar->all()) jar->remove(old);
  HttpRequest request;
  request.url = QString::fromStdString(server.url("/start"));
  jar->take({{"Set-Cookie", "first=1; Path=/start"}}, QUrl(request.url));
  Queue(QStringLiteral("worker")).sync([&] {
    EXPECT_EQ(HttpClient().fetchAndWait(request).first.body, "session=1");
  });
}

TEST(CookieJar, ALateAnswerToTheLastUserSetsNoneForTheNext) {
  const base::Signal asked;
  const base::Signal replaced;
  const base::HttpServer server([&](const base::HttpRequest&, base::Connection&) {
    asked.raise();
    replaced.wait();
    return base::HttpResponse{200, {{"Set-Cookie", "user=last"}}, ""};
  });
  const base::Signal ended;
  HttpClient().fetch(
      {.url = QString::fromStdString(server.url("/"))},
      [&](const HttpResponse&, const Error&) { ended.raise(); }, Queue::global());
  asked.wait();
  CookieJar::replaceShared();
  replaced.raise();
  ended.wait();
  EXPECT_TRUE(CookieJar::shared()->all().isEmpty());
}

}  // namespace
}  // namespace platform
