#include "app/shared/share/qrcode/ZVQRCodeInfoView.h"

#include "app/shared/share/qrcode/ZVQRCodeInfo.h"
#include "app/shared/views/drawing/ImageColor.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr double kWidth = 236;
constexpr QRectF kCodeArea(0, 0, kWidth, 220);
constexpr QRectF kIconFrame(12, 252, 44, 44);
constexpr double kTextLeft = 61;
constexpr double kTextWidth = kWidth - 73;
constexpr double kDetailHeight = 20;
const QColor kTipColor(134, 142, 164);
const QString kScanTip = QStringLiteral("好友扫描二维码，立即保存文件");

std::shared_ptr<ui::ImageView> makeImageView(const QRectF& frame) {
  const auto view = std::make_shared<ui::ImageView>();
  view->setFrame(frame);
  view->setContentMode(ui::ContentMode::center);
  return view;
}

}  // namespace

ZVQRCodeInfoView::ZVQRCodeInfoView(ui::Control::Handler retry) : View({0, 0, kWidth, 320}) {
  setBackgroundColor(Qt::white);
  setCornerRadius(10);
  setClips(true);
  setBorder(1, {170, 170, 170});
  buildCodeArea(std::move(retry));
  add(std::make_shared<View>(QRectF(12, 240, kWidth - 24, ui::Screen::main().pixel())))
      ->setBackgroundColor({204, 204, 204});
  buildDetails();
}

void ZVQRCodeInfoView::buildCodeArea(ui::Control::Handler retry) {
  const auto area = add(std::make_shared<ui::Control>());
  area->setFrame(kCodeArea);
  area->onTap(weakly([this, retry = std::move(retry)](ui::Control& sender) {
    if (canRetry_) retry(sender);
  }));

  qrCodeImageView_ = area->add(makeImageView(kCodeArea));
  qrIconView_ = area->add(makeImageView(kCodeArea));
  qrIconView_->setImage(ui::Image::named("img_qrcodelogo.png"));
  qrIconView_->setHidden(true);

  scanTipsLable_ = area->add(std::make_shared<ui::Label>(kScanTip, ui::systemFont(14), kTipColor));
  scanTipsLable_->setFrame({0, 200, kWidth, 20});
  scanTipsLable_->setAlignment(Qt::AlignHCenter);

  indicatorView_ = area->add(std::make_shared<ui::Spinner>(Qt::black));
  indicatorView_->setCenter(kCodeArea.center());
}

void ZVQRCodeInfoView::buildDetails() {
  detailIconView_ = add(makeImageView(kIconFrame));
  detailIconView_->setClips(true);
  detailTitleLabel_ =
      add(std::make_shared<ui::Label>(QString(), ui::systemFont(15), QColor(35, 35, 35)));
  detailTitleLabel_->setLines(2);
  detailTitleLabel_->setTruncation(ui::Truncation::middle);
  detailInfoLabel_ =
      add(std::make_shared<ui::Label>(QString(), ui::systemFont(13), QColor(136, 138, 140)));
}

void ZVQRCodeInfoView::updateWithQRCodeInfo(const ZVQRCodeInfo& info) {
  showDetails(info);
  showState(info.qrCodeImage(), ZVQRCodeInfo::scanTips(), kTipColor, false);
}

void ZVQRCodeInfoView::showDetails(const ZVQRCodeInfo& info) {
  const QSizeF icon = info.infoIcon().size();
  const bool isLarge = icon.width() > kIconFrame.width() || icon.height() > kIconFrame.height();
  detailIconView_->setContentMode(isLarge ? ui::ContentMode::fill : ui::ContentMode::center);
  detailIconView_->setImage(info.infoIcon());

  const QSizeF line = ui::measure(info.detailTitle(), detailTitleLabel_->font());
  const double titleHeight = line.height() * (line.width() > kTextWidth ? 2 : 1);
  const double top = kIconFrame.center().y() - (titleHeight + kDetailHeight) / 2;
  detailTitleLabel_->setFrame({kTextLeft, top, kTextWidth, titleHeight});
  detailTitleLabel_->setText(info.detailTitle());
  detailInfoLabel_->setFrame({kTextLeft, top + titleHeight, kTextWidth, kDetailHeight});
  detailInfoLabel_->setText(info.detailInfo().section('\n', 0, 0));  // there is room for one line
}

void ZVQRCodeInfoView::showExpired() {
  showState(imageByApplyingAlpha(qrCodeImageView_->image(), 0.36), "二维码已过期，点击重试",
            Qt::red, true);
}

void ZVQRCodeInfoView::showLoadFailed() {
  showState(ui::Image::named("img_qrcode_link_broken.png"), kScanTip, kTipColor, true);
}

void ZVQRCodeInfoView::showDisconnection() {
  showState(ui::Image::named("img_qrcode_wifi.png"), "请检查您的网络，并点击重试", Qt::red, true);
}

void ZVQRCodeInfoView::showState(const ui::Image& picture, const QString& tip, const QColor& color,
                                 bool canRetry) {
  qrCodeImageView_->setImage(picture);
  qrIconView_->setHidden(canRetry);
  canRetry_ = canRetry;
  scanTipsLable_->setText(tip);
  scanTipsLable_->setTextColor(color);
}

void ZVQRCodeInfoView::showLoadingView() {
  stopTimer_.cancel();
  indicatorView_->start();
}

void ZVQRCodeInfoView::stopLoadingView() {
  stopTimer_.cancel();
  indicatorView_->stop();
}

void ZVQRCodeInfoView::stopLoadingViewAfterDelay(double seconds) {
  stopTimer_.once(seconds, [this] { stopLoadingView(); });
}
