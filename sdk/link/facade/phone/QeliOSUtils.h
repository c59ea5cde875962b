#pragma once

#include <QString>

/// The phone's network and identity in the link's own codes. Any thread.
class QeliOSUtils {
 public:
  /// Null off Wi-Fi.
  static QString fetchWifiBSSID();
  /// The access network: 4 on Wi-Fi, else the carrier's code.
  static int getApn();
  static int getISP();
  /// 1 none, 2 to 4 the mobile generation, 5 Wi-Fi.
  static int getNetworkType();
  /// The device's UUID. It lies in the keychain, and so outlives a reset of the app.
  static QString GRUDID();
};

/// How the link describes the phone to its server. Any thread.
class QelDeviceInfo {
 public:
  /// "model=...&os=iOS/10.3&display=750*1334&pid=..."
  static QString getDeviceInfo();
  static QString getDeviceName();
  static QString getSystemVersion();
  static QString getBundleID();
};
