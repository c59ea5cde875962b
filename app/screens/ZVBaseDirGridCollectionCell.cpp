#include "app/screens/ZVBaseDirGridCollectionCell.h"

#include "app/views/ImageResize.h"

namespace {

constexpr int kIconPixels = 128;
constexpr QRectF kIcon(14, 0, 32, 32);  // and in the middle of the height
constexpr double kCheckSide = 24;

}  // namespace

ZVBaseDirGridCollectionCell::ZVBaseDirGridCollectionCell() {
  setBottomMargin(0);
  maskImageView()->removeFromParent();
  imageView()->setContentMode(ui::ContentMode::stretch);
  textLabel()->setAlignment(Qt::AlignLeft);
}

void ZVBaseDirGridCollectionCell::setCurrentCellItem(const ListItem& item) {
  ZVBaseFileGridCollectionCell::setCurrentCellItem(item);
  imageView()->setImage(autoResizableImage(ui::Image::named("dir_grid_dir.png")));
  if (look().kind != ItemLook::Kind::dir) return;
  textLabel()->setText(look().name);
  ItemServices::show(*smallIconImageView(), item.model(), kIconPixels, ItemPicture::listIcon);
}

void ZVBaseDirGridCollectionCell::setEditing(bool editing, bool animated, ui::Finished completion) {
  ZVBaseFileGridCollectionCell::setEditing(editing, animated, std::move(completion));
  setNeedsLayout();
}

QRectF ZVBaseDirGridCollectionCell::checkedButtonFrame() const {
  return {width() - 8 - kCheckSide, (height() - kCheckSide) / 2, kCheckSide, kCheckSide};
}

void ZVBaseDirGridCollectionCell::layout() {
  ZVBaseFileGridCollectionCell::layout();
  const QRectF icon = kIcon.translated(0, (height() - kIcon.height()) / 2);
  smallIconImageView()->setFrame(icon);
  const double right = isEditing() ? 32 : 12;
  const double left = icon.right() + 4;
  textLabel()->setFrame(QRectF(left, icon.top(), width() - right - left, icon.height()));
}
