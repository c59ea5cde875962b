#include "app/shared/picker/ZVPreviewAssetImageViewController.h"

#include "app/services/local/LocalMedia.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/views/transitions/ZVTransitionAnimation.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Dates.h"

bool ZVPreviewAssetImageViewController::canPreviewItem(const ListItem& item) {
  const auto asset = item.as<ZVAssetInfo>();
  return asset && asset->type() != ZVAssetInfo::Type::unknown;
}

void ZVPreviewAssetImageViewController::viewDidLoad() {
  contentView_->setFrame(view()->bounds());
  contentView_->setResizing(ui::kFills);
  view()->add(contentView_);
}

void ZVPreviewAssetImageViewController::willShowInContainerViewController(
    ZVContainerViewController& container, ui::TapGesture& tap) {
  tap.waitFor(contentView_->doubleTap());
  contentView_->setVerticalPopPan(container.transitionAnimationDownGesture());
}

void ZVPreviewAssetImageViewController::setPreviewItem(const ListItem& item) {
  ZVPreviewBaseViewController::setPreviewItem(item);
  request_.cancel();
  contentView_->setImage({});
  const auto asset = item.as<ZVAssetInfo>();
  if (!asset) return;
  showTitle(*asset);
  if (const ui::Image picture = quickScreenImage(*asset)) return contentView_->setImage(picture);
  const ui::Image thumbnail = recentThumbnail(*asset);
  contentView_->setImage(thumbnail ? thumbnail : ui::Image::named("ic_default_photo_l"), false,
                         !thumbnail);
  requestScreenImage(asset);
}

void ZVPreviewAssetImageViewController::showTitle(const ZVAssetInfo& asset) {
  const bool isPicture = asset.type() == ZVAssetInfo::Type::image;
  setAttributedTitle(isPicture ? attributeTitle(asset.takenDate().toSecsSinceEpoch())
                               : AttributedText());
  setTitle(isPicture ? QString() : asset.filename());
}

/// The zoom into the page runs on the thumbnail, so the picture waits for its end.
void ZVPreviewAssetImageViewController::requestScreenImage(const ZVAssetInfoPtr& asset) {
  const auto show = weakly([this, asset](const ui::Image& picture) {
    if (previewItem() == asset) contentView_->setImage(picture, true);
  });
  request_ = asset->requestImageForZVAssetType(
      ZVThubmType::screen, [show, began = platform::now()](const ui::Image& picture) {
        if (!picture) return;
        const double passed = static_cast<double>(began.msecsTo(platform::now())) / 1000;
        platform::Queue::main().after(std::max(0.0, ZVTransitionAnimation::kDuration - passed),
                                      [=] { show(picture); });
      });
}
