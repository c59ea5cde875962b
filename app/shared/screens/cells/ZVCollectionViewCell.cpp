#include "app/shared/screens/cells/ZVCollectionViewCell.h"

#include "app/common/files/ZVFileUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/common/text/ShortTexts.h"
#include "app/services/local/ZVAssetInfo.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/views/drawing/ViewAnimation.h"
#include "platform/ui/view/Drawing.h"

namespace {

constexpr double kPhotoCheckSide = 56;
constexpr double kLoadDelay = 0.1;
constexpr double kPressSeconds = 1;

}  // namespace

ZVCollectionViewCell::ZVCollectionViewCell()
    : imageView_(contentView()->add(std::make_shared<ZVThumbImageView>())) {
  setBackgroundColor(ui::rgb(0xF1F1F5));
  imageView_->setContentMode(ui::ContentMode::fill);
  imageView_->setBackgroundColor(Qt::white);
  imageView_->leftText = true;
}

// --- Parts that come when they are needed ---

const std::shared_ptr<ui::Button>& ZVCollectionViewCell::checkedButton() {
  if (checkedButton_) return checkedButton_;
  checkedButton_ = std::make_shared<ui::Button>(ui::Image::named("checkbox_off.png"));
  checkedButton_->setImage(ui::Image::named("checkbox_on.png"), ui::ButtonState::selected);
  checkedButton_->setHidden(!editing_);
  checkedButton_->setTakesTouches(checkTakesTouches_);
  checkedButton_->onTap([this](ui::Control&) {
    const auto self = ui::strong(this);
    if (const auto delegate = delegate_.lock()) {
      delegate->didCheckedWithButton(*this, *checkedButton_);
    }
  });
  styleCheckedButton(*checkedButton_);
  contentView()->add(checkedButton_);
  setNeedsLayout();
  return checkedButton_;
}

void ZVCollectionViewCell::styleCheckedButton(ui::Button& button) {
  button.setAlignment(Qt::AlignRight | Qt::AlignTop);
  button.setImageInsets({-4, 4, 4, -4});
}

const std::shared_ptr<ui::ImageView>& ZVCollectionViewCell::redDotView() {
  if (redDotView_) return redDotView_;
  redDotView_ = contentView()->add(std::make_shared<ui::ImageView>(ui::Image::named("ic_reddot")));
  redDotView_->setHidden(true);
  setNeedsLayout();
  return redDotView_;
}

const std::shared_ptr<ZVVideoTimeView>& ZVCollectionViewCell::timeView() {
  if (timeView_) return timeView_;
  timeView_ = std::make_shared<ZVVideoTimeView>();
  timeView_->setHidden(true);
  styleTimeView(*timeView_);
  contentView()->insertAbove(timeView_, imageView_.get());
  setNeedsLayout();
  return timeView_;
}

void ZVCollectionViewCell::styleTimeView(ZVVideoTimeView& view) {
  view.setLeftSpace(2);
}

// --- The item ---

void ZVCollectionViewCell::setCurrentCellItem(const ListItem& item) {
  currentCellItem_ = item;
  const auto file = item.as<ZelvarFile>();
  // Icons have corners of their own; only thumbnails need a ground while they load.
  const bool showsIcon = file ? !isThumbType(*file) : item.as<ZelvarDir>() != nullptr;
  if (showsIcon) imageView_->setBackgroundColor(Qt::transparent);
  if (!file) return;
  const bool isVideo = ZVFileUtils::isVideoFile(file->name());
  if (isVideo) timeView()->textLabel()->setText(formatedDurationTime(file->duration()));
  if (timeView_) timeView_->setHidden(!isVideo);
}

void ZVCollectionViewCell::willDisplay() {
  if (!loadImageDelay_) return reloadThumbImageView();
  cancelDelayedLoad();
  calls_.later("thumbnail", kLoadDelay, [this] { reloadThumbImageView(); });
}

void ZVCollectionViewCell::didEndDisplay() {
  cancelDelayedLoad();
}

void ZVCollectionViewCell::reloadThumbImageView() {
  cancelDelayedLoad();
  if (const auto file = currentCellItem_.as<ZelvarFile>()) {
    setImageWithZelvarFile(*imageView_, *file, sizeMode_);
  }
}

/// Pictures have no text, and files may share a name. Other models are made anew by each load.
size_t ZVCollectionViewCell::itemHash() const {
  const bool isLasting = currentCellItem_.as<ZelvarFile>() || currentCellItem_.as<ZelvarDir>() ||
                         currentCellItem_.as<ZVAssetInfo>();
  return isLasting ? currentCellItem_.hash() : CollectionCell::itemHash();
}

void ZVCollectionViewCell::prepareForReuse() {
  CollectionCell::prepareForReuse();
  cancelDelayedLoad();
  imageView_->cleran();
  imageView_->setImage({});
  currentCellItem_ = {};
  checked_ = false;
  if (timeView_) timeView_->setHidden(true);
}

// --- Edit mode ---

void ZVCollectionViewCell::setDelegate(ui::Weak<ZVCollectionViewCellDelegate> delegate) {
  delegate_ = delegate;
  setCheckTakesTouches(bool(delegate));
}

void ZVCollectionViewCell::setCheckTakesTouches(bool takes) {
  checkTakesTouches_ = takes;
  if (checkedButton_) checkedButton_->setTakesTouches(takes);
}

void ZVCollectionViewCell::setEditing(bool editing, bool /*animated*/, ui::Finished completion) {
  editing_ = editing;
  if (editing || checkedButton_) checkedButton()->setHidden(!editing);
  if (completion) completion(false);
}

void ZVCollectionViewCell::setChecked(bool checked, bool animated) {
  checked_ = checked;
  if (!editing_) return;
  checkedButton()->setSelected(checked);
  if (checked && animated) animationWithType(*checkedButton()->imageView(), 2);
}

void ZVCollectionViewCell::setLongPressGestureEnabled(bool enabled) {
  if (enabled && !longPressGesture_) {
    longPressGesture_ = std::make_shared<ui::LongPressGesture>(kPressSeconds);
    longPressGesture_->addTarget([this](ui::Gesture&) { longPressTouched(); });
    contentView()->addGesture(longPressGesture_);
  }
  if (longPressGesture_) longPressGesture_->setEnabled(enabled);
}

void ZVCollectionViewCell::longPressTouched() {
  const auto self = ui::strong(this);
  const auto delegate = delegate_.lock();
  if (delegate && !editing_) delegate->didLongPressedCollectionViewCell(*this);
}

// --- Layout ---

QRectF ZVCollectionViewCell::checkedButtonFrame() const {
  return {width() - kPhotoCheckSide, 0, kPhotoCheckSide, kPhotoCheckSide};
}

void ZVCollectionViewCell::layout() {
  CollectionCell::layout();
  const QRectF picture = imageViewFrame();
  imageView_->setFrame(picture);
  if (checkedButton_) checkedButton_->setFrame(checkedButtonFrame());
  if (redDotView_) redDotView_->setFrame(QRectF(width() - 36, (height() - 10) / 2, 10, 10));
  if (!timeView_) return;
  const double strip = timeViewHeight();
  timeView_->setFrame(QRectF(picture.left(), picture.bottom() - strip, picture.width(), strip));
}
