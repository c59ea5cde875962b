#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/Process.h"
#include "base/Wait.h"
#include "base/testing/DatagramServer.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/testing/MainLoop.h"
#include "platform/net/CookieJar.h"
#include "platform/net/NetworkFacts.h"
#include "platform/net/testing/TlsServer.h"
#include "sdk/webnet/core/common/Statistics.h"
#include "sdk/webnet/core/dns/RXDNSManager.h"
#include "sdk/webnet/core/envelope/NRVIpListManager.h"
#include "sdk/webnet/core/envelope/RXWhiteList.h"
#include "sdk/webnet/core/load/RXProxyURLProtocol.h"
#include "sdk/webnet/core/proxy/RXProxyManager.h"
#include "sdk/webnet/facade/RXWebViewHelper.h"
#include "service/webnet/AccelerationProxy.h"
#include "service/webnet/DnsAnswers.h"

namespace webnet {
namespace {

using base::shared;
using platform::testing::runUntil;
using ::testing::ElementsAre;

/// A program starts the library once. Its envelope and configuration servers are dead here.
struct Library {
  Library() {
    platform::setRootFolder(folder.path().c_str());
    base::Deployment settings;
    settings.setText("webnet.dns.address", "127.0.0.1");
    settings.setNumber("webnet.dns.port", dns.port());
    settings.setText("webnet.probe.host", "probe.localhost");
    platform::setDeployment(settings);
    RXWebViewHelper::startProxyWithWorker();
    shared<NRVIpListManager>()->setSpdyProxyMode(1);
  }

  const base::testing::TempFolder folder;
  /// The system knows these hosts too, and not this server the others.
  const base::testing::DatagramServer dns{
      [](std::string_view query) { return service::answerDns(query, "known.localhost"); }};
};

std::string endpoint(uint16_t port) {
  return "127.0.0.1:" + std::to_string(port);
}

/// Real sockets to an origin and a proxy, which both note the way that each request came.
class WebNetLoad : public ::testing::Test {
 protected:
  WebNetLoad() {
    static const Library library;
    RXWebViewHelper::clearDNSCache();
    shared<RXWhiteListUtils>()->dnsUDPWhiteList.setWhiteList({"*.localhost"});
    shared<RXWhiteListUtils>()->rxProxyWhiteList.clean();
    useProxies({});
  }

  void useProxies(const std::vector<std::string>& endpoints) {
    shared<NRVIpListManager>()->saveIpLists({spdyProxyIps, endpoints}, 0);
    NRVIpListManager::tellProxy();
    EXPECT_TRUE(
        runUntil([&] { return shared<NRVIpListManager>()->spdyAvailable() != endpoints.empty(); }));
  }

  platform::HttpRequest request(const QString& path,
                                const QString& host = "a.known.localhost") const {
    return {.url = "http://" + host + ':' + QString::number(origin.port()) + path,
            .headers = {{"User-Agent", "Browser" + kUserAgentToken}}};
  }

  /// "status body", or the error's code.
  std::string load(const platform::HttpRequest& request) {
    const auto result = std::make_shared<std::string>();
    platform::HttpClient().fetch(
        request,
        [result](const auto& response, const platform::Error& error) {
          *result = error ? std::to_string(error.code)
                          : std::to_string(response.status) + ' ' + response.body.toStdString();
        },
        platform::Queue::main());
    EXPECT_TRUE(runUntil([&] { return !result->empty(); }));
    return *result;
  }
  std::string loadPage(const platform::HttpRequest& request) {
    shared<RXProxyURLProtocol>()->setCurrentMainURL(request.url);
    return load(request);
  }

  std::vector<std::string> ways() {
    const std::lock_guard lock(mutex);
    return std::exchange(seen, {});
  }

  /// "?WAY=503" makes that way answer so.
  base::HttpResponse answer(const std::string& way, const base::HttpRequest& request) {
    const std::lock_guard lock(mutex);
    if (request.path() != "/ping") seen.push_back(way + ' ' + request.path());
    base::HttpResponse response{
        base::toNumber<int>(request.query(way)).value_or(200),
        {{"q-proxy-resp", "ST=1;ds=6"}, {"q-direct-domain", "http://a.known.localhost/x"}},
        request.method + request.body + request.header("Cookie")};
    if (request.path() == "/empty" || response.status == 304) response.body.clear();
    response.headers.emplace("Content-Type", request.query("type"));
    if (request.path() == "/large") response.body.assign(10 << 20, 'x');
    if (request.path() == "/moved") {
      response.headers.insert({{"Location", "http://" + endpoint(origin.port()) + "/target"},
                               {"Set-Cookie", "hop=1; Path=/target"}});
    }
    return response;
  }

  std::optional<base::HttpResponse> answerAsOrigin(const base::HttpRequest& request,
                                                   base::Connection& peer) {
    const bool hasPort = request.header("Host").find(':') != std::string::npos;
    const base::HttpResponse response = answer(hasPort ? "name" : "address", request);
    const std::string cut = request.query("cut");
    if (cut.empty() || (hasPort && cut != "always")) return response;
    const std::string beginning = cut == "damaged" ? "???" : response.body.substr(0, 3);
    peer.write("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(response.body.size()) +
               "\r\n\r\n" + beginning);
    return std::nullopt;
  }

  std::mutex mutex;
  std::vector<std::string> seen;
  const base::HttpServer origin{std::bind_front(&WebNetLoad::answerAsOrigin, this)};
  const base::LoopbackServer proxy{
      service::accelerationProxy(std::bind_front(&WebNetLoad::answer, this, "proxy"))};
};

TEST_F(WebNetLoad, ListedHostsLoadByAddressUntilItFails) {
  platform::HttpRequest put = request("/put");
  put.method = "PUT";
  put.body = " data";
  EXPECT_EQ(load(put), "200 PUT data");
  EXPECT_EQ(load(request("/same?address=304")), "304 ");
  EXPECT_EQ(load({.url = request("/plain").url}), "200 GET");
  EXPECT_EQ(load(request("/unresolved", "other.localhost")), "200 GET");
  EXPECT_THAT(ways(),
              ElementsAre("address /put", "address /same", "name /plain", "name /unresolved"));

  EXPECT_EQ(load(request("/busy?address=503")), "200 GET");
  EXPECT_EQ(load(request("/next")), "200 GET");
  EXPECT_EQ(load(request("/down?address=503&name=503", "b.known.localhost")), "503 GET");
  EXPECT_THAT(ways(), ElementsAre("address /busy", "name /busy", "name /next", "address /down",
                                  "name /down"));
}

TEST_F(WebNetLoad, ABodyThatBreaksOffGoesOnOnlyWithTheSameOne) {
  const std::string lost = std::to_string(platform::httpConnectionLost);
  const std::pair<const char*, std::string> cases[] = {
      {"/large?cut=once", "200 " + std::string(10 << 20, 'x')},
      {"/large?cut=damaged", lost},
      {"/large?cut=once&type=text/event-stream", lost},
      {"/large?cut=always", lost}};
  for (const auto& [path, expected] : cases) {
    RXWebViewHelper::clearDNSCache();
    EXPECT_TRUE(load(request(path)) == expected) << path;
    EXPECT_THAT(ways(), ElementsAre("address /large", "name /large"));
  }
}

TEST_F(WebNetLoad, WhatMayHaveChangedSomethingIsNotSentTwice) {
  platform::HttpRequest post = request("/order?address=500&cut=");
  post.method = "POST";
  post.body = "one";
  EXPECT_EQ(load(post), "500 POSTone");
  post.url = request("/order?cut=once").url;
  EXPECT_EQ(load(post), std::to_string(platform::httpConnectionLost));
  EXPECT_THAT(ways(), ElementsAre("address /order", "address /order"));

  useProxies({"127.0.0.1:1"});
  post.url = request("/neverSent").url;
  post.body.clear();
  EXPECT_EQ(loadPage(post), "200 POST");
}

TEST_F(WebNetLoad, ARedirectToTheAddressStaysWithTheNameAndItsCookies) {
  platform::HttpRequest post = request("/moved?address=302");
  post.method = "POST";
  post.body = "form";
  EXPECT_EQ(loadPage(post), "200 GEThop=1");
  EXPECT_THAT(ways(), ElementsAre("address /moved", "address /target"));
}

TEST_F(WebNetLoad, AWrongCertificateIsRefusedEvenForATrustedHost) {
  const platform::testing::TlsServer server("a.known.localhost",
                                            [](auto&) { return base::HttpResponse(); });
  platform::HttpRequest secure = request("/");
  secure.url = "https://a.known.localhost:" + QString::number(server.port());
  RXWebViewHelper::addTrustHost(secure.url);
  EXPECT_EQ(load(secure), std::to_string(platform::httpBadCertificate));
}

TEST_F(WebNetLoad, TheProxyCarriesPagesAndTheSubResourcesThatItAsksFor) {
  useProxies({endpoint(proxy.port())});
  EXPECT_EQ(loadPage(request("/large")).size(), 4u + (10 << 20));
  for (const char* const path : {"/a.js", "/a.css"}) {
    platform::HttpRequest resource = request(path);
    resource.headers.emplace_back("Referer", request("/").url.toUtf8());
    load(resource);
  }
  for (const size_t size : {4095, 4096}) {
    platform::HttpRequest post = request("/" + QString::number(size));
    post.method = "POST";
    post.body.fill('x', qsizetype(size));
    EXPECT_EQ(loadPage(post).size(), 8 + size);
  }
  EXPECT_THAT(ways(), ElementsAre("proxy /large", "proxy /a.js", "address /a.css", "proxy /4095",
                                  "address /4096"));
}

TEST_F(WebNetLoad, APictureOpenedByItselfIsNoPageView) {
  useProxies({endpoint(proxy.port())});
  std::atomic<int> views = 0;
  platform::Observer observer;
  observer.observe(kRXIncreaseSTValueNotification, [&](const platform::Notification& note) {
    views += note.value("type").toInt() == static_cast<int>(Statistic::pageView);
  });
  for (const char* const type : {"image/png", "text/html"}) {
    EXPECT_EQ(loadPage(request(QStringLiteral("/open?type=") + type)), "200 GET");
  }
  EXPECT_THAT(ways(), ElementsAre("proxy /open", "proxy /open"));
  EXPECT_EQ(views, 1);
}

TEST_F(WebNetLoad, PagesThatLoadAtOnceAreAllKnownAsPages) {
  useProxies({endpoint(proxy.port())});
  const auto& protocol = shared<RXProxyURLProtocol>();
  protocol->setCurrentMainURL(request("/one").url);
  protocol->setCurrentMainURL(request("/two").url);
  for (const char* const path : {"/one", "/two", "/one"}) load(request(path));
  EXPECT_THAT(ways(), ElementsAre("proxy /one", "proxy /two", "address /one"));
}

TEST_F(WebNetLoad, WhatTheProxyRefusesGoesDirectAndAfter803StaysDirect) {
  const std::pair<const char*, std::vector<std::string>> cases[] = {
      {"/page?proxy=404", {"proxy /page"}},
      {"/empty?proxy=404", {"proxy /empty", "address /empty"}},
      {"/page?proxy=801", {"proxy /page", "address /page"}},
      {"/page?proxy=803", {"proxy /page", "address /page"}},
      {"/page", {"address /page"}}};
  for (const auto& [path, expected] : cases) {
    useProxies({endpoint(proxy.port())});
    loadPage(request(path));
    EXPECT_EQ(ways(), expected) << path;
    // What the load has to say about the proxy goes through the main queue.
    bool hasRun = false;
    base::postToMain([&] { hasRun = true; });
    runUntil([&] { return hasRun; });
  }
}

TEST_F(WebNetLoad, NobodyWaitsForAProxyThatFellSilent) {
  const base::Signal isOver;
  const base::LoopbackServer silent(service::accelerationProxy([&](const base::HttpRequest&) {
    isOver.wait();
    return base::HttpResponse();
  }));
  useProxies({endpoint(silent.port())});
  EXPECT_EQ(loadPage(request("/first")), "200 GET");
  EXPECT_FALSE(shared<NRVIpListManager>()->spdyAvailable());
  useProxies({endpoint(proxy.port())});
  EXPECT_EQ(loadPage(request("/second")), "200 GET");
  EXPECT_THAT(ways(), ElementsAre("address /first", "proxy /second"));
  isOver.raise();
}

TEST_F(WebNetLoad, TheWayToTheProxyEndsWithTheNetwork) {
  const base::Signal isOver;
  const base::LoopbackServer silent(service::accelerationProxy([&](const base::HttpRequest&) {
    platform::NetworkFacts::set({.status = platform::NetworkFacts::none});
    isOver.wait();
    return base::HttpResponse();
  }));
  useProxies({endpoint(silent.port())});
  platform::HttpRequest post = request("/order");
  post.method = "POST";
  EXPECT_EQ(loadPage(post), std::to_string(platform::httpConnectionLost));
  platform::NetworkFacts::set({});
  isOver.raise();
}

TEST_F(WebNetLoad, ADeadProxyIsReplacedAfterAProbe) {
  const base::LoopbackServer hangsUp([](base::Connection&) {});
  useProxies({"127.0.0.1:1", endpoint(hangsUp.port()), endpoint(proxy.port())});
  EXPECT_EQ(loadPage(request("/first")), "200 GET");
  const auto& lists = shared<NRVIpListManager>();
  ASSERT_TRUE(runUntil([&] {
    return lists->spdyAvailable() &&
           lists->getCurrentIpOfType(spdyProxyIps).toStdString() == endpoint(proxy.port());
  }));
  EXPECT_EQ(loadPage(request("/second")), "200 GET");
  EXPECT_THAT(ways(), ElementsAre("address /first", "proxy /second"));
}

}  // namespace
}  // namespace webnet
