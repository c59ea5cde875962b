#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "app/common/settings/ConfigKeys.h"
#include "app/features/preview/online/FileWebView.h"
#include "base/Process.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Json.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Window.h"
#include "sdk/webnet/core/dns/RXDNSUDPResolver.h"
#include "sdk/webnet/core/envelope/NRVIpListManager.h"
#include "sdk/webnet/core/envelope/RXWhiteList.h"
#include "sdk/webnet/facade/RXWebView.h"
#include "sdk/webnet/facade/RXWebViewHelper.h"
#include "service/account/CloudCaller.h"
#include "service/home/HomeCloud.h"
#include "service/webnet/DnsAnswers.h"
#include "tests/webpage/tests/Patience.h"

namespace {

using base::shared;
using ::testing::Contains;
using ::testing::IsSupersetOf;

/// A name in the folder, not a port that anybody has.
constexpr uint16_t kDnsPort = 53;

/// The tests of this program read the switch from the defaults of a phone of their own.
class OwnPhone final : public ::testing::Environment {
  void SetUp() override { platform::setRootFolder(folder_.path().c_str()); }
  const base::testing::TempFolder folder_;
};
const auto* const kPhone =
    ::testing::AddGlobalTestEnvironment(std::make_unique<OwnPhone>().release());

/// Lines that other threads add.
class Notes {
 public:
  void add(const std::string& line) {
    const std::lock_guard lock(mutex_);
    lines_.push_back(line);
  }
  std::vector<std::string> take() {
    const std::lock_guard lock(mutex_);
    return std::exchange(lines_, {});
  }

 private:
  std::mutex mutex_;
  std::vector<std::string> lines_;
};

struct Spy final : webnet::RXProtocolWorker {
  bool rxProxyProtocolDidReceiveResponse(platform::HttpResponse& response,
                                         platform::Error&) override {
    const bool isProxied = !platform::headerValue(response.headers, "q-proxy-resp").isNull();
    shared<Notes>()->add((isProxied ? "proxy " : "direct ") +
                         QUrl(response.url).fileName().toStdString());
    return true;
  }
};

/// The real engine over the web view network library, which a program starts once: so one journey.
class WebNetJourney : public ::testing::Test {
 protected:
  WebNetJourney() {
    window->setRootController(std::make_shared<ui::ViewController>());
    window->makeKeyAndVisible();
    base::Deployment settings = home->deployment();
    settings.setNumber("webnet.dns.port", kDnsPort);
    platform::setDeployment(settings);
    // Phones reach nobody else on this machine.
    originForPhones.emplace(serveOrigin, settings.text("home.sockets"), origin.port());
    dns.emplace(
        [](base::Connection& peer) {
          peer.write(service::answerDns(peer.readSome(), "localhost"));
        },
        settings.text("home.sockets"), kDnsPort);
    webnet::RXWebViewHelper::startProxyWithWorker(std::make_unique<Spy>);
  }
  ~WebNetJourney() override {
    platform::UserDefaults::standard()->remove(kUseHUV);
    show(std::make_shared<ui::View>());
    driver.wait(0.5);
    window->setHidden(true);
  }

  template <class View>
  View& show(const std::shared_ptr<View>& view) {
    if (shown) shown->removeFromParent();
    shown = window->rootController()->view()->add(view);
    shown->setFrame(window->bounds());
    return *view;
  }

  void waitForText(desk::WebView& view, const QString& text) {
    const auto holds = std::make_shared<bool>(false);
    const auto ask = [&] {
      view.evaluate("document.body?.innerText.includes(`" + text + "`)",
                    [holds](const QVariant& value) { *holds |= value.toBool(); });
      return *holds;
    };
    EXPECT_TRUE(driver.waitUntil(ask, kPatience)) << text.toStdString();
  }

  /// What the library has loaded for it.
  std::vector<std::string> preview(const std::string& text, bool isSwitchedOn) {
    platform::UserDefaults::standard()->set(kUseHUV, isSwitchedOn);
    service::CloudCaller user{home->cloud(), 700100};
    home->content().add(text);
    zelvar::DiskFileDocDownloadAbsMsgReq request;
    request.set_file_id(user.addFile(user.root(), text + ".txt", text));
    const auto reply = user.ask<zelvar::DiskFileDocDownloadAbsMsgRsp>(2414, request);
    const OnlinePreview data{
        reply.ip().c_str(), QString::number(reply.port()),          "txt",
        "preview.html",     QByteArray::fromStdString(reply.key()), reply.cookie().c_str()};
    show(std::make_shared<FileWebView>(data, [] { ADD_FAILURE(); })).loadRequest(kPatience);
    waitForText(static_cast<desk::WebView&>(*shown->children().front()), text.c_str());
    return shared<Notes>()->take();
  }

  int reportedPageViews() const {
    std::error_code missing;
    int views = 0;
    for (const auto& file :
         std::filesystem::directory_iterator(folder / "cloud/reports/web-view", missing)) {
      views += platform::jsonObject(base::readFile(file).value_or("").c_str())["PV"].toInt();
    }
    return views;
  }

  /// The way that each request took to the origin.
  std::vector<std::string> browse(const QString& host) {
    desk::WebView& view = show(std::make_shared<webnet::RXWebView>());
    view.loadUrl(QString("http://%1:%2/start").arg(host).arg(origin.port()));
    waitForText(view, "script visit=1, second try");
    return ways.take();
  }

  base::HttpResponse answerAsOrigin(const base::HttpRequest& request) {
    const bool isByAddress = request.header("Host").ends_with("localhost");
    const std::string path = request.path();
    ways.add((isByAddress ? "address " : "name ") + path);
    if (path == "/start") return {302, {{"Location", "/page"}, {"Set-Cookie", "visit=1"}}};
    if (path == "/a.js")
      return {.body = "document.body.innerText = 'script " + request.header("Cookie") + "'"};
    if (path == "/busy") return {.status = isByAddress ? 503 : 200, .body = ", second try"};
    return {200,
            {{"Content-Type", "text/html"}},
            "<body><script src=a.js></script><script>fetch('busy').then(async response => "
            "response.ok && document.body.append(await response.text()))</script>"};
  }

  const base::testing::TempFolder folder;
  std::optional<service::HomeCloud> home{folder / "cloud"};
  /// The system resolves these names too.
  std::optional<base::LoopbackServer> dns;
  Notes ways;
  const base::LoopbackServer::Handler serveOrigin = [this](base::Connection& peer) {
    base::HttpServer::serve([this](auto& request, auto&) { return answerAsOrigin(request); }, peer);
  };
  const base::LoopbackServer origin{serveOrigin};
  std::optional<base::LoopbackServer> originForPhones;
  const ui::ImageHost host;
  const ui::Driver driver;
  const std::shared_ptr<ui::Window> window = std::make_shared<ui::Window>();
  std::shared_ptr<ui::View> shown;
};

TEST_F(WebNetJourney, PagesLoadThroughTheLibraryAndAlsoWhenItsServersAreDead) {
  auto& dnsList = shared<webnet::RXWhiteListUtils>()->dnsUDPWhiteList;
  ASSERT_TRUE(driver.waitUntil(
      [&] {
        return shared<webnet::NRVIpListManager>()->spdyAvailable() &&
               dnsList.isInWhiteList("cloud.test");
      },
      kPatience));

  const webnet::RXDNSUDPResolver cloud("127.0.0.1", home->port());
  const QString domain = home->deployment().text("web.domain").c_str();
  EXPECT_EQ(cloud.query("docs." + domain).records.size(), 1);
  EXPECT_EQ(cloud.query("elsewhere.test").err, webnet::RXDNSUDPResolver::noAddress);

  EXPECT_THAT(preview("switched off", false), ::testing::IsEmpty());
  EXPECT_THAT(preview("switched on", true), IsSupersetOf({"proxy preview.html", "direct pages"}));
  show(std::make_shared<ui::View>());
  EXPECT_TRUE(driver.waitUntil([&] { return reportedPageViews() == 1; }, kPatience));

  dnsList.addHost("*.localhost");
  const auto allWays = IsSupersetOf(
      {"address /start", "address /page", "address /a.js", "address /busy", "name /busy"});
  std::vector<std::string> seen = browse("a.localhost");
  for (const char* const host : {"b.localhost", "c.localhost"}) {
    if (::testing::Value(seen, allWays)) break;
    driver.wait(61);  // a DNS server that stood still for a second is left alone for a minute
    seen = browse(host);
  }
  EXPECT_THAT(seen, allWays);

  home.reset();
  dns.reset();
  EXPECT_THAT(browse("d.localhost"), Contains("name /page"));
}

}  // namespace
