#include "platform/ui/pages/ViewController.h"

#include <algorithm>
#include <utility>

#include "base/Executor.h"
#include "base/Process.h"
#include "platform/ui/Calls.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/Presentation.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/pages/TopPage.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"

namespace ui {
namespace {

struct Watcher {
  std::shared_ptr<PageWatcher> watcher = std::make_shared<PageWatcher>();
};

PageWatcher& watcher() {
  return *base::shared<Watcher>()->watcher;
}

}  // namespace

ViewController::ViewController() = default;

ViewController::~ViewController() {
  for (const auto& child : children_) child->parent_ = nullptr;
  if (presentation_) presentation_->page().presenting_ = nullptr;
  if (!view_) return;
  view_->controller_ = nullptr;
  if (view_->parent()) view_->removeFromParent();
}

void ViewController::setWatcher(std::shared_ptr<PageWatcher> watcher) {
  base::shared<Watcher>()->watcher = watcher ? std::move(watcher) : std::make_shared<PageWatcher>();
}

const ViewPtr& ViewController::view() {
  if (view_) return view_;
  watcher().willLoad(*this);
  view_ = makeView();
  view_->controller_ = this;
  Calls::current().didLoad(*this);
  watcher().didLoad(*this);
  return view_;
}

ViewPtr ViewController::makeView() {
  auto view = std::make_shared<View>(Screen::main().bounds());
  view->setBackgroundColor(Qt::white);
  return view;
}

void ViewController::setTitle(const QString& title) {
  title_ = title;
  navigationItem()->setTitle(title);
  tabBarItem()->setTitle(title);
}

// --- Appearance ---

std::vector<PagePtr> ViewController::appearingChildren() const {
  std::vector<PagePtr> pages;
  for (const auto& child : children_) {
    if (child->isViewLoaded() && child->view_->isInside(view_.get())) pages.push_back(child);
  }
  return pages;
}

void ViewController::beginAppearance(bool appears, bool animated) {
  const Presence wanted = appears ? Presence::appearing : Presence::disappearing;
  const Presence reached = appears ? Presence::shown : Presence::hidden;
  if (presence_ == wanted || presence_ == reached) return;
  const auto self = strong(this);
  presence_ = wanted;
  appearsAnimated_ = animated;
  ++appearance_;
  view();
  if (appears) {
    movingIn_ = !wasIn_ && parent_;
    wasIn_ = true;
    watcher().willAppear(*this);
    Calls::current().willAppear(*this, animated);
  } else {
    Calls::current().willDisappear(*this, animated);
  }
  if (!forwardsAppearance()) return;
  for (const auto& child : appearingChildren()) child->beginAppearance(appears, animated);
  if (presentation_ && presentation_->isOverPage() && !presentation_->isLeaving()) {
    presentation_->page().beginAppearance(appears, animated);
  }
}

void ViewController::endAppearance() {
  if (presence_ != Presence::appearing && presence_ != Presence::disappearing) return;
  const auto self = strong(this);
  const bool appeared = presence_ == Presence::appearing;
  const bool animated = appearsAnimated_;
  presence_ = appeared ? Presence::shown : Presence::hidden;
  animating_ = false;
  if (appeared) {
    Calls::current().didAppear(*this, animated);
    watcher().didAppear(*this);
  } else {
    watcher().didDisappear(*this);
    Calls::current().didDisappear(*this, animated);
  }
  movingIn_ = movingOut_ = false;
  if (!forwardsAppearance()) return;
  for (const auto& child : appearingChildren()) child->endAppearance();
  if (presentation_ && presentation_->isOverPage()) presentation_->page().endAppearance();
}

/// Pages whose view is put into a window or taken out by hand. Those that a container moves have
/// begun already.
void ViewController::viewWillMoveToWindow(Window* window) {
  if (parent_ && !parent_->forwardsAppearance()) return;
  if (window && presence_ == Presence::hidden) {
    if (parent_ && parent_->presence_ == Presence::hidden) return;
    beginAppearance(true, false);
    base::postToMain(weakly([this, number = appearance_] {
      if (number != appearance_) return;
      if (view_ && view_->window()) view_->layoutNow();
      endAppearance();
    }));
  }
  if (!window && (presence_ == Presence::shown || presence_ == Presence::appearing)) {
    takenOut_ = true;
    beginAppearance(false, false);
  }
}

void ViewController::viewDidMoveToWindow() {
  if (std::exchange(takenOut_, false)) endAppearance();
}

// --- Layout ---

void ViewController::viewWillLayout() {
  applyScrollInsets();
  viewWillLayoutSubviews();
}
void ViewController::viewDidLayout() {
  viewDidLayoutSubviews();
}

void ViewController::setBarInsets(const QMarginsF& insets) {
  if (insets == barInsets_) return;
  barInsets_ = insets;
  if (!view_) return;
  applyScrollInsets();
  barInsetsChanged();
  view_->setNeedsLayout();
}

/// By difference: what the page itself put into the inset stays.
void ViewController::applyScrollInsets() {
  auto scroll = std::dynamic_pointer_cast<ScrollView>(view_);
  for (size_t i = 0; !scroll && i < view_->children().size(); ++i) {
    scroll = std::dynamic_pointer_cast<ScrollView>(view_->children()[i]);
  }
  const QMarginsF wanted = adjustsInsets_ && scroll ? barInsets_ : QMarginsF();
  const auto old = std::dynamic_pointer_cast<ScrollView>(insetView_.lock());
  insetView_ = scroll;
  // A list that moves with its inset may lay the page out, which leads here again.
  if (old != scroll) {
    const QMarginsF applied = std::exchange(appliedInsets_, {});
    if (old) old->addToInset(QMarginsF() - applied);
  }
  if (!scroll || wanted == appliedInsets_) return;
  scroll->addToInset(wanted - std::exchange(appliedInsets_, wanted));
}

bool ViewController::hidesStatusBar() const {
  if (parent_) return parent_->hidesStatusBar();
  const bool isOverOther = presenting_ && presentationStyle_ != PresentationStyle::fullScreen;
  return isOverOther && innermostPage(*presenting_).hidesStatusBar();
}

// --- Containers ---

void ViewController::addChild(const PagePtr& child) {
  if (!child || child->parent_ == this) return;
  if (child->parent_) child->removeFromParent();
  child->willMoveToParent(this);
  children_.push_back(child);
  child->parent_ = this;
  child->didMoveToParent(this);
}

void ViewController::removeFromParent() {
  if (!parent_) return;
  const auto self = strong(this);
  willMoveToParent(nullptr);
  movingOut_ = true;
  if (view_ && view_->parent()) view_->removeFromParent();
  if (presence_ == Presence::disappearing) endAppearance();
  movingOut_ = false;
  wasIn_ = false;
  if (parent_) {
    ViewController* heir = parent_;
    while (heir->parent_) heir = heir->parent_;
    Presentation::handOver(*this, *heir);
    std::erase(parent_->children_, self);
  }
  parent_ = nullptr;
  didMoveToParent(nullptr);
}

NavigationController* ViewController::navigationController() const {
  for (ViewController* page = parent_; page; page = page->parent_) {
    if (auto* navigation = dynamic_cast<NavigationController*>(page)) return navigation;
  }
  return nullptr;
}

TabBarController* ViewController::tabBarController() const {
  for (ViewController* page = parent_; page; page = page->parent_) {
    if (auto* tabs = dynamic_cast<TabBarController*>(page)) return tabs;
  }
  return nullptr;
}

std::shared_ptr<NavigationItem> ViewController::navigationItem() {
  if (!navigationItem_) {
    navigationItem_ = NavigationItem::make();
    if (!title_.isNull()) navigationItem_->setTitle(title_);
  }
  return navigationItem_;
}

const std::shared_ptr<TabBarItem>& ViewController::tabBarItem() {
  if (!tabBarItem_) {
    tabBarItem_ = std::make_shared<TabBarItem>();
    tabBarItem_->setTitle(title_);
  }
  return tabBarItem_;
}

// --- Presenting ---

ViewController* ViewController::presented() const {
  return presentation_ ? &presentation_->page() : nullptr;
}

void ViewController::present(PagePtr page, bool animated, std::function<void()> completion) {
  if (!page || page->presenting_ || page.get() == this) return;
  if (presentation_ && !presentation_->isLeaving()) {  // on top of what is there
    return presentation_->page().present(std::move(page), animated, std::move(completion));
  }
  presentation_ = std::make_shared<Presentation>(*this, std::move(page));
  presentation_->show(animated, std::move(completion));
}

void ViewController::dismiss(bool animated, std::function<void()> completion) {
  if (const auto mine = presentation_) return mine->leave(animated, std::move(completion));
  for (ViewController* page = this; page; page = page->parent_) {
    if (!page->presenting_) continue;
    const auto presentation = page->presenting_->presentation_;
    if (presentation && &presentation->page() == page) {
      return presentation->leave(animated, std::move(completion));
    }
  }
  if (completion) completion();
}

void ViewController::leave(bool animated, std::function<void()> completion) {
  const PagePtr below = presenting_ ? strong(presenting_) : nullptr;
  const auto own = below ? below->presentation_ : nullptr;
  if (!own || &own->page() != this) {
    // An alert whose presenter has died is held by itself alone.
    const Window* const window = view_ ? view_->window() : nullptr;
    if (!presenting_ && !parent_ && window && window->rootController().get() != this) {
      view_->removeFromParent();
    }
    if (completion) completion();
    return;
  }
  if (presentation_ && !presentation_->isLeaving()) {
    const auto above = std::exchange(presentation_, nullptr);
    above->moveTo(*below);
    below->presentation_ = above;
  }
  own->leave(animated, std::move(completion));
}

void ViewController::animatePresentation(bool in, Finished finished) {
  const ViewPtr view = this->view();
  const QRectF shown = view->frame();
  const QRectF below = shown.translated(0, shown.height());
  if (in) withoutAnimation([&] { view->setFrame(below); });
  const Movement movement{.seconds = 0.4, .curve = in ? Curve::spring(1) : kEaseInOut};
  animate(
      movement, [&] { view->setFrame(in ? shown : below); }, std::move(finished));
}

}  // namespace ui
