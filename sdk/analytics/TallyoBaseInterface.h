#pragma once

#include <QVariantMap>

/// Records what the user does. Events are kept in ".analytics.db" and leave in batches, each minute
/// and when the app goes to the background. Any thread; no call waits.
class TallyoBaseInterface {
 public:
  static void setAppKey(const QString& appKey);
  static void setChannelId(const QString& channelId);
  /// Of later events.
  static void setUserId(const QString& userId);
  /// Once; events before it are not recorded. With a gateway, requests connect to that address.
  static void enableAnalytics(const QString& userId, const QString& gatewayIP = {});

  static void onUserAction(const QString& name, bool isSucceed, int64_t elapse, int64_t size,
                           const QVariantMap& params = {});
};
