#pragma once

#include "app/shared/share/ShareEntrance.h"
#include "app/shared/share/ViewControllerMessage.h"
#include "app/shared/share/menus/BottomMenuViewController.h"
#include "app/shared/share/menus/IconStrip.h"
#include "app/shared/share/qrcode/ZVQRCodeViewController.h"
#include "app/shared/views/messages/LoadingTip.h"
#include "sdk/cloud/model/ModelTypes.h"

struct ZVShareObject;

/// A bottom menu with share entrances, which it carries out on its items. While a mail, an SMS or
/// the QR code is presented the menu stays, with its panel hidden. Main thread.
class ZVShareBaseViewController : public BottomMenuViewController, public ZVQRCodeDelegate {
 public:
  /// Leaves the menu open when there is no network.
  void pressShareIconWithEntrance(ShareEntrance entrance);

 protected:
  using Completion = std::function<void(bool success)>;

  /// The completion runs in a later pass of the main queue, after an entrance has finished.
  ZVShareBaseViewController(ZelvarItemList items, Completion completion);

  /// The entrances that the share manager offers.
  static std::vector<ShareEntranceInfo> offeredEntrances();
  IconStrip::Icon iconOf(const ShareEntranceInfo& info, int statisticsCode);

  ZelvarItemList shareItems;

 private:
  void shareWithEntrance(ShareEntrance entrance);
  /// A failure is told to the user and leaves the menu open.
  void withShareObject(int parts, void (ZVShareBaseViewController::*use)(const ZVShareObject&));
  void sendEmail(const ZVShareObject& object);
  void sendSMS(const ZVShareObject& object);
  void copyLink();
  void showQRCode();

  MessageCompletion composerCompletion();
  /// Of an entrance that presents nothing. Ignored when the menu has moved on since its tap.
  void didShareComplete(bool success);
  void reportResult(bool success) const;
  void qrCodeViewControllerDidDismiss() override { removeSelfVeiw(); }

  const Completion completion_;
  LoadingTip loadingTip_;
};
