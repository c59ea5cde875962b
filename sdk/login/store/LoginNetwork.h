#pragma once

#include <QString>
#include <optional>

/// The phone's network, as logins tell it to the server and choose their servers by it. Any thread.
struct LoginNetwork {
  enum NetState { mobile = 1, wifi = 2 };
  struct Wifi {
    QString bssid;
    QString ssid;
  };

  static NetState netState();
  /// "Unknown" without one.
  static QString crtCarrierName();
  /// None unless the access point is known.
  static std::optional<Wifi> getWifiDic();
};
