#pragma once

#include <mutex>

#include "sdk/login/store/servers/TryServerSet.h"

/// Says which login server to try. Keeps one set of servers for each transport on mobile data and
/// on each of the last five access points, and stores what it learns. Any thread.
class RemortServerList {
 public:
  /// Where the last host came from.
  enum HostType { none = 0, mobile = 1, wifi = 2, fixed = 20 };

  struct Server {
    QString host;
    uint16_t port = 0;
    uint16_t timeout = 0;  // seconds
  };

  RemortServerList();

  /// For a first attempt, and for a retry.
  std::optional<Server> getRemortHost();
  std::optional<Server> getNextRemortHost();
  /// Every set begins at its first place again, over TCP.
  void resetTryOrder();
  void switchNetworkType();
  LoginTransport wNetworkType() const;

  /// Learns who answered and, unless empty, whom the reply suggests; for the current transport, or
  /// for the given one.
  bool setNowIp(const LoginEndpoint& answered, const LoginEndpoint& next = {});
  bool setNextIP(const LoginEndpoint& answered, const LoginEndpoint& next, LoginTransport mode);

  int wHostType() const;
  void setWHostType(int type);
  /// With `fixed`, the one server for all logins. False for a null host or one that is too long.
  bool setHostType(int type, const QString& host, uint16_t port);
  /// Unless 0, it replaces the time-out of every server.
  void setHostTimeout(uint16_t seconds);
  /// Stands for the access point from now on.
  void switchWifi(const QString& bssid);

 private:
  /// All that is kept for one transport.
  struct Sets {
    explicit Sets(LoginTransport transport);
    TryServerSet mobile;
    TryServerSet anyWifi;
    std::optional<TryServerSet> accessPoint;
    QString bssid;  // of that set
  };

  /// All of these are called with the lock held.
  std::optional<Server> choose(bool isRetry);
  Sets& sets(LoginTransport transport) { return sets_[static_cast<size_t>(transport)]; }
  TryServerSet& getWifiTryServerSet();
  void updateWifiTryServerSet(LoginTransport transport);

  mutable std::mutex mutex_;
  int wHostType_ = none;
  LoginTransport wNetworkType_ = LoginTransport::bin;
  LoginEndpoint stDefaultHost_;
  uint16_t wHostTimeOut_ = 0;
  std::array<Sets, 2> sets_;
  QVariantMap serverSetForWifiList_;
  QString testBSSID_;
};
