// links: sdk_webnet_facade service_webnet platform_web
//
// A page of 100 resources in the real engine: through the web view network library, and in a
// second program whose engine has its own connections. Then look-ups in a list of 10,000 patterns.
#include <QApplication>
#include <QEventLoop>
#include <QProcess>
#include <QWebEnginePage>

#include "base/Process.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/web/Browser.h"
#include "sdk/webnet/core/envelope/NRVIpListManager.h"
#include "sdk/webnet/core/envelope/RXWhiteList.h"
#include "sdk/webnet/facade/RXWebView.h"
#include "sdk/webnet/facade/RXWebViewHelper.h"
#include "service/webnet/WebNetServers.h"

namespace {

constexpr int kResources = 100;
constexpr int kRounds = 7;

/// Half of them are scripts, which go through the proxy; the others go direct.
base::HttpResponse page(const base::HttpRequest& request) {
  base::HttpResponse response{200, {{"Cache-Control", "no-store"}}};
  if (request.path() != "/") {
    response.body = "//" + std::string(20'000, 'x');
    return response;
  }
  response.headers.emplace("Content-Type", "text/html");
  for (int i = 0; i < kResources; ++i) {
    response.body += "<script src=" + std::to_string(i) + (i % 2 ? ".js" : "") + "></script>";
  }
  return response;
}

/// The second program: loads each address that it is given, and says when it has.
int loadWithoutLibrary() {
  QWebEnginePage engine;
  QEventLoop loop;
  QObject::connect(&engine, &QWebEnginePage::loadFinished, &loop, &QEventLoop::quit);
  for (char url[100]; std::scanf("%99s", url) == 1; std::fflush(stdout)) {
    engine.load(QUrl(url));
    loop.exec();
    std::puts("loaded");
  }
  return 0;
}

struct Waiter final : desk::WebViewDelegate {
  void didFinishLoad(desk::WebView&) override { loop.quit(); }
  void didFailLoad(desk::WebView&, const platform::Error&) override { std::abort(); }
  QEventLoop loop;
};

void comparePageLoads(const std::filesystem::path& folder) {
  base::HeldPort port;
  base::Deployment settings;
  settings.setText("web.domain", "cloud.test");
  service::WebNetServers servers(folder, settings, {port.port(), page});
  const auto answer = [handlers = servers.handlers()](const auto& request, auto&) {
    const auto found = handlers.find(request.method == "POST" ? request.path() : "");
    return found == handlers.end() ? page(request) : found->second(request);
  };
  const auto serve = [answer, proxy = servers.proxy()](base::Connection& peer) {
    peer.peek(4) == "PRI " ? proxy(peer) : base::HttpServer::serve(answer, peer);
  };
  const base::LoopbackServer origin(serve, std::move(port));
  platform::setDeployment(settings);
  webnet::RXWebViewHelper::startProxyWithWorker();
  while (!base::shared<webnet::NRVIpListManager>()->spdyAvailable()) QApplication::processEvents();

  web::install();
  const auto waiter = std::make_shared<Waiter>();
  const auto view = std::make_shared<webnet::RXWebView>();
  view->setDelegate(waiter);
  const std::string url = "http://127.0.0.1:" + std::to_string(origin.port()) + "/";
  QProcess other;
  auto environment = QProcessEnvironment::systemEnvironment();
  environment.remove("QTWEBENGINE_CHROMIUM_FLAGS");
  other.setProcessEnvironment(environment);
  other.start(QApplication::applicationFilePath(), {"without"});
  compare(
      "page of 100 resources", "engine alone",
      [&] {
        view->loadUrl(url.c_str());
        waiter->loop.exec();
      },
      [&] {
        other.write((url + '\n').c_str());
        if (!other.waitForReadyRead(60'000) || other.readAll().isEmpty()) std::abort();
      },
      kRounds);
  other.closeWriteChannel();
  other.waitForFinished();
}

void measureLookUps() {
  constexpr int kLookUps = 100'000;
  QStringList patterns;
  for (int i = 0; i < 10'000; ++i)
    patterns << QString(i % 2 ? "*.site%1.test" : "site%1.test").arg(i);
  webnet::RXWhiteList list;
  list.setWhiteList(patterns);
  const double time = seconds([&] {
    for (int i = 0; i < kLookUps; ++i) {
      if (list.isInWhiteList(QStringLiteral("img.cdn.unlisted.test"))) std::abort();
    }
  });
  std::printf("a miss in 10,000 patterns  %.2f us\n", time / kLookUps * 1e6);
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  web::prepare({});
  const QApplication application(argc, argv);
  if (argc > 1) return loadWithoutLibrary();
  const platform::MainQueue main;
  const base::testing::TempFolder folder;
  platform::setRootFolder(folder.path().c_str());
  comparePageLoads(folder / "cloud");
  measureLookUps();
}
