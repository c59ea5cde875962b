#include "platform/ui/pages/NavigationController.h"

#include <algorithm>

#include "base/Log.h"
#include "platform/ui/pages/PageTransition.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/touch/PanGesture.h"
#include "platform/ui/view/Screen.h"

namespace ui {
namespace {

/// Only drags that start at the left edge. Texts begin at 16 points, where the mouse selects them.
class EdgePan final : public PanGesture {
 public:
  bool follows(QPointF direction) const override { return direction.x() > std::abs(direction.y()); }

 protected:
  bool startsOn(const Touch& touch) const override { return touch.in(view()).x() < 12; }
  bool goesFirst() const override { return true; }
};

}  // namespace

NavigationController::NavigationController(PagePtr root, std::shared_ptr<NavigationBar> bar)
    : bar_(bar ? std::move(bar) : std::make_shared<NavigationBar>()),
      content_(std::make_shared<View>()),
      backGesture_(std::make_shared<EdgePan>()) {
  content_->setClips(true);
  bar_->setBackAction(weakly([this] { pop(true); }));
  backGesture_->setDelegate(this);
  backGesture_->addTarget(weakly([this](Gesture&) { dragBack(); }));
  if (root) change({root}, NavigationOperation::none, false);
}

NavigationController::~NavigationController() = default;

ViewPtr NavigationController::makeView() {
  auto view = std::make_shared<View>(Screen::main().bounds());
  view->setBackgroundColor(Qt::white);
  return view;
}

void NavigationController::viewDidLoad() {
  content_->setFrame(view()->bounds());
  content_->setResizing(kFills);
  view()->add(content_);
  view()->add(bar_);
  view()->addGesture(backGesture_);
  if (pages_.empty()) return;
  place(*pages_.back());
  content_->add(pages_.back()->view());
  showItem(*pages_.back(), false, true);
}

std::vector<PagePtr> NavigationController::appearingChildren() const {
  return pages_.empty() ? std::vector<PagePtr>() : std::vector<PagePtr>{pages_.back()};
}

ViewController* NavigationController::visiblePage() const {
  ViewController* page = topPage();
  while (page && page->presented()) page = page->presented();
  return page;
}

// --- The stack ---

/// What may go on finds the stack at rest.
bool NavigationController::guard(const char* what, bool animated) {
  if (animated && topPage() && topPage()->isAnimating()) {
    base::logError("UI", topPage()->className() + " is animating when " + what);
    return false;
  }
  if (const auto running = transition_) running->hurry();
  return true;
}

void NavigationController::push(PagePtr page, bool animated) {
  if (!page || std::find(pages_.begin(), pages_.end(), page) != pages_.end()) return;
  if (!guard("push", animated)) return;
  auto pages = pages_;
  pages.push_back(std::move(page));
  change(std::move(pages), NavigationOperation::push, animated);
}

PagePtr NavigationController::pop(bool animated) {
  if (pages_.size() < 2 || !guard("pop", animated)) return nullptr;
  const PagePtr top = pages_.back();
  change({pages_.begin(), pages_.end() - 1}, NavigationOperation::pop, animated);
  return top;
}

std::vector<PagePtr> NavigationController::popTo(const ViewController* page, bool animated) {
  if (page == topPage() || !guard("pop", animated)) return {};
  const auto at = std::find_if(pages_.begin(), pages_.end(),
                               [&](const PagePtr& other) { return other.get() == page; });
  if (at == pages_.end() || at + 1 == pages_.end()) return {};
  const std::vector<PagePtr> leaving(at + 1, pages_.end());
  change({pages_.begin(), at + 1}, NavigationOperation::pop, animated);
  return leaving;
}

std::vector<PagePtr> NavigationController::popToRoot(bool animated) {
  return pages_.empty() ? std::vector<PagePtr>() : popTo(pages_.front().get(), animated);
}

void NavigationController::setPages(std::vector<PagePtr> pages, bool animated) {
  std::erase(pages, nullptr);
  if (const auto running = transition_) running->hurry();
  if (pages == pages_) return;
  const bool known =
      !pages.empty() && std::find(pages_.begin(), pages_.end(), pages.back()) != pages_.end();
  const auto operation = known ? NavigationOperation::pop : NavigationOperation::push;
  change(std::move(pages), operation, animated);
}

void NavigationController::change(std::vector<PagePtr> pages, NavigationOperation operation,
                                  bool animated) {
  const auto self = weak_from_this().expired() ? nullptr : strong(this);
  const PagePtr from = pages_.empty() ? nullptr : pages_.back();
  const PagePtr to = pages.empty() ? nullptr : pages.back();
  std::vector<PagePtr> leaving;
  for (const PagePtr& page : pages_) {
    if (std::find(pages.begin(), pages.end(), page) == pages.end()) leaving.push_back(page);
  }
  const std::vector<PagePtr> before = std::exchange(pages_, std::move(pages));
  for (const PagePtr& page : pages_) addChild(page);
  for (const PagePtr& page : leaving) page->movingOut_ = true;
  if (!isViewLoaded()) {
    for (const PagePtr& page : leaving) page->removeFromParent();
    return;
  }
  if (from == to) {
    for (const PagePtr& page : leaving) page->removeFromParent();
    if (to) showItem(*to, false, true);
    return;
  }
  const bool visible = presence_ == Presence::shown || presence_ == Presence::appearing;
  const bool moves = animated && from && to && visible && view()->window();
  if (moves) from->animating_ = true;
  if (moves && operation == NavigationOperation::push) to->animating_ = true;

  if (from && visible) from->beginAppearance(false, moves);
  if (to) {
    place(*to);
    if (visible) to->beginAppearance(true, moves);
  }
  const auto delegate = delegate_.lock();
  if (!moves) {
    if (to) content_->add(to->view());
    if (to) showItem(*to, false, true);
    placeBars();
    return settle(from, to, leaving, false);
  }
  std::shared_ptr<Animator> animator;
  if (delegate) animator = delegate->animatorFor(*this, operation, *from, *to);
  std::shared_ptr<PercentDriven> interaction = backDrag_;
  if (animator && delegate) interaction = delegate->interactionFor(*this, *animator);
  if (!animator) {
    animator = std::make_shared<SlideAnimator>(operation == NavigationOperation::push);
  }
  transition_ = std::make_shared<PageTransition>(*this, from, to, leaving, before, operation);
  const auto running = transition_;
  running->run(std::move(animator), std::move(interaction));
}

/// The new page lies where it should; the others go and everybody hears of it.
void NavigationController::settle(const PagePtr& from, const PagePtr& to,
                                  const std::vector<PagePtr>& leaving, bool animated) {
  if (from && from->isViewLoaded()) from->view()->removeFromParent();
  if (from) from->endAppearance();
  for (const PagePtr& page : leaving) page->removeFromParent();
  placeBars();
  if (to) to->endAppearance();
  const auto delegate = delegate_.lock();
  if (delegate && to) delegate->didShowPage(*this, *to, animated);
}

// --- Bars ---

bool NavigationController::hidesBottomBar(const ViewController* page) const {
  for (const PagePtr& other : pages_) {
    if (other->hidesBottomBarWhenPushed() && other != pages_.front()) return true;
    if (other.get() == page) break;
  }
  return false;
}

void NavigationController::showItem(ViewController& page, bool animated, bool forward) {
  const auto at = std::find_if(pages_.begin(), pages_.end(),
                               [&](const PagePtr& other) { return other.get() == &page; });
  const bool hasBack = at != pages_.end() && at != pages_.begin();
  bar_->show(page.navigationItem(), hasBack ? (*(at - 1))->navigationItem() : nullptr, animated,
             forward);
}

void NavigationController::moveBars(bool animated) {
  if (!isViewLoaded()) return;
  const auto movePage = [this] {
    if (!topPage()) return;
    place(*topPage());
    topPage()->view()->layoutNow();
  };
  // A page that only arrives has no earlier layout to grow out of.
  if (topPage() && !topPage()->view()->window()) movePage();
  const auto move = [&] {
    placeBars();
    movePage();
  };
  animated ? animate(0.25, move) : move();
}

void NavigationController::setBarHidden(bool hidden, bool animated) {
  if (std::exchange(barHidden_, hidden) != hidden) moveBars(animated);
}

void NavigationController::placeBars() {
  const QRectF area = view()->bounds();
  const double status = Screen::main().statusBarHeight();
  const double height = bar_->sizeThatFits({area.width(), 0}).height();
  bar_->setFrame(QRectF(0, barHidden_ ? -height : status, area.width(), height));
  TabBarController* tabs = tabBarController();
  if (tabs && !transition_) tabs->place();
}

/// Where the page lies and what the bars cover of it.
void NavigationController::place(ViewController& page) {
  const QRectF area = view()->bounds();
  const double status = Screen::main().statusBarHeight();
  const double top = barHidden_ ? status : status + bar_->sizeThatFits({area.width(), 0}).height();
  const TabBarController* tabs = tabBarController();
  double bottom = 0;
  if (tabs && !tabs->isTabBarHidden() && !hidesBottomBar(&page)) {
    bottom = const_cast<TabBarController*>(tabs)->tabBar().height();
  }
  const bool under = page.reachesUnderBars() && (bar_->look().translucent || barHidden_);
  const QRectF frame = under ? area : area.adjusted(0, top, 0, 0);
  const ViewPtr pageView = page.view();
  if (pageView->parent() != content_.get() || !transition_) pageView->setFrame(frame);
  page.setBarInsets(under ? QMarginsF(0, top, 0, bottom) : QMarginsF(0, 0, 0, bottom));
}

void NavigationController::barInsetsChanged() {
  if (topPage()) place(*topPage());
}

void NavigationController::viewDidLayoutSubviews() {
  if (transition_) return;
  placeBars();
  if (topPage()) place(*topPage());
}

// --- The drag from the edge ---

bool NavigationController::gestureShouldBegin(Gesture& gesture) {
  if (&gesture != backGesture_.get()) return true;
  return pages_.size() > 1 && !transition_ && !topPage()->isAnimating() && topPage()->mayGoBack();
}

void NavigationController::dragBack() {
  const double width = std::max(view()->width(), 1.0);
  const double share = std::max(backGesture_->translation(view().get()).x() / width, 0.0);
  switch (backGesture_->state()) {
    case GestureState::began:
      backDrag_ = std::make_shared<PercentDriven>();
      pop(true);
      break;
    case GestureState::changed:
      if (backDrag_) backDrag_->update(share);
      break;
    default: {
      const auto drag = std::exchange(backDrag_, nullptr);
      if (!drag) break;
      const double speed = backGesture_->velocity(view().get()).x();
      const bool goes = backGesture_->state() == GestureState::ended &&
                        (speed > 300 || (share > 0.5 && speed > -300));
      goes ? drag->finish() : drag->cancel();
    }
  }
}

}  // namespace ui
