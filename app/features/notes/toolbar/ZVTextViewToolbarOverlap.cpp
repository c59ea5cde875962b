#include "app/features/notes/toolbar/ZVTextViewToolbarOverlap.h"

#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/view/ImageView.h"

namespace {

constexpr double kGap = 7;
constexpr double kMenuHeight = 46;
constexpr double kFadeSeconds = 0.2;

}  // namespace

ZVTextViewToolbarOverlap::ZVTextViewToolbarOverlap()
    : menuView_(add(std::make_shared<ui::ImageView>(
          autoResizableImageInSize(ui::Image::named("note_submenu_bg"), {91, kMenuHeight})))) {
  setResizing(ui::kFills);
  menuView_->setTakesTouches(true);
}

void ZVTextViewToolbarOverlap::showMenuItems(const Items& items, ui::View& window, QPointF origin) {
  const bool wasOpen = items == menuItems_;
  removeContentView();
  if (wasOpen) return;

  menuItems_ = items;
  double x = kGap;
  for (const auto& item : items) {
    menuView_->add(item)->setFrame({QPointF(x, 8), ZVEditorItem::kSize});
    x += item->width() + kGap;
  }
  menuView_->setFrame({origin.x() - 10, origin.y() - (kMenuHeight - 6), x, kMenuHeight});
  menuView_->setAlpha(0);
  setFrame(window.bounds());
  window.add(ui::strong(this));
  ui::animate(kFadeSeconds, [this] { menuView_->setAlpha(1); });
}

void ZVTextViewToolbarOverlap::removeContentView() {
  menuItems_.clear();
  menuView_->removeChildren();
  removeFromParent();
}

ui::View* ZVTextViewToolbarOverlap::hitTest(QPointF point) {
  return menuView_->frame().contains(point) ? View::hitTest(point) : nullptr;
}
