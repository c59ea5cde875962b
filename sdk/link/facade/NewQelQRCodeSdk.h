#pragma once

#include "platform/foundation/Deployment.h"
#include "sdk/login/facade/channel/QRCodeSdk.h"

/// How a verification and a confirmation end, told on main. Held weakly.
using QelQRCodeCallBackProtocol = QRCodeDelegate;

/// Confirms the login code that another device shows. A request answers 0 when it has gone out.
/// Any thread. The app does not use it yet.
class NewQelQRCodeSdk {
 public:
  explicit NewQelQRCodeSdk(const std::weak_ptr<QelQRCodeCallBackProtocol>& delegate)
      : codes_(std::make_shared<QRCodeSdk>(delegate)) {}

  int verifyQRCode(const QString& scanned, const QString& account) {
    const auto appid = static_cast<uint32_t>(platform::deployment()->number("login.appid"));
    return codes_->verifyQRCode(scanned, account, appid);
  }
  /// After a verification.
  int confirmQRCode(const QString& scanned) { return codes_->confirmQRCode(scanned); }

 private:
  const std::shared_ptr<QRCodeSdk> codes_;
};
