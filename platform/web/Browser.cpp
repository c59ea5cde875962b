#include "platform/web/Browser.h"

#include <unistd.h>

#include <QCoreApplication>
#include <QWebEngineCookieStore>
#include <QWebEngineProfile>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestJob>
#include <QWebEngineUrlScheme>
#include <QWebEngineUrlSchemeHandler>
#include <mutex>

#include "base/Log.h"
#include "base/Process.h"
#include "platform/net/CookieJar.h"
#include "platform/net/HttpGateway.h"
#include "platform/ui/view/Fonts.h"
#include "platform/web/EnginePage.h"
#include "platform/web/Schemes.h"

namespace web {
namespace {

QStringList& ownSchemes() {
  static QStringList schemes;  // belongs to the engine, of which a program has one
  return schemes;
}

/// Links of the client's own lead out of the page; there is nothing to load.
class NothingThere final : public QWebEngineUrlSchemeHandler {
 public:
  using QWebEngineUrlSchemeHandler::QWebEngineUrlSchemeHandler;
  void requestStarted(QWebEngineUrlRequestJob* job) override {
    job->fail(QWebEngineUrlRequestJob::RequestAborted);
  }
};

/// Web pages and the client's own requests share their cookies.
class SharedCookies final : public QObject {
 public:
  explicit SharedCookies(QWebEngineProfile& profile)
      : QObject(&profile), store_(*profile.cookieStore()) {
    connect(&store_, &QWebEngineCookieStore::cookieAdded, this, &SharedCookies::added);
    connect(&store_, &QWebEngineCookieStore::cookieRemoved, this, &SharedCookies::removed);
    observer_.observe(platform::kCookiesChanged,
                      [this](const platform::Notification&) { bring(); });
    bring();
  }

 private:
  static auto sameIdentifier(const QNetworkCookie& cookie) {
    return [&cookie](const QNetworkCookie& each) { return each.hasSameIdentifier(cookie); };
  }

  /// What comes from the engine must not be sent back to it: it reports a replacement as a removal
  /// and an addition, and the echo of that removal would delete the cookie.
  void added(const QNetworkCookie& cookie) {
    known_.removeIf(sameIdentifier(cookie));
    known_.append(cookie);
    platform::CookieJar::shared()->set(cookie);
  }

  void removed(const QNetworkCookie& cookie) {
    known_.removeIf(sameIdentifier(cookie));
    platform::CookieJar::shared()->remove(cookie);
  }

  void bring() {
    const QList<QNetworkCookie> now = platform::CookieJar::shared()->all();
    for (const QNetworkCookie& cookie : now) {
      if (!known_.contains(cookie)) store_.setCookie(cookie);
    }
    for (const QNetworkCookie& cookie : std::exchange(known_, now)) {
      // The engine deletes by name, so a replaced cookie would take its successor along.
      if (std::ranges::none_of(now, sameIdentifier(cookie))) store_.deleteCookie(cookie);
    }
  }

  QWebEngineCookieStore& store_;
  QList<QNetworkCookie> known_;
  platform::Observer observer_;
};

constexpr char kFlags[] = "QTWEBENGINE_CHROMIUM_FLAGS";

/// The engine takes no handler for http, so its requests reach the URL protocols as a proxy's; and
/// nothing gets past the gateway, which alone knows whom a page may ask. By default it would also
/// drop what is typed into a new note before it has drawn it. It reads these flags once, with its
/// first profile. Left in the environment, they would lead the pages of a program that starts
/// itself anew to a gateway that has ended.
QWebEngineProfile* makeProfileBehindGateway() {
  const QByteArray port = QByteArray::number(base::shared<platform::HttpGateway>()->port());
  const QByteArray given = qgetenv(kFlags);
  qputenv(kFlags, "--proxy-server=127.0.0.1:" + port +
                      " --proxy-bypass-list=<-loopback>"
                      " --force-webrtc-ip-handling-policy=disable_non_proxied_udp"
                      " --allow-pre-commit-input"
                      // Else Chinese letters beside another font get another region's punctuation.
                      " --lang=zh-CN " +
                      given);
  QWebEngineProfile* const profile = QWebEngineProfile::defaultProfile();
  qputenv(kFlags, given);
  return profile;
}

/// The engine's own choice for Chinese has another region's punctuation.
void useSystemFont(QWebEngineSettings& settings) {
  const QString family = ui::systemFont(16).family();
  settings.setFontFamily(QWebEngineSettings::StandardFont, family);
  settings.setFontFamily(QWebEngineSettings::SansSerifFont, family);
}

void startEngine() {
  QWebEngineProfile* const profile = makeProfileBehindGateway();
  useSystemFont(*profile->settings());
  for (const QString& scheme : ownSchemes()) {
    profile->installUrlSchemeHandler(scheme.toLatin1(),
                                     std::make_unique<NothingThere>(profile).release());
  }
  std::make_unique<SharedCookies>(*profile).release();  // the profile deletes it
}

}  // namespace

bool isOwnScheme(const QString& scheme) {
  return ownSchemes().contains(scheme.toLower());
}

void prepare(const QStringList& schemes) {
  for (const QString& name : schemes) {
    ownSchemes().push_back(name.toLower());
    QWebEngineUrlScheme scheme(name.toLower().toLatin1());
    scheme.setSyntax(QWebEngineUrlScheme::Syntax::Path);
    QWebEngineUrlScheme::registerScheme(scheme);
  }
  if (geteuid() == 0) {
    // The engine refuses to start for root with its sandbox on, and takes the program with it.
    base::logWarning("UI", "running as root: web pages are not in a sandbox");
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
  }
  // A name that is new later would move the environment while other threads read it. The engine
  // itself sets the second one, with its first profile.
  qputenv(kFlags, qgetenv(kFlags));
  qputenv("force_s3tc_enable", "true");
  // Pages are copied into our own frames, so OpenGL gains nothing, and loading its driver would
  // delay every start of the program.
  qputenv("QT_XCB_GL_INTEGRATION", "none");
  qputenv("QT_QUICK_BACKEND", "software");
  QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
}

void install() {
  desk::WebPage::setMaker([](desk::WebPageEvents& events) {
    static std::once_flag isStarted;
    std::call_once(isStarted, startEngine);
    return std::make_unique<EnginePage>(events);
  });
}

}  // namespace web

#ifdef __SANITIZE_ADDRESS__
/// The web engine deletes some of its own objects through a base without a virtual destructor.
extern "C" [[gnu::visibility("default")]] const char* __asan_default_options() {
  return "new_delete_type_mismatch=0";
}
#endif
