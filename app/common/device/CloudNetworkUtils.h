#pragma once

#include <QString>

/// The state of the network, read from what CloudDeviceManager keeps. Any thread.
class CloudNetworkUtils {
 public:
  static bool isWifi();
  /// Any cellular network.
  static bool is3G();
  static bool isNetworkEnable();
  /// "WiFi", "2G", "3G/2G" or "无网络".
  static QString currentNetworkTypeDescription();
  static QString noNetworkErrorDescription();
  static QString noWifiWarningDescription();

  /// Codes of reports: 0 none, 1 Wi-Fi, 2 to 4 the cellular generation, 5 unknown.
  static uint64_t getNetType();
  static uint64_t getNetTypeByStatus(int64_t status);
  static bool networkIs2G();
  static uint64_t networkType();
  static uint64_t networkType(int64_t status);
  /// The carrier: 0 unknown, 1 to 3, 4 on Wi-Fi.
  static uint64_t getIspType();
  static uint64_t getIspType(int64_t status);

  /// The server environment that the settings name: 0 production, 1 development, 2 test.
  static uint64_t getConfigNetType();
};
