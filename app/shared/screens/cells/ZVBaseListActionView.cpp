#include "app/shared/screens/cells/ZVBaseListActionView.h"

#include <cmath>

#include "app/shared/screens/cells/ZVBaseListCollectionViewCell.h"
#include "app/shared/views/drawing/ImageColor.h"
#include "app/shared/views/drawing/ViewSugar.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"

namespace {

constexpr double kRowHeight = 55;
constexpr double kTitleMargins = 30;

struct Entry {
  ListActionMenu menu;
  const char* title;
  uint32_t color;
  uint32_t pressedColor;
};
constexpr Entry kEntries[] = {{kListActionRename, "重命名", 0xC7C7C7, 0x5C5C5C},
                              {kListActionShare, "分享", 0xFF9C00, 0xCC6000},
                              {kListActionDelete, "删除", 0xFF4C22, 0xCC3011}};

}  // namespace

// --- The strip ---

ZVBaseListActionView::ZVBaseListActionView(int64_t menus)
    : View(QRectF(0, 0, 0, kRowHeight)), maskView_(std::make_shared<ZVBaseListMaskView>(*this)) {
  setBackgroundColor(Qt::red);
  setActionMenu(menus);
}

ZVBaseListActionView::~ZVBaseListActionView() {
  maskView_->removeFromParent();
}

void ZVBaseListActionView::setActionMenu(int64_t menus) {
  for (const auto& button : std::exchange(menuViews_, {})) button->removeFromParent();
  actionMenu_ = menus;
  if (menus == kListActionNone) return setFrame({});
  const QFont font = ui::systemFont(18);
  double x = 0;
  for (const Entry& entry : kEntries) {
    if (!(menus & entry.menu)) continue;
    const QString title = entry.title;
    const auto button = add(std::make_shared<ui::Button>(title));
    button->setFont(font);
    button->setTitleColor(Qt::white);
    button->setBackgroundImage(imageWithSize({1, 1}, ui::rgb(entry.color)));
    button->setBackgroundImage(imageWithSize({1, 1}, ui::rgb(entry.pressedColor)),
                               ui::ButtonState::highlighted);
    button->onTap([this, menu = entry.menu](ui::Control&) {
      const auto self = ui::strong(this);
      if (const auto delegate = delegate_.lock()) delegate->didPressedListActionView(*this, menu);
    });
    const double width = std::ceil(ui::measure(title, font).width()) + kTitleMargins;
    button->setFrame(QRectF(x, 0, width, kRowHeight));
    x += width;
    menuViews_.push_back(button);
  }
  setFrame(QRectF(0, 0, x, kRowHeight));
}

void ZVBaseListActionView::layout() {
  for (const auto& button : menuViews_) {
    button->setFrame(QRectF(button->frame().x(), 0, button->width(), height()));
  }
}

std::shared_ptr<ZVBaseListCollectionViewCell> ZVBaseListActionView::cell() const {
  return std::dynamic_pointer_cast<ZVBaseListCollectionViewCell>(ui::strong(parent()));
}

ui::IndexPath ZVBaseListActionView::indexPath() const {
  const auto row = cell();
  return row ? row->indexPath() : ui::IndexPath();
}

void ZVBaseListActionView::setVisible(bool visible) {
  if (visible == visible_) return;
  visible_ = visible;
  const auto* list = views::firstParentOfClass<ui::CollectionView>(*this);
  if (!visible) return maskView_->removeFromParent();
  if (!list || !list->parent()) return;
  maskView_->setFrame(list->parent()->bounds());
  list->parent()->insertAbove(maskView_, list);
}

void ZVBaseListActionView::wheelWillScroll() {
  maskView_->removeFromParent();  // now, so that this roll reaches the list
  if (const auto row = cell()) row->setActionViewVisible(false, true);
}

void ZVBaseListActionView::willMoveToParent(View* parent) {
  if (!parent) maskView_->removeFromParent();
}

// --- The cover ---

ui::View* ZVBaseListMaskView::hitTest(QPointF point) {
  const QPointF inStrip = strip_.fromScreen(convert(point, nullptr));
  if (strip_.bounds().contains(inStrip)) return strip_.hitTest(inStrip);
  return View::hitTest(point);
}

void ZVBaseListMaskView::touchesBegan(const ui::Touch&) {
  if (const auto row = strip_.cell()) return row->setActionViewVisible(false, true);
  removeFromParent();
}

void ZVBaseListMaskView::wheelWillScroll() {
  strip_.wheelWillScroll();
}
