#include "platform/web/EnginePage.h"

#include <QApplication>
#include <QClipboard>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QMimeData>
#include <QMouseEvent>
#include <QQuickItem>
#include <QQuickWidget>
#include <QRegularExpression>
#include <QWebEngineHttpRequest>
#include <QWebEngineLoadingInfo>
#include <QWebEngineProfile>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInterceptor>

#include "base/Clock.h"
#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/net/HttpGateway.h"
#include "platform/ui/view/Fonts.h"
#include "platform/web/Schemes.h"

namespace web {
namespace {

using desk::WebNavigation;

/// Lets pages speak to the client, and tells the exact text of where a page goes: the engine itself
/// has it in lower case.
const char kHostScript[] = R"js((() => {
  const waiting = [];
  let host = null;
  const call = (name, ...values) =>
      host ? host[name](...values) : waiting.push([name, values]);
  const handlers = window.zelvarHandlers = {};
  Object.defineProperty(handlers, '__add', {value: name => {
    handlers[name] = {postMessage: value => call('say', name, value)};
  }});
  if (window.navigation) {
    navigation.addEventListener('navigate', event => call('leave', event.destination.url));
  }
  addEventListener('DOMContentLoaded', () =>
      call('useFontFor', /\p{Script=Han}/u.test(document.documentElement.textContent)));
  // Pages without an address of their own get no such events.
  addEventListener('click', event => {
    const link = event.target.closest && event.target.closest('a[href]');
    if (link) call('leave', link.getAttribute('href'));
  }, true);
  new QWebChannel(qt.webChannelTransport, channel => {
    host = channel.objects.host;
    waiting.splice(0).forEach(([name, values]) => host[name](...values));
  });
})();)js";

/// A finger drags what is wider than the page, such as a table, sideways. It picks nothing up. A
/// link that asks for another window opens in this one, whose history leads back.
const char kFingerScript[] = R"js((() => {
  const scrolls = node => node.scrollWidth > node.clientWidth &&
      /auto|scroll/.test(getComputedStyle(node).overflowX);
  const wideAround = node => !node || scrolls(node) ? node : wideAround(node.parentElement);
  window.scrollSideways = (y, distance) =>
      wideAround(document.elementFromPoint(innerWidth / 2, y))?.scrollBy(distance, 0);
  // The mouse selects no nearer to the edge: see mouse().
  const showLine = () => {
    const selected = getSelection();
    const line = selected.type === 'Caret' && selected.getRangeAt(0).getClientRects()[0];
    const edge = 24 / devicePixelRatio;
    if (line) {
      scrollBy(0, Math.min(line.bottom - edge, 0) || Math.max(line.top + edge - innerHeight, 0));
    }
  };
  let dragged = null;
  let selects = false;
  addEventListener('pointerdown', ({target, clientX}) => {
    selects = target.isContentEditable || target.matches('input,textarea');
    const wide = selects ? null : wideAround(target);
    dragged = wide && {wide, edge: wide.scrollLeft + clientX};
  }, true);
  addEventListener('pointermove', ({clientX}) => {
    if (dragged) {
      dragged.wide.scrollLeft = dragged.edge - clientX;
      dragged.moves = true;
    }
    if (selects) showLine();
    selects = false;
  }, true);
  addEventListener('pointerup', () => {
    dragged = null;
    selects = false;
  }, true);
  addEventListener('selectstart', event => dragged?.moves && event.preventDefault(), true);
  addEventListener('dragstart', event => event.preventDefault(), true);
  // In selected text, the engine would begin to drag that, and no new selection. A press on a
  // picture, such as a check box, leaves what is selected.
  addEventListener('mousedown', ({target, button, detail, shiftKey, defaultPrevented}) => {
    const selected = getSelection();
    if (selected.type !== 'Range' || detail > 1 || shiftKey || defaultPrevented || button) return;
    const isOfField = selected.isCollapsed;
    if (isOfField || (selected.containsNode(target, true) && !target.matches('img,video'))) {
      selected.collapseToEnd();
    }
  });
  addEventListener('click', ({target}) =>
      target.closest('a[target=_blank]')?.removeAttribute('target'), true);
})())js";

/// The views' font has no accents but the Chinese ones, which stand beside their letters, and its
/// apostrophes are as wide as a sign. So it is for pages with Chinese text.
void setFont(QWebEngineSettings& settings, bool isChinese) {
  const QString family = isChinese ? ui::systemFont(16).family() : QStringLiteral("sans-serif");
  settings.setFontFamily(QWebEngineSettings::StandardFont, family);
  settings.setFontFamily(QWebEngineSettings::SansSerifFont, family);
}

/// Scripts of our own that need nothing of the page's run here: it cannot change what they call,
/// and they also run where it has forbidden itself all scripts.
constexpr auto kOwnWorld = QWebEngineScript::ApplicationWorld;

constexpr int64_t kInputCountsMs = 2000;

/// So near to its edge, in its pixels, the engine scrolls on while the mouse selects.
constexpr double kScrollingEdge = 20;

/// Some pages never stop, and nobody could leave them.
constexpr int kMostAlerts = 3;

WebNavigation navigationOf(QWebEnginePage::NavigationType type) {
  switch (type) {
    case QWebEnginePage::NavigationTypeLinkClicked:
      return WebNavigation::linkClicked;
    case QWebEnginePage::NavigationTypeFormSubmitted:
      return WebNavigation::formSubmitted;
    case QWebEnginePage::NavigationTypeBackForward:
      return WebNavigation::backForward;
    case QWebEnginePage::NavigationTypeReload:
      return WebNavigation::reload;
    default:
      return WebNavigation::other;
  }
}

/// The engine's network errors in the phone's numbers.
int phoneCode(int code) {
  switch (code) {
    case -3:  // aborted
      return platform::httpCancelled;
    case -7:
    case -118:
      return platform::httpTimedOut;
    case -300:
    case -302:
      return platform::httpBadScheme;
    default:
      return code <= -200 && code > -300 ? platform::httpBadCertificate
                                         : platform::httpConnectionLost;
  }
}

/// A program that hangs names no formats. Each further question to it holds the window up for
/// seconds, and a paste has fifty: what was typed right before it was lost with the window.
bool canPaste() {
  const QMimeData* const copied = QApplication::clipboard()->mimeData();
  return copied && !copied->formats().isEmpty();
}

/// Browsers copy a picture together with its address, beside which the engine sees nothing else.
void hideAddressOfPicture() {
  const QMimeData* const copied = QApplication::clipboard()->mimeData();
  if (!copied || !copied->hasImage() || !copied->hasUrls()) return;
  if (std::ranges::any_of(copied->urls(), &QUrl::isLocalFile)) return;
  auto data = std::make_unique<QMimeData>();
  for (const QString& format : copied->formats()) data->setData(format, copied->data(format));
  data->setImageData(copied->imageData());
  data->removeFormat("text/uri-list");
  QApplication::clipboard()->setMimeData(data.release());
}

class UserAgentHeader final : public QWebEngineUrlRequestInterceptor {
 public:
  UserAgentHeader(QByteArray agent, QObject* parent)
      : QWebEngineUrlRequestInterceptor(parent), agent_(std::move(agent)) {}
  void interceptRequest(QWebEngineUrlRequestInfo& request) override {
    request.setHttpHeader("User-Agent", agent_);
  }

 private:
  const QByteArray agent_;
};

/// Of a plain-http load the engine only knows that the gateway gave no response. A page that came
/// with an HTTP error is shown, so it fails with the status.
int failureCode(const QWebEngineLoadingInfo& info) {
  const bool isServersPage =
      info.errorDomain() == QWebEngineLoadingInfo::HttpStatusCodeDomain && !info.isErrorPage();
  if (isServersPage) return info.errorCode();
  const QString url = info.url().adjusted(QUrl::RemoveFragment).toString(QUrl::FullyEncoded);
  const platform::Error cause = base::shared<platform::HttpGateway>()->takeFailure(url);
  return cause ? cause.code : phoneCode(info.errorCode());
}

}  // namespace

/// Passes on what the engine asks of a page. By default it would ask the user in boxes of the desk,
/// from inside its own call: a page that goes meanwhile takes the program with it.
class EnginePage::Page final : public QWebEnginePage {
 public:
  explicit Page(EnginePage& owner, QObject* parent)
      : QWebEnginePage(QWebEngineProfile::defaultProfile(), parent), owner_(owner) {}

  bool acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame) override {
    return owner_.accept(url, type, isMainFrame);
  }
  void javaScriptAlert(const QUrl&, const QString& text) override {
    if (owner_.alerts_ == kMostAlerts) return;
    ++owner_.alerts_;
    owner_.events_.alerted(text);
  }
  bool javaScriptConfirm(const QUrl&, const QString&) override { return false; }
  bool javaScriptPrompt(const QUrl&, const QString&, const QString&, QString*) override {
    return false;
  }
  QStringList chooseFiles(FileSelectionMode, const QStringList&, const QStringList&) override {
    return {};
  }
  /// A phone has no second window: the page opens here.
  QWebEnginePage* createWindow(WebWindowType) override { return this; }

 private:
  EnginePage& owner_;
};

EnginePage::EnginePage(desk::WebPageEvents& events)
    : events_(events), page_(std::make_unique<Page>(*this, &view_).release()) {
  view_.setAttribute(Qt::WA_DontShowOnScreen);
  view_.setContextMenuPolicy(Qt::NoContextMenu);  // the screen has its own
  view_.setPage(page_);
  page_->settings()->setAttribute(QWebEngineSettings::ShowScrollBars, false);
  page_->settings()->setAttribute(QWebEngineSettings::FocusOnNavigationEnabled, false);

  host_.said = [this](const QString& name, const QVariant& value) { events_.said(name, value); };
  host_.leaving = [this](const QString& url) {
    exactText_ = url;
    if (ownTimer_.isActive()) leaveForOwn();
  };
  host_.fontWanted = [this](bool isChinese) { setFont(*page_->settings(), isChinese); };
  channel_.registerObject(QStringLiteral("host"), &host_);
  page_->setWebChannel(&channel_);
  QFile library(QStringLiteral(":/qtwebchannel/qwebchannel.js"));
  if (library.open(QIODevice::ReadOnly)) {
    addScript(QString::fromUtf8(library.readAll()) + QString::fromLatin1(kHostScript),
              QWebEngineScript::MainWorld);
  }
  addScript(QString::fromLatin1(kFingerScript), kOwnWorld);

  ownTimer_.setSingleShot(true);
  connect(&ownTimer_, &QTimer::timeout, this, &EnginePage::leaveForOwn);
  connect(page_, &QWebEnginePage::loadingChanged, this, &EnginePage::loadChanged);
  // For want of memory, say. Nothing is painted or answered any more until another load.
  connect(page_, &QWebEnginePage::renderProcessTerminated, this, [this] {
    scriptsAnswered(lastScript_);
    events_.failed({platform::kHttpErrorDomain, platform::httpConnectionLost});
  });
  connect(page_, &QWebEnginePage::loadProgress, this,
          [this](int percent) { events_.progressed(percent / 100.0); });
  connect(page_, &QWebEnginePage::titleChanged, this,
          [this](const QString& title) { events_.titled(title); });
  connect(page_, &QWebEnginePage::contentsSizeChanged, this,
          [this](QSizeF size) { events_.sized(size / page_->zoomFactor()); });
  connect(page_, &QWebEnginePage::scrollPositionChanged, this, [this](QPointF position) {
    const QPointF offset = position / page_->zoomFactor();
    if (!wasGiven(offset)) events_.scrolled(offset);
  });
  view_.show();
}

EnginePage::~EnginePage() {
  page_->disconnect(this);
  scriptsAnswered(std::numeric_limits<int64_t>::max());  // the page gets all that waits
  // First: it answers what it was asked last.
  delete std::exchange(page_, nullptr);
}

// --- Loading ---

void EnginePage::load(const desk::WebRequest& request) {
  QWebEngineHttpRequest http(QUrl(request.url), request.method == "POST"
                                                    ? QWebEngineHttpRequest::Post
                                                    : QWebEngineHttpRequest::Get);
  for (auto header = request.headers.begin(); header != request.headers.end(); ++header) {
    http.setHeader(header.key(), header.value());
  }
  if (!request.usesCache) http.setHeader("Cache-Control", "no-cache");
  http.setPostData(request.body);
  page_->load(http);
}

void EnginePage::loadHtml(const QByteArray& html, const QString& baseUrl) {
  page_->setHtml(QString::fromUtf8(html), QUrl(baseUrl));
}

void EnginePage::stop() {
  stopped_ = page_->isLoading();
  page_->triggerAction(QWebEnginePage::Stop);
}
void EnginePage::reload() {
  page_->triggerAction(QWebEnginePage::Reload);
}
void EnginePage::goBack() {
  page_->triggerAction(QWebEnginePage::Back);
}
void EnginePage::goForward() {
  page_->triggerAction(QWebEnginePage::Forward);
}
bool EnginePage::canGoBack() const {
  return page_->action(QWebEnginePage::Back)->isEnabled();
}
bool EnginePage::canGoForward() const {
  return page_->action(QWebEnginePage::Forward)->isEnabled();
}
QString EnginePage::url() const {
  return page_->url().toString(QUrl::FullyEncoded);
}

/// To the engine, a script's click() is the user's, too.
WebNavigation EnginePage::kindOf(QWebEnginePage::NavigationType type) const {
  const bool isUsers = lastInputMs_ && base::clock().monotonicMs() - *lastInputMs_ < kInputCountsMs;
  const WebNavigation kind = navigationOf(type);
  return kind == WebNavigation::linkClicked && !isUsers ? WebNavigation::other : kind;
}

bool EnginePage::accept(const QUrl& url, QWebEnginePage::NavigationType type, bool isMainFrame) {
  if (isOwnScheme(url.scheme()) && !isMainFrame) {
    // Pages send messages this way, often several at once; the script hears of none of them.
    const QString text = url.toString(QUrl::FullyEncoded);
    const WebNavigation kind = kindOf(type);
    QTimer::singleShot(0, this, [this, text, kind] { events_.mayStart(text, kind); });
    return false;
  }
  if (isOwnScheme(url.scheme())) {
    // Never loaded. The script tells the exact text, sooner or later; else this one has to do.
    ownJump_ = url;
    ownKind_ = kindOf(type);
    ownTimer_.start(isExact() ? 0 : 150);
    return false;
  }
  if (!isMainFrame) return true;
  const bool accepted = events_.mayStart(url.toString(QUrl::FullyEncoded), kindOf(type));
  refused_ = !accepted;
  return accepted;
}

bool EnginePage::isExact() const {
  const auto plain = [](const QUrl& url) { return url.toString().toLower(); };
  return plain(QUrl(exactText_)) == plain(ownJump_);
}

void EnginePage::leaveForOwn() {
  ownTimer_.stop();
  const QString url = isExact() ? exactText_ : ownJump_.toString(QUrl::FullyEncoded);
  exactText_.clear();
  events_.mayStart(url, ownKind_);
}

void EnginePage::loadChanged(const QWebEngineLoadingInfo& info) {
  scriptsAnswered(lastScript_);
  const auto fail = [&](const QString& domain, int code) {
    events_.failed({domain, code, info.errorString(), {}});
  };
  switch (info.status()) {
    case QWebEngineLoadingInfo::LoadStartedStatus:
      return events_.started();
    case QWebEngineLoadingInfo::LoadSucceededStatus:
      // The surface may be a new one, which nobody listens to yet.
      stale_ = true;
      scrolling_ = false;  // a process that has ended never answers
      events_.repainted();
      if (focused_) setFocused(true);
      return events_.finished();
    case QWebEngineLoadingInfo::LoadStoppedStatus:
    case QWebEngineLoadingInfo::LoadFailedStatus:
      if (std::exchange(refused_, false)) return fail(QStringLiteral("WebKitErrorDomain"), 102);
      if (std::exchange(stopped_, false))
        return fail(platform::kHttpErrorDomain, platform::httpCancelled);
      return fail(platform::kHttpErrorDomain, failureCode(info));
  }
}

// --- Scripts ---

void EnginePage::evaluate(const QString& expression, std::function<void(const QVariant&)> answer) {
  steps_.push_back({false, [=, this] { run(expression, answer); }});
  scriptsAnswered(0);
}

void EnginePage::sendInput(std::function<void(QQuickWidget&)> send) {
  steps_.push_back({true, [this, send = std::move(send)] {
                      QQuickWidget* surface = this->surface();
                      if (!surface) return;
                      send(*surface);
                      run({}, nullptr);
                    }});
  scriptsAnswered(0);
}

/// What nobody asks for is nothing: the engine would copy the value with all that it leads to,
/// which can be the whole page.
void EnginePage::run(const QString& expression,
                     const std::function<void(const QVariant&)>& answer) {
  // One that a load overtakes may never be answered.
  const int64_t number = page_->isLoading() ? 0 : ++lastScript_;
  page_->runJavaScript(answer ? expression : expression + "\nvoid 0;",
                       [=, this](const QVariant& value) {
                         scriptsAnswered(number);
                         if (answer) answer(value);
                       });
}

/// Input reaches the page by another road than scripts. Where one overtook the other in a page that
/// is late, letters were lost, and a button changed the line that was clicked next. So each waits
/// for the other. The page tells only of scripts: an empty one stands for the input before it.
void EnginePage::scriptsAnswered(int64_t last) {
  lastAnswered_ = std::max(lastAnswered_, last);
  while (!steps_.empty() && (steps_.front().isInput == wasInput_ || lastAnswered_ >= lastScript_)) {
    const Step step = std::move(steps_.front());
    steps_.pop_front();
    wasInput_ = step.isInput;
    step.run();
  }
}

void EnginePage::addScript(const QString& source, QWebEngineScript::ScriptWorldId world) {
  QWebEngineScript script;
  script.setSourceCode(source);
  script.setInjectionPoint(QWebEngineScript::DocumentCreation);
  script.setWorldId(world);
  page_->scripts().insert(script);
}

void EnginePage::addHandler(const QString& name) {
  const QByteArray quoted = QJsonDocument(QJsonArray{name}).toJson(QJsonDocument::Compact);
  addScript(QStringLiteral("zelvarHandlers.__add(%1[0]);").arg(QString::fromUtf8(quoted)),
            QWebEngineScript::MainWorld);
}

QString EnginePage::userAgent() const {
  return page_->profile()->httpUserAgent();
}
void EnginePage::setUserAgent(const QString& agent) {
  page_->profile()->setHttpUserAgent(agent);
}

void EnginePage::setRequestUserAgent(const QString& agent) {
  page_->setUrlRequestInterceptor(
      std::make_unique<UserAgentHeader>(agent.toUtf8(), page_).release());
}

// --- Picture and events ---

/// The engine makes a new one when a page comes from elsewhere.
QQuickWidget* EnginePage::surface() const {
  return qobject_cast<QQuickWidget*>(view_.focusProxy());
}

void EnginePage::resize(QSizeF points, double scale) {
  scale_ = scale / view_.devicePixelRatioF();
  view_.resize((points * scale_).toSize());
  view_.setZoomFactor(std::clamp(scale_, 0.25, 5.0));
}

bool EnginePage::eventFilter(QObject* object, QEvent* event) {
  if (event->type() == QEvent::Paint && object == surface()) {
    stale_ = true;
    events_.repainted();
  }
  return false;
}

QImage EnginePage::picture() {
  QQuickWidget* surface = this->surface();
  if (!surface) return picture_;
  surface->removeEventFilter(this);  // once each
  surface->installEventFilter(this);
  if (!std::exchange(stale_, false) && !picture_.isNull()) return picture_;
  const QImage now = surface->grabFramebuffer();
  if (!now.isNull()) picture_ = now.convertToFormat(QImage::Format_RGB32);
  picture_.setDevicePixelRatio(1);
  return picture_;
}

/// The page tells late where it was put, when it may have to be elsewhere already.
bool EnginePage::wasGiven(QPointF offset) {
  const auto found = std::ranges::find_if(
      given_, [&](QPointF each) { return (each - offset).manhattanLength() <= 1; });
  if (found == given_.end()) return false;
  given_.erase(given_.begin(), found + 1);
  return true;
}

/// One at a time, and always the newest.
void EnginePage::scrollTo(QPointF offset) {
  wanted_ = offset;
  // The view follows the page, which would tell nothing of a place that it is at.
  const bool isThere = given_.isEmpty() && page_->scrollPosition() / page_->zoomFactor() == offset;
  if (isThere || std::exchange(scrolling_, true)) return;
  given_ << offset;
  const auto script = QStringLiteral("window.scrollTo(%1, %2)").arg(offset.x()).arg(offset.y());
  page_->runJavaScript(script, kOwnWorld, [this, offset](const QVariant&) {
    if (!page_) return;
    scrolling_ = false;
    if (wanted_ != offset) scrollTo(wanted_);
  });
}

void EnginePage::scrollSideways(double y, double distance) {
  page_->runJavaScript(QStringLiteral("scrollSideways(%1, %2)").arg(y).arg(distance), kOwnWorld);
}

/// The engine counts the clicks itself: which are double ones, it tells by their times. It looks
/// once more, at the whole pixel, for the letter where a drag began, and selects nothing if that is
/// another one. Where one writes, only a drag that has left the view scrolls it: a line at its edge
/// would end the selection somewhere else.
void EnginePage::mouse(Mouse what, QPointF at) {
  if (what != Mouse::move) noteInput();
  const auto time = static_cast<quint64>(base::clock().monotonicMs());
  const Qt::KeyboardModifiers held = QGuiApplication::keyboardModifiers();
  sendInput([=, this](QQuickWidget& surface) {
    QPointF place = (at * scale_).toPoint();
    const bool isInside = place.y() >= 0 && place.y() < surface.height();
    if (what == Mouse::move && isInside && surface.inputMethodQuery(Qt::ImEnabled).toBool()) {
      const double lowest = surface.height() - kScrollingEdge;
      place.setY(std::min(std::max(place.y(), kScrollingEdge), lowest));
    }
    const bool isDown = what != Mouse::up;
    const auto type = what == Mouse::move ? QEvent::MouseMove
                      : isDown            ? QEvent::MouseButtonPress
                                          : QEvent::MouseButtonRelease;
    QMouseEvent event(type, place, place, what == Mouse::move ? Qt::NoButton : Qt::LeftButton,
                      isDown ? Qt::LeftButton : Qt::NoButton, held);
    event.setTimestamp(time);
    QCoreApplication::sendEvent(&surface, &event);
  });
}

void EnginePage::openMenu(QPointF at) {
  const auto time = static_cast<quint64>(base::clock().monotonicMs());
  sendInput([=, place = at * scale_](QQuickWidget& surface) {
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
      const auto held = type == QEvent::MouseButtonPress ? Qt::RightButton : Qt::NoButton;
      QMouseEvent event(type, place, place, Qt::RightButton, held, Qt::NoModifier);
      event.setTimestamp(time);
      QCoreApplication::sendEvent(&surface, &event);
    }
  });
}

void EnginePage::noteInput() {
  lastInputMs_ = base::clock().monotonicMs();
  alerts_ = 0;
}

void EnginePage::keyEvent(QKeyEvent& event) {
  noteInput();
  if (event.type() == QEvent::KeyPress && event.matches(QKeySequence::Paste)) {
    if (!canPaste()) return;
    hideAddressOfPicture();
  }
  sendInput([kept = std::shared_ptr<QEvent>(event.clone())](QQuickWidget& surface) {
    QCoreApplication::sendEvent(&surface, kept.get());
  });
}

/// The engine would underline the letter behind a format without a length, which fcitx sends.
void EnginePage::inputMethodEvent(QInputMethodEvent& event) {
  QList<QInputMethodEvent::Attribute> attributes = event.attributes();
  attributes.removeIf([](const auto& each) {
    return each.type == QInputMethodEvent::TextFormat && each.length == 0;
  });
  const auto kept = std::make_shared<QInputMethodEvent>(event.preeditString(), attributes);
  kept->setCommitString(event.commitString(), event.replacementStart(), event.replacementLength());
  sendInput([kept](QQuickWidget& surface) { QCoreApplication::sendEvent(&surface, kept.get()); });
}

QByteArray EnginePage::clipboardFile(int index) {
  const QMimeData* const data = QApplication::clipboard()->mimeData();
  if (!data) return {};
  QStringList paths;
  for (const QUrl& url : data->urls()) {
    if (url.isLocalFile()) paths << url.toLocalFile();
  }
  if (!paths.isEmpty()) return platform::files::read(paths.value(index)).value_or(QByteArray());
  // Packed as it is: to unpack a photo takes a while.
  const QStringList formats = data->formats().filter(QRegularExpression("^image/"));
  return data->data(formats.contains("image/png") ? "image/png" : formats.value(0));
}

QVariant EnginePage::inputMethodQuery(Qt::InputMethodQuery query) {
  QQuickWidget* surface = this->surface();
  if (!surface) return {};
  const QVariant answer = surface->inputMethodQuery(query);
  if (query != Qt::ImCursorRectangle) return answer;
  const QRectF caret = answer.toRectF();
  return QRectF(caret.topLeft() / scale_, caret.size() / scale_);
}

/// Behind what was typed before: a page without the keyboard drops letters that come late.
void EnginePage::setFocused(bool focused) {
  focused_ = focused;
  sendInput([focused](QQuickWidget& surface) {
    if (!surface.rootObject()) return;
    QFocusEvent event(focused ? QEvent::FocusIn : QEvent::FocusOut, Qt::OtherFocusReason);
    // Past the widget, which passes focus on only inside the active window. Without it, a page
    // shows no caret.
    for (QQuickItem* item : surface.rootObject()->childItems()) {
      QCoreApplication::sendEvent(item, &event);
    }
  });
}

}  // namespace web
