#include "app/shared/share/qrcode/ZVQRCodeViewController.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/shared/share/qrcode/ZVQRCodeInfo.h"
#include "app/shared/share/qrcode/ZVQRCodeInfoView.h"
#include "app/shared/views/bars/ZVNavigationItem.h"
#include "app/shared/views/messages/ZVMessageTip.h"

namespace {

constexpr double kValidSeconds = 300;

}  // namespace

ZVQRCodeViewController::ZVQRCodeViewController()
    : qrCodeInfo_(std::make_shared<ZVQRCodeInfo>(ZelvarItemList())) {}

void ZVQRCodeViewController::viewDidLoad() {
  setTitle("扫一扫");
  view()->setBackgroundColor({204, 204, 204});
  infoView_ = view()->add(
      std::make_shared<ZVQRCodeInfoView>(weakly([this](ui::Control&) { refreshQRCode(); })));
  infoView_->setCenter(view()->bounds().center());
  infoView_->setResizing(ui::kFlexibleLeft | ui::kFlexibleRight | ui::kFlexibleTop |
                         ui::kFlexibleBottom);
  setLeftBarButtonItemWithTitle(*navigationItem(), {},
                                weakly([this](ui::BarItem&) { backAction(); }));
}

void ZVQRCodeViewController::reloadWithFiles(const ZelvarItemList& files) {
  qrCodeInfo_ = std::make_shared<ZVQRCodeInfo>(files);
  if (!isViewLoaded()) return;
  infoView_->updateWithQRCodeInfo(*qrCodeInfo_);
  refreshQRCode();
}

void ZVQRCodeViewController::refreshQRCode() {
  qrCodeTimer_.cancel();
  infoView_->showLoadingView();
  qrCodeInfo_->reloadQRCodeInfo(weakly([this](const platform::Error& e) { didLoadCode(e); }));
}

void ZVQRCodeViewController::didLoadCode(const platform::Error& error) {
  if (!error) {
    infoView_->stopLoadingView();
    infoView_->updateWithQRCodeInfo(*qrCodeInfo_);
    return qrCodeTimer_.once(kValidSeconds, [this] { infoView_->showExpired(); });
  }
  infoView_->stopLoadingViewAfterDelay(0.5);
  if (!CloudNetworkUtils::isNetworkEnable()) return infoView_->showDisconnection();
  infoView_->showLoadFailed();
  ZVMessageTip::error(shareLinkErrorDesc(error));
}

void ZVQRCodeViewController::backAction() {
  if (const auto delegate = delegate_.lock()) delegate->qrCodeViewControllerWillDismiss();
  dismiss(true, [told = delegate_] {
    if (const auto delegate = told.lock()) delegate->qrCodeViewControllerDidDismiss();
  });
}
