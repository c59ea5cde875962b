#pragma once

#include <QVariantMap>
#include <optional>

#include "app/services/account/Retry.h"
#include "app/services/account/ZVServiceManager.h"
#include "platform/foundation/queues/Timer.h"
#include "sdk/link/facade/QelDelegates.h"

inline const QString kZVDidReceiveNetDiskRemoteNotification =
    QStringLiteral("__ZVDidReceiveNetDiskRemoteNotificaion__");

/// Has the phone's device token registered with the service for as long as a user is signed in. The
/// link takes one such request at a time, so a change that comes meanwhile is sent after it. On the
/// main thread.
class ZVRemoteNotificationCenter final : public ZVServiceProtocol {
 public:
  static const std::shared_ptr<ZVRemoteNotificationCenter>& defaultCenter();

  /// Acts on the payload's "msgtype" and gives it; 0 when there is none.
  static int64_t handleRemoteNotification(const QVariantMap& payload);

  void registeredRemoteNotificationWithDeviceToken(const QByteArray& token);
  /// Registers also without a token: the response renews the session id.
  void willLogin() override;
  void willLogout() override;

 private:
  struct Registration {
    QByteArray deviceToken;
    bool readyToPush = false;
    bool operator==(const Registration&) const = default;
  };

  void sendIfChanged();
  void send();
  void abandonRequest();
  void didSetDeviceToken(bool success);

  Registration wanted_;
  Registration sent_;
  /// Null while no request is running.
  std::shared_ptr<QelDeviceTokenDelegate> request_;
  platform::Timer timeout_;
  Retry retry_;
};
