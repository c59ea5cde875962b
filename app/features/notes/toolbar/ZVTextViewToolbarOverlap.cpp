#include "app/features/notes/toolbar/ZVTextViewToolbarOverlap.h"

#include "platform/ui/motion/Animate.h"
#include "platform/ui/view/ImageView.h"

namespace {

constexpr double kGap = 7;
constexpr double kMenuHeight = 46;
constexpr double kFadeSeconds = 0.2;

/// Stretches right of the tip, which points at the button that opened the menu.
ui::Image menuPicture() {
  const ui::Image picture = ui::Image::named("note_submenu_bg");
  return picture.withCapInsets({50, 20, picture.size().width() - 51, picture.size().height() - 21});
}

}  // namespace

ZVTextViewToolbarOverlap::ZVTextViewToolbarOverlap()
    : menuView_(add(std::make_shared<ui::ImageView>(menuPicture()))) {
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
