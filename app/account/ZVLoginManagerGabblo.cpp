#include "app/account/ZVLoginManager.h"
#include "base/Clock.h"
#include "platform/foundation/UserDefaults.h"
#include "sdk/chatapp/GXApi.h"

using platform::UserDefaults;

namespace {

const QString kState = QStringLiteral("zv");
/// When the open request was sent. Stored, as the app may be ended while the chat app is in front.
const QString kRequestTimeKey = QStringLiteral("ZVGabbloLoginRequestTime");
constexpr int64_t kRequestLifeSeconds = 600;

}  // namespace

bool ZVLoginManager::canGabbloLogin() {
  return GXApi::isGXAppInstalled() && GXApi::isGXAppSupportApi();
}

bool ZVLoginManager::gabbloLogin() {
  return GXApi::sendReq(SendAuthReq{.scope = "snsapi_userinfo", .state = kState}) &&
         UserDefaults::standard()->set(kRequestTimeKey, qint64(base::clock().wallSeconds()));
}

bool ZVLoginManager::closeGabbloRequest(const QString& state) {
  const QVariant sent = UserDefaults::standard()->value(kRequestTimeKey);
  if (state != kState || !sent.isValid()) return false;
  const int64_t age = base::clock().wallSeconds() - sent.toLongLong();
  return UserDefaults::standard()->remove(kRequestTimeKey) && age >= 0 &&
         age <= kRequestLifeSeconds;
}
