#include "app/shell/push/ZVRemoteNotificationCenter.h"

#include "app/common/LogModules.h"
#include "app/common/files/Coding.h"
#include "app/shell/Features.h"
#include "app/shell/Masked.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/text/Text.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

namespace {

const QString kPushSigKey = "__PUSHSIG__";
/// Longer than the link's own time-out, for the requests that it drops without a word.
constexpr double kTimeoutSeconds = 60;

/// The delegate of one request.
class TokenRequest final : public QelDeviceTokenDelegate {
 public:
  using Handler = std::function<void(const QelDeviceTokenDelegate* request, bool success)>;
  explicit TokenRequest(Handler handler) : handler_(std::move(handler)) {}
  void didSetDeviceToken(bool success) override {
    const Handler handler = handler_;  // it may drop this request
    handler(this, success);
  }

 private:
  const Handler handler_;
};

}  // namespace

const std::shared_ptr<ZVRemoteNotificationCenter>& ZVRemoteNotificationCenter::defaultCenter() {
  return base::shared<ZVRemoteNotificationCenter>();
}

int64_t ZVRemoteNotificationCenter::handleRemoteNotification(const QVariantMap& payload) {
  const int64_t type = platform::integerValue(payload.value("msgtype").toString());
  const auto& messages = shell::features().remoteMessages;
  if (const auto found = messages.find(type); found != messages.end()) found->second();
  return type;
}

void ZVRemoteNotificationCenter::registeredRemoteNotificationWithDeviceToken(
    const QByteArray& token) {
  platform::logInfo(kModuleNone, QString("Parse Device token:(%1)").arg(shell::masked(token)));
  wanted_.deviceToken = token;
  if (wanted_.readyToPush) sendIfChanged();
}

void ZVRemoteNotificationCenter::willLogin() {
  wanted_.readyToPush = true;
  // What is still running belongs to the last user.
  abandonRequest();
  send();
}

void ZVRemoteNotificationCenter::willLogout() {
  wanted_.readyToPush = false;
  retry_.end();
  sendIfChanged();
  platform::UserDefaults::standard()->remove(kPushSigKey);
}

void ZVRemoteNotificationCenter::sendIfChanged() {
  if (!request_ && wanted_ != sent_) send();
}

void ZVRemoteNotificationCenter::send() {
  sent_ = wanted_;
  request_ = std::make_shared<TokenRequest>([this](const auto* request, bool success) {
    if (request == request_.get()) didSetDeviceToken(success);
  });
  timeout_.once(kTimeoutSeconds, [this] {
    abandonRequest();
    didSetDeviceToken(false);
  });
  NewQelSdkHelper::sharedInstance()->setDeviceToken(co_hexString(sent_.deviceToken),
                                                    sent_.readyToPush, true, 0, {}, request_);
}

void ZVRemoteNotificationCenter::abandonRequest() {
  if (std::exchange(request_, nullptr)) NewQelSdkHelper::sharedInstance()->cancelDeviceTokenReq();
}

void ZVRemoteNotificationCenter::didSetDeviceToken(bool success) {
  if (success && sent_.readyToPush) platform::logInfo(kModuleNone, "QEL Did Push User Login (1)");
  request_ = nullptr;
  timeout_.cancel();
  sendIfChanged();
  if (success || request_) return;
  retry_.later([this] {
    if (!request_) send();
  });
}
