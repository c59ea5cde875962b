#include "platform/net/HttpGateway.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/foundation/Deployment.h"
#include "platform/net/CookieJar.h"
#include "platform/net/NetworkFacts.h"

namespace platform {
namespace {

using ::testing::EndsWith;
using ::testing::HasSubstr;

/// Up to the mark, or up to the end of the connection.
std::string ask(const HttpGateway& gateway, const std::string& target, const std::string& mark,
                const std::string& headers = {}) {
  const auto line = base::Connection::open("127.0.0.1", gateway.port());
  line->write("GET " + target + " HTTP/1.1\r\nProxy-Connection: keep-alive\r\n" + headers + "\r\n");
  std::string response;
  for (std::string more; !response.ends_with(mark) && !(more = line->readSome()).empty();) {
    response += more;
  }
  return response;
}

TEST(HttpGateway, LendsNeitherCookiesNorItsPortToPages) {
  const base::HttpServer origin([](const base::HttpRequest& request, base::Connection&) {
    const std::string leaked = request.header("Cookie") + request.header("Proxy-Connection");
    return base::HttpResponse{
        302, {{"Location", "/"}, {"Set-Cookie", "gate=2"}}, '[' + leaked + ']'};
  });
  const QUrl url(QString::fromStdString(origin.url("/gateway/page")));
  CookieJar::shared()->take({{"Set-Cookie", "gate=1; Path=/gateway/"}}, url);
  HttpGateway gateway;

  const std::string response = ask(gateway, origin.url("/gateway/page"), "]");
  EXPECT_THAT(response, HasSubstr("Set-Cookie: gate=2"));
  EXPECT_THAT(response, EndsWith("\r\n\r\n[]"));
  EXPECT_FALSE(CookieJar::shared()->headerFor(url).contains("gate=2"));
  EXPECT_EQ(ask(gateway, "/page", "]"), "");
}

TEST(HttpGateway, SignsInThePagesOfTheCloudAndNobodyElse) {
  const auto tellCookies = [](const base::HttpRequest& request, base::Connection&) {
    return base::HttpResponse{.body = '[' + request.header("Cookie") + ']'};
  };
  const base::HttpServer cloud(tellCookies);
  const base::HttpServer stranger(tellCookies);
  base::Deployment settings;
  settings.setText("web.origin", cloud.url(""));
  setDeployment(settings);
  HttpGateway::setLogin([](const QUrl& page) { return page.path() == "/own" ? "skey=1" : ""; });
  const HttpGateway gateway;
  const std::string cookie = "\r\nCookie: page=2";
  const struct {
    std::string target;
    std::string from;
    const char* cookies;
  } cases[] = {{cloud.url("/own"), "none" + cookie, "[skey=1; page=2]"},
               {cloud.url("/own"), "same-origin", "[skey=1]"},
               {cloud.url("/other"), "none" + cookie, "[page=2]"},
               {stranger.url("/own"), "none", "[]"}};
  for (const auto& [target, from, cookies] : cases) {
    EXPECT_THAT(ask(gateway, target, "]", "Sec-Fetch-Site: " + from + "\r\n"), EndsWith(cookies))
        << target << ' ' << from;
  }
  HttpGateway::setLogin({});
  setDeployment({});
}

TEST(HttpGateway, APageFromElsewhereGetsNothingFromTheCloud) {
  const auto greet = [](const base::HttpRequest&, base::Connection&) {
    return base::HttpResponse{.body = "hello"};
  };
  const base::HttpServer cloud(greet);
  const base::HttpServer other(greet);
  base::Deployment settings;
  settings.setText("web.origin", cloud.url(""));
  setDeployment(settings);
  const HttpGateway gateway;
  const std::string byName = "http://localhost:" + std::to_string(cloud.port()) + '/';
  const struct {
    const char* who;
    std::string target;
    std::string headers;
    bool isServed;
  } cases[] = {
      {"the client", cloud.url("/"), "Sec-Fetch-Site: none\r\n", true},
      {"the cloud's own page", cloud.url("/"), "Sec-Fetch-Site: same-origin\r\n", true},
      {"a person", cloud.url("/"),
       "Sec-Fetch-Site: cross-site\r\nSec-Fetch-User: ?1\r\nSec-Fetch-Dest: document\r\n", true},
      {"a script that goes there", cloud.url("/"),
       "Sec-Fetch-Site: cross-site\r\nSec-Fetch-Dest: document\r\n", false},
      {"a frame that opens with a link", cloud.url("/"),
       "Sec-Fetch-Site: cross-site\r\nSec-Fetch-User: ?1\r\nSec-Fetch-Dest: iframe\r\n", false},
      {"another program's page", cloud.url("/"), "Sec-Fetch-Site: same-site\r\n", false},
      {"a page that has named this machine", byName, "", false},
      {"a page that asks its own site", other.url("/"), "", true},
  };
  for (const auto& [who, target, headers, isServed] : cases) {
    EXPECT_EQ(ask(gateway, target, "hello", headers).ends_with("hello"), isServed) << who;
  }
  setDeployment({});
}

TEST(HttpGateway, CarriesWhatTheEngineEncryptsButNotToTheCloud) {
  const base::LoopbackServer echo([](base::Connection& peer) { peer.write(peer.readSome()); });
  const HttpGateway gateway;
  const auto send = [&] {
    const auto line = base::Connection::open("127.0.0.1", gateway.port());
    line->write("CONNECT localhost:" + std::to_string(echo.port()) + " HTTP/1.1\r\n\r\n");
    if (!line->readUntil("\r\n\r\n").value_or("").starts_with("HTTP/1.1 200")) return std::string();
    line->write("secret");
    return line->readSome();
  };
  EXPECT_EQ(send(), "secret");
  base::Deployment settings;
  settings.setText("web.origin", "http://127.0.0.1:" + std::to_string(echo.port()));
  setDeployment(settings);
  EXPECT_EQ(send(), "");
  setDeployment({});
}

TEST(HttpGateway, WhatItCarriesEndsWithThePhonesNetwork) {
  const base::LoopbackServer other([](base::Connection& peer) { peer.readSome(); });
  const HttpGateway gateway;
  const auto connect = [&] {
    auto line = base::Connection::open("127.0.0.1", gateway.port());
    line->setReadTimeout(20'000);
    line->write("CONNECT localhost:" + std::to_string(other.port()) + " HTTP/1.1\r\n\r\n");
    return line;
  };
  const auto line = connect();
  EXPECT_TRUE(line->readUntil("\r\n\r\n").value_or("").starts_with("HTTP/1.1 200"));
  NetworkFacts::set({.status = NetworkFacts::none});
  EXPECT_EQ(line->readSome(), "");
  EXPECT_TRUE(connect()->readUntil("\r\n\r\n").value_or("").starts_with("HTTP/1.1 502"));
  NetworkFacts::set({});
}

TEST(HttpGateway, ServesNoOtherProgram) {
  std::atomic<int> requests = 0;
  const base::HttpServer origin([&](const base::HttpRequest&, base::Connection&) {
    ++requests;
    return base::HttpResponse{};
  });
  const HttpGateway gateway;
  const std::string curl =
      "curl -s --noproxy '' --proxy http://127.0.0.1:" + std::to_string(gateway.port()) + ' ' +
      origin.url("/");
  EXPECT_NE(std::system(curl.c_str()), 0);
  EXPECT_EQ(requests, 0);
  EXPECT_NE(ask(gateway, origin.url("/"), "\r\n\r\n"), "");
}

TEST(HttpGateway, OnlyAWholeBodyGetsItsLastChunk) {
  const base::HttpServer origin([](const base::HttpRequest& request, base::Connection& peer) {
    peer.write("HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n4\r\nhalf\r\n");
    if (request.path() == "/whole") peer.write("0\r\n\r\n");
    return std::nullopt;
  });
  HttpGateway gateway;
  const std::string last = "\r\n0\r\n\r\n";
  EXPECT_THAT(ask(gateway, origin.url("/whole"), last), EndsWith("half" + last));
  EXPECT_THAT(ask(gateway, origin.url("/cut"), last), EndsWith("half\r\n"));
}

}  // namespace
}  // namespace platform
