#include "platform/desk/WebView.h"

#include <QUrl>

#include "platform/desk/TypedText.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/touch/PanGesture.h"
#include "platform/ui/touch/Touch.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"

namespace desk {

/// The page's picture, which stays in place while the scroll view's offset moves.
class WebView::Surface final : public ui::View {
 public:
  explicit Surface(WebView& owner) : owner_(owner) { setTakesTouches(false); }
  void paint(QPainter& painter, const QRectF& rect) override {
    const QImage picture = owner_.page_ ? owner_.page_->picture() : QImage();
    if (!picture.isNull()) ui::drawPixels(painter, rect, picture);
  }

 private:
  WebView& owner_;
};

namespace {

/// What the event types; null for one that does not.
QString textOf(const QEvent& event) {
  if (event.type() == QEvent::InputMethod) {
    const auto& typed = static_cast<const QInputMethodEvent&>(event);
    return typed.commitString() + typed.preeditString();
  }
  if (event.type() != QEvent::KeyPress) return {};
  return typedText(static_cast<const QKeyEvent&>(event));
}

/// Drags scroll; everything else is the page's.
class PageScroll final : public ui::ScrollView {
 public:
  explicit PageScroll(std::function<WebPage*()> page, std::function<void()> tapped)
      : page_(std::move(page)), tapped_(std::move(tapped)) {
    setAlwaysBounceVertical(true);
  }

  void touchesBegan(const ui::Touch& touch) override {
    pressedAt_ = touch.in(this) - offset();
    send(WebPage::Mouse::down, touch);
  }
  void touchesMoved(const ui::Touch& touch) override { send(WebPage::Mouse::move, touch); }
  void touchesEnded(const ui::Touch& touch) override {
    tapped_();
    send(WebPage::Mouse::up, touch);
  }
  void touchesCancelled(const ui::Touch&) override {
    WebPage* const page = page_();
    if (!page) return;
    // Back, so that nothing stays selected, and let go far away, so that nothing counts as clicked.
    page->mouse(WebPage::Mouse::move, pressedAt_);
    page->mouse(WebPage::Mouse::up, {-1000, -1000});
  }

 protected:
  void scrolled() override {
    if (WebPage* page = page_()) page->scrollTo(offset());
  }

 private:
  void send(WebPage::Mouse what, const ui::Touch& touch) {
    if (WebPage* page = page_()) page->mouse(what, touch.in(this) - offset());
  }

  std::function<WebPage*()> page_;
  std::function<void()> tapped_;
  QPointF pressedAt_;
};

/// Whether keys and rolls to the side turn pages around the view.
bool isAmongPages(const ui::View& view) {
  for (ui::View* each = view.parent(); each; each = each->parent()) {
    auto* const pages = dynamic_cast<ui::ScrollView*>(each);
    if (pages && pages->isScrollEnabled() && pages->pan().follows({1, 0})) return true;
  }
  return false;
}

/// A wheel that rolls sideways. Fingers are the page's.
class SidewaysWheel final : public ui::PanGesture {
 public:
  bool follows(QPointF way) const override {
    return std::abs(way.x()) > std::abs(way.y()) && !isAmongPages(*view());
  }
  bool takesWheel() const override { return true; }

 private:
  bool startsOn(const ui::Touch&) const override { return false; }
};

}  // namespace

WebView::WebView()
    : page_(WebPage::make(*this)),
      surface_(add(std::make_shared<Surface>(*this))),
      scroll_(add(std::make_shared<PageScroll>([this] { return page_.get(); },
                                               [this] {
                                                 if (!isAmongPages(*this)) becomeFocus();
                                               }))) {
  setBackgroundColor(Qt::white);
  setClips(true);
  if (!page_) return;
  const auto wheel = std::make_shared<SidewaysWheel>();
  wheel->addTarget(weakly([this, wheel = wheel.get()](ui::Gesture&) {
    page_->scrollSideways(wheel->location(this).y(), -wheel->translation(this).x());
    wheel->setTranslation({}, this);
  }));
  addGesture(wheel);
}

WebView::~WebView() = default;

void WebView::layout() {
  surface_->setFrame(bounds());
  scroll_->setFrame(bounds());
  if (page_ && !size().isEmpty()) page_->resize(size(), ui::Screen::main().scale());
}

void WebView::didMoveToWindow() {
  if (!window()) endEditing();
}

// --- What the app asks ---

void WebView::load(const WebRequest& request) {
  if (page_) page_->load(request);
}
void WebView::loadFile(const QString& path) {
  loadUrl(QString::fromLatin1(QUrl::fromLocalFile(path).toEncoded()));
}
void WebView::loadHtml(const QByteArray& html, const QString& baseUrl) {
  if (page_) page_->loadHtml(html, baseUrl);
}
void WebView::stop() {
  if (page_) page_->stop();
}
void WebView::reload() {
  if (page_) page_->reload();
}
void WebView::goBack() {
  if (page_) page_->goBack();
}
void WebView::goForward() {
  if (page_) page_->goForward();
}
void WebView::evaluate(const QString& script, std::function<void(const QVariant&)> answer) {
  if (page_) page_->evaluate(script, std::move(answer));
}
void WebView::addHandler(const QString& name) {
  if (page_) page_->addHandler(name);
}

// --- The keyboard ---

void WebView::becomeFocus() {
  if (!page_ || !window()) return;
  take(*this);
  updateCaret();
  if (const auto delegate = delegate_.lock()) delegate->didTakeKeyboard(*this);
}
void WebView::updateCaret() {
  if (page_) page_->setFocused(current() == this && ui::Screen::main().hasKeyboard());
}
void WebView::keyEvent(QKeyEvent& event) {
  if (!takesKeys_) {
    waitingKeys_.emplace_back(event.clone());
  } else if (page_) {
    page_->keyEvent(event);
  }
}
void WebView::setTakesKeys(bool takes) {
  takesKeys_ = takes;
  if (!takes) return;
  for (const auto& event : std::exchange(waitingKeys_, {})) {
    if (event->type() == QEvent::InputMethod) {
      inputMethodEvent(static_cast<QInputMethodEvent&>(*event));
    } else {
      keyEvent(static_cast<QKeyEvent&>(*event));
    }
  }
}
bool WebView::hasWaitingText() const {
  return std::ranges::any_of(waitingKeys_,
                             [](const auto& event) { return !textOf(*event).isEmpty(); });
}
void WebView::inputMethodEvent(QInputMethodEvent& event) {
  if (!takesKeys_) {
    waitingKeys_.emplace_back(event.clone());
  } else if (page_) {
    page_->inputMethodEvent(event);
  }
}
QVariant WebView::inputMethodQuery(Qt::InputMethodQuery query) {
  if (!page_) return {};
  // A page that has not loaded has no field yet, and would turn the input method off.
  if (!takesKeys_ && query == Qt::ImEnabled) return true;
  const QVariant answer = page_->inputMethodQuery(query);
  if (query != Qt::ImCursorRectangle) return answer;
  return convert(answer.toRectF(), nullptr);
}

// --- What the page tells ---

bool WebView::mayStart(const QString& url, WebNavigation kind) {
  const auto delegate = delegate_.lock();
  return !delegate || delegate->shouldStartLoad(*this, url, kind);
}

void WebView::started() {
  if (const auto delegate = delegate_.lock()) delegate->didStartLoad(*this);
}

void WebView::finished() {
  if (const auto delegate = delegate_.lock()) delegate->didFinishLoad(*this);
}

void WebView::failed(const platform::Error& error) {
  if (const auto delegate = delegate_.lock()) delegate->didFailLoad(*this, error);
}

void WebView::progressed(double share) {
  if (const auto delegate = delegate_.lock()) delegate->didProgress(*this, share);
}

void WebView::titled(const QString& title) {
  title_ = title;
  if (const auto delegate = delegate_.lock()) delegate->didChangeTitle(*this, title);
}

void WebView::said(const QString& handler, const QVariant& message) {
  if (const auto delegate = delegate_.lock()) delegate->didReceiveMessage(*this, handler, message);
}

void WebView::alerted(const QString& text) {
  const auto alert = ui::Alert::make(QString(), text);
  alert->addCancel(QStringLiteral("确定"));
  alert->show(nearestController());
}

void WebView::sized(QSizeF content) {
  scroll_->setContentSize(content);
}

void WebView::scrolled(QPointF offset) {
  if (scroll_->isDragging() || scroll_->isDecelerating()) return;
  if ((offset - scroll_->offset()).manhattanLength() > 1) scroll_->setOffset(offset);
}

/// The page doesn't tell when its caret moves, beside which an input method opens its list.
void WebView::repainted() {
  surface_->setNeedsDisplay();
  ui::Host* const host = ui::Screen::main().host();
  if (host && ui::KeyTarget::current() == this) host->inputStateChanged();
}

}  // namespace desk
