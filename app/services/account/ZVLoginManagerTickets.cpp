// The tickets of the signed-in user: reading and renewing them.

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/GabbloProfile.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

namespace {

void tellOnMain(const ZVLoginManager::TicketHandler& handler, const QByteArray& ticket,
                const platform::Error& error) {
  if (handler) platform::Queue::main().async([=] { handler(ticket, error); });
}

platform::Error exchangeFailure() {
  return cloudErrorWithCodeDesc(-1, "换票失败");
}

}  // namespace

bool ZVLoginManager::isLoggedInAs(ZVLoginType type) const {
  return state_ == ZVLoginState::loggedIn && login_.type == type;
}

QByteArray ZVLoginManager::kxTicket(QelLoginInfoType key) const {
  return onQueue([&] {
    if (!isLoggedInAs(ZVLoginType::kx)) return QByteArray();
    return NewQelSdkHelper::sharedInstance()->getLoginResInfoKey(key).toByteArray();
  });
}

QString ZVLoginManager::gabbloToken(QelLoginInfoType key) const {
  return onQueue([&] {
    if (!isLoggedInAs(ZVLoginType::gabblo)) return QString();
    return NewQelSdkHelper::sharedInstance()->getLoginResInfoKey(key).toString();
  });
}

QByteArray ZVLoginManager::gabbloTicket() const {
  return onQueue([this] { return login_.gabbloTicket; });
}

int32_t ZVLoginManager::gabbloKeyType() const {
  return onQueue([this] { return login_.gabbloKeyType; });
}

void ZVLoginManager::refreshLoginTicketWithCompletionHandler(TicketHandler handler) {
  queued([this, handler = std::move(handler)] {
    if (isLoggedInAs(ZVLoginType::gabblo)) refreshGabbloTicketWithCompletionHandler(handler);
    if (isLoggedInAs(ZVLoginType::kx)) refreshKXTicket(stWeb, handler);
  });
}

// ---- Messenger accounts.

void ZVLoginManager::refreshStKeyWithCompletionHandler(TicketHandler handler) {
  queued([this, handler = std::move(handler)] { refreshKXTicket(stKey, handler); });
}

void ZVLoginManager::refreshSKeyWithCompletionHandler(TicketHandler handler) {
  queued([this, handler = std::move(handler)] { refreshKXTicket(skey, handler); });
}

void ZVLoginManager::refreshStWebWithCompletionHandler(TicketHandler handler) {
  queued([this, handler = std::move(handler)] { refreshKXTicket(stWeb, handler); });
}

void ZVLoginManager::refreshKXTicket(KXTicket kind, TicketHandler handler) {
  if (!isLoggedInAs(ZVLoginType::kx)) return tellOnMain(handler, {}, exchangeFailure());
  if (handler) login_.ticketHandlers[kind].push_back(std::move(handler));
  // A renewal that is refused posts nothing, so nobody may be left waiting for it.
  if (!NewQelSdkHelper::sharedInstance()->renewAllSig()) exchangeSigEnded(false);
}

void ZVLoginManager::exchangeSigEnded(bool success) {
  if (success) ZVConfigManager::sharedInstance()->setupCookies();
  constexpr std::array kKeys{QelLoginInfoType::StKey, QelLoginInfoType::SKey,
                             QelLoginInfoType::StWeb};
  for (const KXTicket kind : {stKey, skey, stWeb}) {
    for (const TicketHandler& handler : std::exchange(login_.ticketHandlers[kind], {})) {
      success ? tellOnMain(handler, kxTicket(kKeys[kind]), {})
              : tellOnMain(handler, {}, exchangeFailure());
    }
  }
}

// ---- Chat-app accounts.

void ZVLoginManager::refreshGabbloTicketWithCompletionHandler(TicketHandler handler) {
  queued([this, handler = std::move(handler)] {
    const QString id = openId();
    const int64_t uin = ZVUserManager::sharedInstance()->uin();
    if (id.isNull() || uin == 0) {
      return tellOnMain(handler, {}, {"", 0, "Gabblo OpenID Or User Not Found", {}});
    }
    const auto keep = [this, handler, number = attempt_](const QByteArray& ticket, int64_t keyType,
                                                         const Error& error) {
      if (error) return tellOnMain(handler, {}, error);
      if (number != attempt_) return tellOnMain(handler, {}, exchangeFailure());
      login_.gabbloTicket = ticket;
      login_.gabbloKeyType = static_cast<int32_t>(keyType);
      ZVConfigManager::sharedInstance()->setupCookies();
      ZVNotification::postNotificationName(kZVGabbloTicketReadyNotification, {});
      tellOnMain(handler, ticket, {});
    };
    base::shared<ZelvarSDK>()->fetchGxLoginTicketWithOpenID(
        id, static_cast<uint64_t>(uin), [weak = weak_from_this(), keep](auto... answer) {
          if (const auto self = weak.lock()) self->queued([=] { keep(answer...); });
        });
  });
}

void ZVLoginManager::refreshGabbloUserInfo() {
  if (!ZVUserManager::sharedInstance()->user()->logo().isEmpty()) {
    return platform::logInfo(kModuleAccount, "the avatar is present already");
  }
  account::fetchGabbloProfile(
      openId(), refreshToken(), ofThisAttempt([this](const QVariantMap& info, const Error& error) {
        if (error)
          return platform::logError(kModuleAccount,
                                    "no chat-app profile: " + platform::describe(error));
        const auto& users = ZVUserManager::sharedInstance();
        users->updateUserInfoWithGabbloInfo(info);
        addLoginHistory(users->user());
      }));
}
