#pragma once

#include <QString>

// The plain values of the analytics. A null text is not set.

/// The app's user on this device.
struct YELKGXOUser {
  static constexpr int32_t kNew = 0;
  /// Seen again on a later day.
  static constexpr int32_t kReturning = 1;
  /// Added to either when the app's version has changed.
  static constexpr int32_t kUpgraded = 2;

  QString uid;
  int32_t userType = kNew;
  QString appVer;
  /// When the type last changed, in seconds since 1970.
  uint32_t tagTime = 0;
};

/// The device and the app.
struct YELKGXOEnv {
  QString platform;
  QString os_version;
  QString language;
  QString resolution;
  QString deviceid;
  QString mccmnc;
  QString timezone;
  QString app_version;
  QString sdk_version;
  QString devicename;
  QString modulename;
  QString ifv;
  bool jailbroken = false;
};

/// One call of one of the app's own interfaces.
struct YELKGXOAppMonitorStat {
  QString interface;
  uint32_t requestPackageSize = 0;
  uint32_t responsePackageSize = 0;
  uint64_t consumedMilliseconds = 0;
  int32_t returnCode = 0;
  int32_t resultType = 0;
  uint32_t sampling = 0;
};

/// One online configuration.
struct YELKGXODataConfig {
  static constexpr uint32_t kSdk = 1;
  static constexpr uint32_t kApp = 2;

  uint32_t type = 0;
  /// JSON.
  QString content;
  QString md5;
  uint32_t version = 0;
};

/// An event as it is stored and sent.
struct YELKGXOStoreEvent {
  /// JSON.
  QString content;
  uint32_t ts = 0;
  int64_t eventId = 0;
  /// Failed uploads so far.
  uint32_t sendCount = 0;
};
