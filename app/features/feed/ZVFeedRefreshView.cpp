#include "app/features/feed/ZVFeedRefreshView.h"

#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/view/Fonts.h"

namespace {

constexpr double kIconSide = 16;
constexpr double kGap = 5;
const QColor kBlue(64, 154, 242);

}  // namespace

ZVFeedRefreshView::ZVFeedRefreshView()
    : bgImageView_(add(
          std::make_shared<ui::ImageView>(stretchableImageByCenter(ui::Image::named("tips_bg"))))),
      iconImageView_(
          add(std::make_shared<ui::ImageView>(ui::Image::named("ic_refresh").tinted(kBlue)))),
      textLabel_(add(std::make_shared<ui::Label>("动态有更新", ui::systemFont(14), kBlue))) {
  setHidden(true);
  setCornerRadius(kSize.height() / 2);
  setClips(true);
  setBorder(1, kBlue);
  observer_.observe(kCloudNetworkStatusChange, [this](const auto&) { networkStatusDidChanged(); });
  networkStatusDidChanged();
}

void ZVFeedRefreshView::networkStatusDidChanged() {
  setAlpha(CloudNetworkUtils::isNetworkEnable() ? 1 : 0);
}

void ZVFeedRefreshView::layout() {
  const double textWidth = textLabel_->intrinsicSize().width();
  const double left = (width() - kIconSide - kGap - textWidth) / 2;
  bgImageView_->setFrame(bounds());
  iconImageView_->setFrame(QRectF(left, (height() - kIconSide) / 2, kIconSide, kIconSide));
  textLabel_->setFrame(QRectF(left + kIconSide + kGap, 0, textWidth, height()));
}
