#include "app/features/files/groups/GroupViews.h"

#include "app/shared/images/ItemPictures.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/model/ZelvarGroup.h"

namespace {

constexpr double kNameHeight = 18;
constexpr double kCountHeight = 14;
constexpr double kCountMargin = 5;

}  // namespace

ZVGroupLayout::ZVGroupLayout() {
  autoSpace = false;
  setSectionInset({10, 15, 10, 10});
  setLineSpacing(21);
  setItemSpacing(20);
  setColumnCount(3);
  setItemSize(itemSize() + QSizeF(0, 20));
}

// --- Cells ---

GroupTile::GroupTile()
    : nameLabel(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(12), Qt::black))) {
  setBackgroundColor(Qt::white);
  nameLabel->setAlignment(Qt::AlignHCenter);
}

QRectF GroupTile::imageViewFrame() const {
  return contentView()->bounds().adjusted(0, 0, 0, -kNameHeight);
}

void GroupTile::layout() {
  ZVCollectionViewCell::layout();
  nameLabel->setFrame(QRectF(0, height() - kNameHeight, width(), kNameHeight));
}

ZVGroupCollectionViewCell::ZVGroupCollectionViewCell()
    : maskImageView_(contentView()->add(std::make_shared<ui::ImageView>(
          stretchableImageByCenter(ui::Image::named("mask_amount.png"))))),
      countLabel_(maskImageView_->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(10), Qt::white))) {
  imageView()->loadingImage = imageView()->failureImage = defaultImage(sizeMode());
  countLabel_->setAlignment(Qt::AlignRight);
}

void ZVGroupCollectionViewCell::setCurrentCellItem(const ListItem& item) {
  const auto group = item.as<ZelvarGroup>();
  if (!group) return;
  GroupTile::setCurrentCellItem(item);
  nameLabel->setText(group->groupName());
  countLabel_->setText(QString("%1张").arg(group->photoCount()));
}

void ZVGroupCollectionViewCell::reloadThumbImageView() {
  const auto group = currentCellItem().as<ZelvarGroup>();
  const ZelvarFilePtr cover = group ? group->coverFile() : nullptr;
  if (!cover || cover->fid().isEmpty()) return imageView()->setImage(defaultImage(sizeMode()));
  setImageWithZelvarFile(*imageView(), *cover, sizeMode());
}

void ZVGroupCollectionViewCell::layout() {
  GroupTile::layout();
  maskImageView_->setFrame(
      QRectF(0, imageViewFrame().bottom() - kCountHeight, width(), kCountHeight));
  countLabel_->setFrame(maskImageView_->bounds().adjusted(kCountMargin, 0, -kCountMargin, 0));
}

ZVGroupAddCollectionViewCell::ZVGroupAddCollectionViewCell() {
  nameLabel->setText("新建分组");
  imageView()->setContentMode(ui::ContentMode::center);
  imageView()->setBorder(1, {222, 226, 233});
}

void ZVGroupAddCollectionViewCell::reloadThumbImageView() {
  imageView()->setBackgroundColor(Qt::white);
  imageView()->setImage(ui::Image::named("ic_albumslist_add"));
}

// --- The chooser's header ---

ZVGroupChooseHeaderView::ZVGroupChooseHeaderView(const ZelvarFileList& files) {
  constexpr double kMargin = 15;
  constexpr double kSide = 50;
  constexpr double kLine = 20;
  setBackgroundColor(QColor(243, 247, 250));
  setShowSeparatorLine(true);
  const auto picture =
      add(std::make_shared<TZImageView>(QRectF(kMargin, (kHeight - kSide) / 2, kSide, kSide)));
  setImageWithZelvarFile(*picture, *files.first(), 256);
  const auto tipLabel = add(std::make_shared<ui::Label>(QString("%1张照片").arg(files.size()),
                                                        ui::systemFont(17), Qt::black));
  tipLabel->setFrame(QRectF(picture->frame().right() + kMargin, (kHeight - kLine) / 2, 200, kLine));
}
