#pragma once

#include <QVariant>
#include <functional>
#include <memory>

/// When events are sent. The server may name a number that is none of these.
enum class YELKGXOStrategy : int32_t {
  instant = 1,
  batch = 2,
  /// At the start of the engine and of each session.
  appLaunch = 3,
  onlyWifi = 4,
  period = 5,
  /// By commitCachedStats().
  developer = 6,
  onlyWifiNoCache = 7,
};

/// The local settings of the analytics: one snapshot, read afresh by whoever asks. Nothing of it is
/// stored. A null text is not set. Any thread.
struct YELKGXOConfig {
  bool debugEnable = false;
  /// The master switch.
  bool statEnable = true;
  uint32_t sessionTimeoutSecs = 30;

  YELKGXOStrategy reportStrategy = YELKGXOStrategy::appLaunch;
  /// On Wi-Fi, events are sent at once.
  bool smartReporting = true;
  uint32_t minBatchReportCount = 30;
  uint32_t sendPeriodMinutes = 1440;
  /// In place of the deployment's "chat.analytics.url".
  QString statReportURL;

  uint32_t maxStoreEventCount = 1024;
  uint32_t maxLoadEventCount = 30;
  uint32_t maxSendRetryCount = 10;
  uint32_t maxParallelTimingEvents = 1024;
  /// In characters; error events may be longer.
  uint32_t maxReportEventLength = 4096;
  /// No limit unless positive.
  int32_t maxSessionStatReportCount = -1;

  // What events carry.
  QString appkey;
  QString channel = "appstore";
  QString kx;
  QString account;
  int8_t accountType = 0;
  QString accountExt;
  QString customerUserID;
  QString customerAppVersion;
  QString ifa;
  QString pushDeviceToken;

  static std::shared_ptr<const YELKGXOConfig> current();
  /// The edit runs under a lock, and must call nobody.
  static void change(const std::function<void(YELKGXOConfig&)>& edit);
  /// A value of the app's online configuration.
  static QVariant getCustomProperty(const QString& key, const QVariant& fallback);
};
