#include "app/shared/screens/cells/ZVBaseFileGridCollectionCell.h"

#include "app/common/files/ZVFileUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr double kTileNameHeight = 18;
constexpr double kIconSide = 14;

/// Grows with the screen.
double edge() {
  return ui::Screen::main().size().width() / 375 * 3.5;
}

}  // namespace

ZVBaseFileGridCollectionCell::ZVBaseFileGridCollectionCell()
    : smallIconImageView_(contentView()->add(std::make_shared<TZImageView>())),
      textLabel_(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(16), Qt::black))),
      maskImageView_(contentView()->add(std::make_shared<ui::ImageView>(
          autoResizableImage(ui::Image::named("dir_grid_photo"))))) {
  setBackgroundColor(Qt::transparent);
  imageView()->setBackgroundColor(Qt::transparent);
  textLabel_->setAlignment(Qt::AlignHCenter);
  textLabel_->setTruncation(ui::Truncation::middle);
}

void ZVBaseFileGridCollectionCell::styleCheckedButton(ui::Button& button) {
  ZVCollectionViewCell::styleCheckedButton(button);
  button.setImageInsets({0, 4, 4, 0});
}

void ZVBaseFileGridCollectionCell::styleTimeView(ZVVideoTimeView& view) {
  view.setLeftSpace(6);
  view.textLabel()->setFont(ui::systemFont(11));
}

void ZVBaseFileGridCollectionCell::setCurrentCellItem(const ListItem& item) {
  ZVCollectionViewCell::setCurrentCellItem(item);
  if (const auto entry = item.as<ZelvarItem>()) textLabel_->setText(entry->name());
}

void ZVBaseFileGridCollectionCell::reloadThumbImageView() {
  if (const auto item = currentCellItem().as<ZelvarItem>()) {
    setImageWithZelvarItem(*imageView(), *item, sizeMode(), true);
  }
  const auto file = currentCellItem().as<ZelvarFile>();
  if (!file) return;
  smallIconImageView_->setHidden(true);
  if (isThumbType(*file)) return;
  const QString name = file->name();
  smallIconImageView_->setImage(ZVFileUtils::fileSmallIconWithFileName(
      name, isNote(*file) ? "note" : ZVFileUtils::getFileExtensionByName(name)));
}

QRectF ZVBaseFileGridCollectionCell::imageViewFrame() const {
  return contentView()->bounds().adjusted(0, 0, 0, -bottomMargin_);
}

void ZVBaseFileGridCollectionCell::layout() {
  ZVCollectionViewCell::layout();
  const double margin = edge();
  maskImageView_->setFrame(imageViewFrame());
  smallIconImageView_->setFrame(
      QRectF(margin, height() - kIconSide - kTileNameHeight - margin, kIconSide, kIconSide));
  textLabel_->setFrame(
      QRectF(margin, height() - kTileNameHeight, width() - margin - 4, kTileNameHeight));
}
