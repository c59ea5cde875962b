#include "app/services/account/ZVLoginManager.h"
#include "base/Clock.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/records/Settable.h"
#include "sdk/chatapp/GXApi.h"

using platform::UserDefaults;

namespace {

/// The open request of this process, empty when there is none. Before the first it is the stored
/// one: the app may have been ended while the chat app was in front.
struct GabbloRequest : platform::Settable<std::optional<QVariantMap>> {};
const QString kRequestKey = QStringLiteral("ZVGabbloLoginRequest");
constexpr auto kOpenRequestState = "state";
constexpr auto kOpenRequestTime = "time";
constexpr size_t kStateBytes = 16;
constexpr int64_t kRequestLifeSeconds = 600;

/// A full disk must not keep anybody from signing in.
void setOpenRequest(const QVariantMap& request) {
  base::shared<GabbloRequest>()->set(request);
  UserDefaults::standard()->set(kRequestKey, request.isEmpty() ? QVariant() : request);
}

QVariantMap openRequest() {
  const std::optional<QVariantMap> request = base::shared<GabbloRequest>()->get();
  return request ? *request : UserDefaults::standard()->value(kRequestKey).toMap();
}

}  // namespace

bool ZVLoginManager::canGabbloLogin() {
  return GXApi::isGXAppInstalled() && GXApi::isGXAppSupportApi();
}

bool ZVLoginManager::gabbloLogin() {
  const QString state = QString::fromStdString(base::toHex(base::random().bytes(kStateBytes)));
  setOpenRequest(
      {{kOpenRequestState, state}, {kOpenRequestTime, qint64(base::clock().wallSeconds())}});
  return GXApi::sendReq(SendAuthReq{.scope = "snsapi_userinfo", .state = state});
}

bool ZVLoginManager::closeGabbloRequest(const QString& state) {
  const QVariantMap request = openRequest();
  if (state.isEmpty() || request.value(kOpenRequestState) != state) return false;
  const int64_t age = base::clock().wallSeconds() - request.value(kOpenRequestTime).toLongLong();
  setOpenRequest({});
  return age >= 0 && age <= kRequestLifeSeconds;
}
