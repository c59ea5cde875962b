#pragma once

#include "platform/foundation/Error.h"
#include "platform/foundation/queues/Timer.h"
#include "platform/ui/pages/ViewController.h"
#include "sdk/cloud/model/ModelTypes.h"

class ZVQRCodeInfo;
class ZVQRCodeInfoView;

class ZVQRCodeDelegate {
 public:
  virtual ~ZVQRCodeDelegate() = default;
  virtual void qrCodeViewControllerWillDismiss() {}
  virtual void qrCodeViewControllerDidDismiss() {}
};

/// Shows the share link of some items as a QR code, for five minutes at a time. Present it inside a
/// navigation controller. Main thread.
class ZVQRCodeViewController final : public ui::ViewController {
 public:
  ZVQRCodeViewController();

  void setDelegate(ui::Weak<ZVQRCodeDelegate> delegate) { delegate_ = delegate; }
  /// Loading starts when the page comes on the screen, or now when it is there.
  void reloadWithFiles(const ZelvarItemList& files);
  void clear() { reloadWithFiles({}); }

  void viewDidLoad() override;
  void viewWillAppear(bool) override { refreshQRCode(); }

 private:
  void refreshQRCode();
  void didLoadCode(const platform::Error& error);
  void backAction();

  /// Its only owner, so the late answer of a replaced one reaches nobody.
  std::shared_ptr<ZVQRCodeInfo> qrCodeInfo_;
  std::shared_ptr<ZVQRCodeInfoView> infoView_;
  ui::Weak<ZVQRCodeDelegate> delegate_;
  platform::Timer qrCodeTimer_;
};
