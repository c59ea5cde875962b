#include "platform/ui/pages/Presentation.h"

#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"

namespace ui {

Presentation::Presentation(ViewController& presenter, PagePtr page)
    : presenter_(&presenter), page_(std::move(page)) {}

void Presentation::moveTo(ViewController& presenter) {
  presenter_ = &presenter;
  page_->presenting_ = &presenter;
}

void Presentation::handOver(ViewController& leaving, ViewController& heir) {
  for (const PagePtr& child : leaving.children_) handOver(*child, heir);
  if (!leaving.presentation_ || leaving.presentation_->leaving_) return;
  if (leaving.presentation_->isOverPage()) return;
  const auto own = std::exchange(leaving.presentation_, nullptr);
  ViewController* top = &heir;
  while (top->presentation_ && !top->presentation_->leaving_) top = top->presented();
  own->moveTo(*top);
  top->presentation_ = own;
}

bool Presentation::isOverPage() const {
  return page_->presentationStyle() == PresentationStyle::overPage;
}

void Presentation::slide(bool animated, bool in, std::function<void()> then) {
  const ViewPtr view = page_->view();
  if (!animated) return then();
  const auto finished = [then = std::move(then)](bool) { then(); };
  page_->animatePresentation(in, finished);
}

void Presentation::show(bool animated, std::function<void()> completion) {
  const auto self = shared_from_this();
  const PagePtr presenter = presenter_.lock();
  page_->presenting_ = presenter.get();
  ViewController* base = presenter.get();
  while (base->parent()) base = base->parent();
  View* host = isOverPage() ? presenter->view().get() : presenter->view()->window();
  if (!host && !isOverPage()) host = Screen::main().keyWindow();
  if (!host) {
    if (completion) completion();
    return;
  }
  host_ = std::static_pointer_cast<View>(host->shared_from_this());
  if (page_->presentationStyle() == PresentationStyle::fullScreen) below_ = strong(base);

  page_->beingPresented_ = true;
  if (below_) below_->beginAppearance(false, animated);
  page_->beginAppearance(true, animated);
  const ViewPtr view = page_->view();
  view->setFrame(host->bounds());
  view->setResizing(kFills);
  if (!isOverPage()) page_->setBarInsets(QMarginsF(0, Screen::main().statusBarHeight(), 0, 0));
  host->add(view);
  slide(animated, true, [self, completion = std::move(completion)] {
    if (!self->leaving_) {
      if (self->below_ && self->below_->view()->parent()) {
        self->below_->view()->removeFromParent();
        self->belowGone_ = true;
      }
      if (self->below_) self->below_->endAppearance();
      self->page_->endAppearance();
      self->page_->beingPresented_ = false;
    }
    if (completion) completion();
  });
}

void Presentation::leave(bool animated, std::function<void()> completion) {
  if (std::exchange(leaving_, true)) {
    if (completion) completion();
    return;
  }
  const auto self = shared_from_this();
  // What it presents itself goes with it, unseen.
  if (page_->presentation_) page_->presentation_->leave(false, {});
  const ViewPtr view = page_->view();
  page_->beingDismissed_ = true;
  page_->beginAppearance(false, animated);
  if (below_) {
    below_->beginAppearance(true, animated);
    const auto host = host_.lock();
    if (belowGone_ && host) {
      below_->view()->setFrame(host->bounds());
      host->insertBelow(below_->view(), view.get());
    }
  }
  slide(animated, false, [self, view, completion = std::move(completion)] {
    view->removeFromParent();
    self->page_->endAppearance();
    if (self->below_) self->below_->endAppearance();
    self->page_->beingDismissed_ = false;
    self->page_->beingPresented_ = false;  // it may have left before it was there
    self->page_->presenting_ = nullptr;
    const PagePtr presenter = self->presenter_.lock();
    if (presenter && presenter->presentation_ == self) presenter->presentation_ = nullptr;
    if (completion) completion();
  });
}

}  // namespace ui
