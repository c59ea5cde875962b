#include "app/shared/screens/cells/ZVBaseDirGridCollectionCell.h"

#include "app/shared/images/ItemPictures.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "sdk/cloud/model/ZelvarDir.h"

namespace {

constexpr int kIconPixels = 128;
constexpr QRectF kIcon(14, 0, 32, 32);  // and in the middle of the height
constexpr double kFolderCheckSide = 24;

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
  const auto dir = item.as<ZelvarDir>();
  if (!dir) return;
  textLabel()->setText(dir->name());
  setImageWithZelvarDir(*smallIconImageView(), *dir, kIconPixels);
}

void ZVBaseDirGridCollectionCell::setEditing(bool editing, bool animated, ui::Finished completion) {
  ZVBaseFileGridCollectionCell::setEditing(editing, animated, std::move(completion));
  setNeedsLayout();
}

QRectF ZVBaseDirGridCollectionCell::checkedButtonFrame() const {
  return {width() - 8 - kFolderCheckSide, (height() - kFolderCheckSide) / 2, kFolderCheckSide,
          kFolderCheckSide};
}

void ZVBaseDirGridCollectionCell::layout() {
  ZVBaseFileGridCollectionCell::layout();
  const QRectF icon = kIcon.translated(0, (height() - kIcon.height()) / 2);
  smallIconImageView()->setFrame(icon);
  const double right = isEditing() ? 32 : 12;
  const double left = icon.right() + 4;
  textLabel()->setFrame(QRectF(left, icon.top(), width() - right - left, icon.height()));
}
