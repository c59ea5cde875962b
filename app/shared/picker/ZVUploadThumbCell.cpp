#include "app/shared/picker/ZVUploadThumbCell.h"

#include "app/common/text/CloudDateFormatUtils.h"
#include "app/shared/images/ItemPictures.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr int kThumbnailSize = 256;

}  // namespace

void ZVUploadThumbCell::setCurrentCellItem(const ListItem& item) {
  ZVCollectionViewCell::setCurrentCellItem(item);
  assetInfo_ = item.as<ZVAssetInfo>();
  if (const double seconds = assetInfo_ ? assetInfo_->videoDuration() : 0; seconds > 0.01) {
    imageView()->timeString =
        CloudDateFormatUtils::formatedWithLongTime(static_cast<int64_t>(seconds * 1000));
  }
  showSigns();
}

void ZVUploadThumbCell::setBackup(bool isBackedUp) {
  imageView()->clouded = isBackedUp;
  showSigns();
}

/// They are white, and need a dark strip on a pale picture.
void ZVUploadThumbCell::showSigns() {
  ZVThumbImageView& view = *imageView();
  const bool hasSigns = view.clouded || !view.timeString.isEmpty();
  if (hasSigns && !view.maskView()) view.setMaskImage(ui::Image::named("search_mask"));
  if (view.maskView()) view.maskView()->setHidden(!hasSigns);
  view.reloadView();
}

void ZVUploadThumbCell::reloadThumbImageView() {
  didEndDisplay();
  if (!assetInfo_) return;
  const auto show = platform::onMain(weakly([this, asset = assetInfo_](const ui::Image& image) {
    if (asset == assetInfo_) imageView()->setImage(image ? image : defaultImage(kThumbnailSize));
  }));
  const QSize pixels = (size() / ui::Screen::main().pixel()).toSize();
  request_ = assetInfo_->requestImageForSize(pixels, show);
}

/// A fast scroll would leave the decoders with thousands of pictures that nobody sees.
void ZVUploadThumbCell::didEndDisplay() {
  ZVCollectionViewCell::didEndDisplay();
  request_.cancel();
}

void ZVUploadThumbCell::prepareForReuse() {
  ZVCollectionViewCell::prepareForReuse();
  request_.cancel();
  assetInfo_ = nullptr;
}
