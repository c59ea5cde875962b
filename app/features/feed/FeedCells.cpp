#include "app/features/feed/FeedCells.h"

#include "app/common/items/CloudItems.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/controls/ZVShareAvatarView.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace {

using Style = ZVFeedModel::Style;

constexpr uint64_t kLargestRemainder = 99;
constexpr double kPlaySide = 64;
constexpr double kCheckSide = 44;
constexpr double kCheckMargin = 4;

}  // namespace

// --- Rows ---

void ZVFeedListCell::setCurrentCellItem(const ListItem& item) {
  ZVBaseListCollectionViewCell::setCurrentCellItem(item);
  if (const auto entry = item.as<ZelvarItem>()) {
    detailTextLabel()->setText(item.as<ZelvarNote>() ? "笔记" : entry->pdirName());
  }
}

void ZVFeedListCell::setFeedModel(const ZVFeedModel&, bool isLastCellAtSection) {
  imageView()->setBackgroundColor({});
  bottomLineView()->setHidden(isLastCellAtSection);
}

ZVFeedShareCell::ZVFeedShareCell() {
  iconView()->removeFromParent();
  textLabel()->setText(ZVFeedModel::shareTitle());
}

void ZVFeedShareCell::setFeedModel(const ZVFeedModel& model, bool isLastCellAtSection) {
  ZVFeedListCell::setFeedModel(model, isLastCellAtSection);
  detailTextLabel()->setText(model.shareDetail());
  setNeedsLayout();
  if (const auto old = std::exchange(avatarView_, nullptr)) old->removeFromParent();

  const QStringList& urls = model.shareAvatarUrls();
  if (urls.isEmpty()) return imageView()->setImage(ui::Image::named("ico_share_folder"));
  avatarView_ =
      contentView()->add(std::make_shared<ZVShareAvatarView>(static_cast<int>(urls.size())));
  avatarView_->setImageUrls(urls);
}

void ZVFeedShareCell::layout() {
  ZVFeedListCell::layout();
  if (avatarView_) avatarView_->setFrame(imageViewFrame());
}

// --- Pictures ---

ZVFeedListImageCell::ZVFeedListImageCell()
    : playIconView_(
          imageView()->add(std::make_shared<ui::ImageView>(ui::Image::named("video_ic_s_play")))) {
  playIconView_->setContentMode(ui::ContentMode::fit);
  playIconView_->setHidden(true);
}

void ZVFeedListImageCell::setFeedModel(const ZVFeedModel& model, bool isLastCellAtSection) {
  const auto file = currentCellItem().as<ZelvarFile>();
  const bool isVideo = file && file->type() == ZelvarFile::video;
  playIconView_->setHidden(!isVideo || model.sectionStyle() != Style::onePicture);
  const bool endsGrid = isLastCellAtSection && model.sectionStyle() == Style::threeColumns;
  setNumberOfRemainder(endsGrid ? model.numberOfMoreItems() : 0);
}

/// An entry that begins with a picture may hold other files too; they show their icon.
void ZVFeedListImageCell::reloadThumbImageView() {
  const auto item = currentCellItem().as<ZelvarItem>();
  const auto file = currentCellItem().as<ZelvarFile>();
  const bool hasThumbnail = file && isThumbType(*file);
  imageView()->setContentMode(hasThumbnail ? ui::ContentMode::fill : ui::ContentMode::center);
  if (item) setImageWithZelvarItem(*imageView(), *item, sizeMode(), true);
}

void ZVFeedListImageCell::setNumberOfRemainder(uint64_t remainder) {
  if (remainder > 0 && !moreButton_) {
    moreButton_ = contentView()->add(std::make_shared<ui::Button>());
    moreButton_->setBackgroundColor(colors::veil);
    moreButton_->setFont(ui::systemFont(24));
    moreButton_->setTitleColor(Qt::white);
    moreButton_->onTap([this](ui::Control&) { moreButtonPressed(); });
    setNeedsLayout();
  }
  if (!moreButton_) return;
  moreButton_->setHidden(remainder == 0);
  // The picture under the button counts too.
  moreButton_->setTitle(QString("+%1").arg(std::min(remainder + 1, kLargestRemainder)));
}

void ZVFeedListImageCell::moreButtonPressed() {
  const auto delegate = moreItemDelegate_.lock();
  if (delegate && indexPath().isValid()) delegate->didTouchMoreItemAtIndexPath(indexPath());
}

void ZVFeedListImageCell::styleTimeView(ZVVideoTimeView& view) {
  view.setLeftSpace(12);
  view.textLabel()->setFont(ui::systemFont(14));
}

QRectF ZVFeedListImageCell::checkedButtonFrame() const {
  return {width() - kCheckMargin - kCheckSide, kCheckMargin, kCheckSide, kCheckSide};
}

void ZVFeedListImageCell::layout() {
  ZVCollectionViewCell::layout();
  playIconView_->setFrame(
      QRectF((width() - kPlaySide) / 2, (height() - kPlaySide) / 2, kPlaySide, kPlaySide));
  if (moreButton_) moreButton_->setFrame(contentView()->bounds());
}
