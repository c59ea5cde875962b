#pragma once

#include <string>
#include <vector>

#include "sdk/link/session/IPListManager.h"

class IpInfoCenter;

/// Turns what is known of the servers' addresses into candidates for the present network; sessions
/// get them here and report the results. One instance serves the session manager, another the
/// race in the background. On the SDK task.
class IPStrategyManager {
 public:
  enum class Mode { Foreground, Background };

  explicit IPStrategyManager(QelContext* context, Mode mode = Mode::Foreground);

  /// A server for tests, in place of all others. No port: the access ports.
  std::string devIp;
  uint16_t devPort = 0;
  bool isDevMode = false;
  bool isHttpOnly = false;
  bool hasFreeIp = false;

  /// Makes the lists anew, with nothing tried yet.
  void reload();
  /// The network is another one now.
  void notifyAPNChange();
  /// Makes the lists anew when the network has changed since they were made.
  void checkApnInfoAndIPList();

  /// Appends what to try next, TCP before HTTP.
  void getCandidateIPs(std::vector<IPInfoModel>& out, bool ignoreTryingLatest, bool ignoreTryOk);
  void update(const IPInfoModel& model, QelIpStatus status, const std::string& serverIp,
              bool updateLatest = true);

  /// The network has a latest address for HTTP, but none for TCP.
  bool isTCPLatestIPException();
  bool isNoProtocolHasLatestIP();
  const std::string& currentBssid() const { return currentBssid_; }

  /// Appends the addresses that the application probes to see what is wrong with a network.
  void getDetectIPArray(std::vector<std::string>& out) const;

 private:
  void updateAPNInfo();
  void loadAll();
  void loadLatest();
  void loadOptimum();
  void loadBackup();
  void load(const std::string& address, const std::vector<uint16_t>& ports, QelIpType type,
            const std::vector<QelAPNType>& apns);
  std::string pickOptimum(QelAPNType apn) const;
  bool hasLatest(QelProtocol protocol);
  IpInfoCenter& center() const;

  QelContext* const context_;
  const Mode mode_;
  IPListManager tcp_;
  IPListManager http_;
  QelAPNType currentApn_ = QelAPNType::undefine;
  std::string currentBssid_;
};
