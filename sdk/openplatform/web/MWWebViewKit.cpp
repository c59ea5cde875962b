#include "sdk/openplatform/web/MWWebViewKit.h"

#include "base/Process.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Text.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/pages/BarItem.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"
#include "sdk/openplatform/web/MWWebViewController.h"

using platform::Bundle;

namespace {

constexpr double kSlideSeconds = 0.3;
constexpr auto kBarPicture = "MarvaneOpenApi_IOS_Bundle.bundle/marvaneSDKNavigationBar.png";

struct OpenKits {
  std::vector<MWWebViewKit*> all;
};

std::vector<MWWebViewKit*>& withWindows() {
  return base::shared<OpenKits>()->all;
}

QRectF frameLeftOfScreen() {
  const QRectF screen = ui::Screen::main().bounds();
  return screen.translated(-screen.width(), 0);
}

/// Split before it is decoded, as a script may hold slashes.
QStringList argumentsOf(const platform::Url& url) {
  QStringList arguments = url.rest().section('?', 0, 0).split('/', Qt::SkipEmptyParts).mid(1);
  for (QString& argument : arguments) argument = platform::percentDecoded(argument);
  return arguments;
}

bool isYes(const QString& text) {
  const QChar first = text.isEmpty() ? QChar() : text.front().toLower();
  return first == 'y' || first == 't' || platform::integerValue(text) != 0;
}

/// The app's SDK resources may name a picture for the bar.
void setBarPicture(ui::NavigationController& navigation) {
  const QVariant own =
      Bundle::main()->value("marvaneSDKResource").toMap().value("NavigationBar", kBarPicture);
  const auto file = platform::files::read(Bundle::main()->resource(own.toString()));
  if (!file) return;
  ui::BarLook look = navigation.bar().look();
  look.backgroundImage = ui::Image::decoded(*file);
  navigation.bar().setLook(look);
}

}  // namespace

MWWebViewKit::~MWWebViewKit() {
  delegate_ = nullptr;
  doCloseWithNotAnimation();
}

void MWWebViewKit::openWithUrl(const QString& url, const QString& title,
                               ui::Weak<MWWebViewKitDelegate> delegate) {
  makePage();
  page_->navigationItem()->setLeftItem(
      ui::BarItem::text("关闭", weakly([this](ui::BarItem&) { doClose(); })));

  const auto navigation = std::make_shared<ui::NavigationController>(page_);
  setBarPicture(*navigation);
  window_.open(navigation, frameLeftOfScreen());
  withWindows().push_back(this);
  window_->layoutNow();
  ui::animate(kSlideSeconds, [this] { window_->setFrame(ui::Screen::main().bounds()); });
  loadReqURL(url, title, delegate);
}

std::shared_ptr<ui::ViewController> MWWebViewKit::getViewControllerWithUrl(
    const QString& url, const QString& title, ui::Weak<MWWebViewKitDelegate> delegate) {
  makePage();
  loadReqURL(url, title, delegate);
  return page_;
}

void MWWebViewKit::makePage() {
  doCloseWithNotAnimation();
  page_ = std::make_shared<MWWebViewController>(MWWebViewController::Delegate{
      weakly([this](const QString& next) { return shouldStartLoad(next); }),
      weakly([this](const platform::Error& error) {
        if (const auto told = delegate_.lock()) told->didLoadWithNetworkError(error);
      }),
      weakly([this](const MWWebViewController& gone) {
        if (!window_ && &gone == page_.get()) pageHasGone(std::exchange(page_, nullptr));
      })});
}

void MWWebViewKit::loadReqURL(const QString& url, const QString& title,
                              ui::Weak<MWWebViewKitDelegate> delegate) {
  if (!page_ || isClosing_) return openWithUrl(url, title, delegate);
  requestUrl_ = url;
  delegate_ = delegate;
  page_->loadReqURL(url, title);
}

void MWWebViewKit::evaluate(const QString& script) {
  if (page_ && !script.isEmpty()) page_->evaluate(script);
}

void MWWebViewKit::setNavigationBarHidden(bool hidden, bool animated) {
  const auto navigation = page_ ? page_->navigationController() : nullptr;
  if (navigation) navigation->setBarHidden(hidden, animated);
}

void MWWebViewKit::doClose() {
  if (!window_ || std::exchange(isClosing_, true)) return;
  const auto finish = [this, leaving = ui::Weak<ui::Window>(window_.shared())](bool) {
    if (leaving.get() == window_.shared().get()) doCloseWithNotAnimation();
  };
  ui::animate(
      kSlideSeconds, [this] { window_->setFrame(frameLeftOfScreen()); }, weakly(finish));
}

void MWWebViewKit::doCloseWithNotAnimation() {
  if (!window_) return;
  std::erase(withWindows(), this);
  const auto page = std::exchange(page_, nullptr);
  isClosing_ = false;
  // The page may have asked for this itself, from inside one of its web view's calls.
  platform::Queue::main().async([window = window_.close()] {});
  pageHasGone(page);
}

void MWWebViewKit::closeAllWindows() {
  while (!withWindows().empty()) withWindows().back()->doCloseWithNotAnimation();
}

void MWWebViewKit::pageHasGone(const std::shared_ptr<MWWebViewController>& page) {
  if (const auto told = delegate_.lock()) told->didFinishedWithError(page->error());
}

bool MWWebViewKit::shouldStartLoad(const QString& url) {
  if (!page_) return false;
  const platform::Url link(url);
  if (link.scheme().compare("MWWebViewKit", Qt::CaseInsensitive) == 0) {
    callFromPage(link);
    return false;
  }
  const auto asked = delegate_.lock();
  return !asked || asked->shouldStartLoad(url);
}

void MWWebViewKit::callFromPage(const platform::Url& url) {
  const QStringList arguments = argumentsOf(url);
  const QString first = arguments.value(0);
  const QString second = arguments.value(1);
  const auto item = page_->navigationItem();
  const QMap<QString, std::function<void()>> methods{
      {"setLeftNavigationBarButton-bindingJS-",
       [&] { item->setLeftItem(createNavigationBarButton(first, second)); }},
      {"setRightNavigationBarButton-bindingJS-",
       [&] { item->setRightItem(createNavigationBarButton(first, second)); }},
      {"setNavigationTitle-", [&] { page_->setTitle(first); }},
      {"setNavigationBarHidden-animated-",
       [&] { setNavigationBarHidden(isYes(first), isYes(second)); }},
      {"doClose", [&] { doClose(); }},
      {"doCloseWithNotAnimation", [&] { doCloseWithNotAnimation(); }},
  };
  if (const auto method = methods.value(url.host())) method();
}

std::shared_ptr<ui::BarItem> MWWebViewKit::createNavigationBarButton(const QString& title,
                                                                     const QString& script) {
  const auto button =
      ui::BarItem::text(title, weakly([this, script](ui::BarItem&) { evaluate(script); }));
  button->setBold(title == "完成");
  return button;
}
