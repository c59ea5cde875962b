#include "app/account/ZVLoginManager.h"
#include "base/Clock.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "platform/foundation/UserDefaults.h"
#include "sdk/chatapp/GXApi.h"

using platform::UserDefaults;

namespace {

/// The open request. Stored, as the app may be ended while the chat app is in front.
const QString kRequestKey = QStringLiteral("ZVGabbloLoginRequest");
constexpr auto kState = "state";
constexpr auto kTime = "time";
constexpr size_t kStateBytes = 16;
constexpr int64_t kRequestLifeSeconds = 600;

}  // namespace

bool ZVLoginManager::canGabbloLogin() {
  return GXApi::isGXAppInstalled() && GXApi::isGXAppSupportApi();
}

bool ZVLoginManager::gabbloLogin() {
  const QString state = QString::fromStdString(base::toHex(base::random().bytes(kStateBytes)));
  const QVariantMap request{{kState, state}, {kTime, qint64(base::clock().wallSeconds())}};
  return UserDefaults::standard()->set(kRequestKey, request) &&
         GXApi::sendReq(SendAuthReq{.scope = "snsapi_userinfo", .state = state});
}

bool ZVLoginManager::closeGabbloRequest(const QString& state) {
  const QVariantMap request = UserDefaults::standard()->value(kRequestKey).toMap();
  if (state.isEmpty() || request.value(kState) != state) return false;
  const int64_t age = base::clock().wallSeconds() - request.value(kTime).toLongLong();
  return UserDefaults::standard()->remove(kRequestKey) && age >= 0 && age <= kRequestLifeSeconds;
}
