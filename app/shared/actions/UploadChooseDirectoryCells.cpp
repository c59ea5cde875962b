#include "app/shared/actions/UploadChooseDirectoryCells.h"

#include "app/common/text/ShortTexts.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

constexpr int kIconPixels = 128;
constexpr double kIconSide = 40;
constexpr double kGap = 10;
constexpr double kTextLeft = kIconSide + 2 * kGap;
constexpr double kTextRight = 32;
constexpr double kNameHeight = 21;
constexpr double kStarSide = 12;

}  // namespace

UploadChooseDirectoryBaseTableViewCell::UploadChooseDirectoryBaseTableViewCell()
    : iconImageView_(contentView()->add(std::make_shared<TZImageView>())),
      nameLabel_(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(17), Qt::black))) {
  const auto selected = std::make_shared<ui::View>();
  selected->setBackgroundColor(colors::pressedRow);
  setSelectedBackground(selected);
  setSeparatorInset(kTextLeft);
  iconImageView_->setContentMode(ui::ContentMode::fill);
  iconImageView_->setClips(true);
  nameLabel_->setTruncation(ui::Truncation::middle);
}

void UploadChooseDirectoryBaseTableViewCell::setCurrentCellItem(const ZelvarItem& item) {
  nameLabel_->setText(item.name());
  iconImageView_->setImage({});
  setImageWithZelvarItem(*iconImageView_, item, kIconPixels, false);
}

void UploadChooseDirectoryBaseTableViewCell::layout() {
  TableCell::layout();
  iconImageView_->setFrame(QRectF(kGap, (height() - kIconSide) / 2, kIconSide, kIconSide));
  nameLabel_->setFrame(QRectF(kTextLeft, (height() - kNameHeight) / 2,
                              width() - kTextLeft - kTextRight, kNameHeight));
}

UploadChooseDirectoryFileTableViewCell::UploadChooseDirectoryFileTableViewCell()
    : starImageView_(
          contentView()->add(std::make_shared<ui::ImageView>(ui::Image::named("ico_fav.png")))),
      detailLabel_(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(13), colors::detail))) {}

void UploadChooseDirectoryFileTableViewCell::setCurrentCellItem(const ZelvarItem& item) {
  UploadChooseDirectoryBaseTableViewCell::setCurrentCellItem(item);
  const auto* file = dynamic_cast<const ZelvarFile*>(&item);
  if (!file) return;
  detailLabel_->setText(formatedShowTime(static_cast<double>(file->mtime() / 1000)) + "   " +
                        formatFileSize(static_cast<int64_t>(file->size())));
  starImageView_->setHidden(!file->isStared());
  setNeedsLayout();
}

void UploadChooseDirectoryFileTableViewCell::layout() {
  UploadChooseDirectoryBaseTableViewCell::layout();
  const QRectF line(kTextLeft, 6.5, width() - kTextLeft - kTextRight, kNameHeight);
  starImageView_->setFrame(
      QRectF(kTextLeft, line.center().y() - kStarSide / 2, kStarSide, kStarSide));
  nameLabel_->setFrame(line.adjusted(starImageView_->isHidden() ? 0 : kStarSide + 7, 0, 0, 0));
  detailLabel_->setFrame(QRectF(kTextLeft, 31, line.width(), 16));
}
