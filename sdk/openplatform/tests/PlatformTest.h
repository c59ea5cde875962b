#pragma once

#include <gmock/gmock.h>

#include "base/testing/QuietLog.h"
#include "companions/KXApp.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/view/Drawing.h"
#include "sdk/openplatform/auth/MarvaneOAuth.h"
#include "service/simulated/SimulatedHome.h"
#include "service/web/Web.h"

/// A phone with an app that has registered with the SDK, and the service, in one simulation.
class PlatformTest : public testing::Test {
 protected:
  using Conduct = companions::CompanionApp::Conduct;
  using Fields = openplatform::Fields;
  using Url = platform::Url;

  static constexpr auto kAppId = "1000200300";
  static inline const QString kOwn = "marvane1000200300://";

  /// Notes what the SDK tells, in words.
  struct Listener : MarvaneSessionDelegate {
    void marvaneDidLogin() override { events << "login"; }
    void marvaneDidNotLogin(bool cancelled) override { events << (cancelled ? "cancel" : "fail"); }
    void marvaneDidNotNetWork() override { events << "offline"; }
    void marvaneDidUpdate() override { events << "update"; }
    bool marvaneNeedPerformIncrAuth(const QStringList& permissions) override {
      events << "needs " + permissions.join(',');
      return false;
    }
    bool onMarvaneReq(const MarvaneApiReqPtr& given) override {
      request = given;
      return false;
    }
    void doCloseViewController(ui::ViewController& page) override {
      if (&page == shown.get()) page.dismiss(false);
      shown = nullptr;
    }
    void responseDidReceived(Response given, const QString& message) override {
      events << message;
      response = given;
    }

    QStringList events;
    APIResponse response;
    MarvaneApiReqPtr request;
    std::shared_ptr<ui::ViewController> shown;
  };

  struct Tap : platform::HttpTransport {
    Tap(std::shared_ptr<HttpTransport> inner, QList<platform::HttpRequest>& log)
        : inner(std::move(inner)), log(log) {}
    std::shared_ptr<platform::HttpCall> start(const platform::HttpRequest& request,
                                              platform::HttpEvents events,
                                              const platform::Queue& queue) override {
      log << request;
      return inner->start(request, std::move(events), queue);
    }
    std::shared_ptr<HttpTransport> inner;
    QList<platform::HttpRequest>& log;
  };

  PlatformTest() { launch(); }
  ~PlatformTest() override {
    phone.run([&] { oauth = nullptr; });
  }

  void launch() {
    phone.show([] { return std::make_shared<ui::ViewController>(); });
    act([&] { oauth = std::make_shared<MarvaneOAuth>(kAppId, listener); });
  }
  void restart() {
    phone.run([&] { oauth = nullptr; });
    phone.kill();
    phone.start();
    launch();
  }
  /// Runs the block in the app, and lets all that follows from it happen.
  void act(const base::Block& block) {
    phone.run(block);
    driver.wait(1);
  }
  template <class Block>
  auto get(const Block& block) {
    std::optional<decltype(block())> result;
    act([&] { result.emplace(block()); });
    return *result;
  }

  std::shared_ptr<companions::KXApp> installKX(Conduct conduct = Conduct::agree) {
    const auto kx = get([] { return companions::CompanionApp::install<companions::KXApp>(); });
    kx->setConduct(conduct);
    return kx;
  }
  /// Apps that take a link and do nothing.
  void install(const QStringList& schemes, bool installed = true) {
    phone.run([&] {
      const platform::UrlOpener::Program silent = [](const Url&) {};
      for (const QString& scheme : schemes) opener().install(scheme, installed ? silent : nullptr);
    });
  }
  static platform::UrlOpener& opener() { return platform::Application::shared()->urlOpener(); }
  Url lastOpened() {
    return get([] { return opener().opened().value(opener().opened().size() - 1); });
  }
  void setOnline(bool online) {
    using platform::NetworkFacts;
    act([&] { NetworkFacts::set({.status = online ? NetworkFacts::wifi : NetworkFacts::none}); });
  }

  void answer(const std::string& path, const std::string& body) {
    home.web().add(path, [body](const auto&) { return base::HttpResponse{.body = body}; });
  }
  QList<platform::HttpRequest> sentTo(const QString& path) const {
    QList<platform::HttpRequest> found = requests;
    found.removeIf([&](const auto& request) { return Url(request.url).path() != path; });
    return found;
  }
  /// As the web page that was opened last.
  bool navigate(const QString& url) {
    return get([&] { return page->events.mayStart(url, desk::WebNavigation::other); });
  }
  Url pageUrl() const { return Url(page->calls.filter("load ").last().mid(5)); }
  std::string heard() { return std::exchange(listener->events, {}).join(", ").toStdString(); }
  void screenshot(const QString& name) {
    const QString shots = qEnvironmentVariable("ZELVAR_SCREENSHOTS");
    if (!shots.isEmpty()) driver.save(shots + '/' + name + ".png");
  }

  static Fields queryOf(const Url& url) {
    using enum openplatform::QueryRules::SecondEquals;
    return openplatform::parseQuery(url.query(), {staysInValue, true, true});
  }
  static QByteArray picture(QSize size = {8, 8}) {
    QImage pixels(size, QImage::Format_RGB32);
    pixels.fill(Qt::darkCyan);
    return ui::pngFile(ui::Image(pixels));
  }

  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  base::Simulation machine{1};
  service::SimulatedHome home{machine, runtime::SimulatedNetwork::make()};
  QList<platform::HttpRequest> requests;
  desk::testing::WebRecorder* page = nullptr;
  ui::testing::Phone phone{machine, "phone", [this] {
                             platform::setRootFolder(QString::fromStdString(folder.path()));
                             platform::setDeployment(home.deployment());
                             platform::HttpClient::setSharedTransport(
                                 std::make_shared<Tap>(home.downloads(0), requests));
                             desk::testing::WebRecorder::install(page);
                           }};
  const ui::Driver& driver = phone.driver;
  const std::shared_ptr<Listener> listener = std::make_shared<Listener>();
  std::shared_ptr<MarvaneOAuth> oauth;
};
