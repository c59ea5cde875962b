#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "sdk/link/config/IPInfoModel.h"

class QelContext;

/// The addresses that can be tried over one protocol on the present network: which come next, how
/// many are in try, and what became of them. On the SDK task.
class IPListManager {
 public:
  IPListManager(QelProtocol protocol, QelContext* context);

  /// One candidate for each port, for use on the given networks. The address may be a host name.
  void loadIP(const std::string& address, const std::vector<uint16_t>& ports, QelIpType type,
              const std::vector<QelAPNType>& apns);
  void setLatestIpModel(const IPInfoModel& model);
  /// Does nothing for a model without an address.
  void setLatest4WifiIpModel(const IPInfoModel& model);
  void setMaxTryNum(int most) { maxTryNum_ = most; }
  void clearIpList() { ipList_.clear(); }
  /// As if nothing had been tried.
  void resetState();

  /// Appends what to try next. While a latest address is in try, or once one address has worked,
  /// that is nothing, unless told to ignore it.
  void getCandidateIPs(std::vector<IPInfoModel>& out, QelAPNType apn, bool ignoreTryingLatest,
                       bool ignoreTryOk);
  /// How a try ended: Success, Fail, or Init when it was given up. The first success becomes the
  /// network's latest address.
  void update(const IPInfoModel& model, QelIpStatus status, const std::string& serverIp,
              bool updateLatest);

  bool hasLatest() const { return hasLatest_; }
  bool tryingLatest() const { return tryingLatest_; }
  bool tryOk() const { return tryOk_; }

 private:
  enum class Next { Stop, Continue };

  Next takeCandidates(std::vector<IPInfoModel>& out, QelIpType type, QelAPNType apn);
  bool isCandidate(const IPInfoModel& model, QelAPNType apn) const;
  bool dnsComesFirst(QelAPNType apn);
  void chooseBackupIp(QelAPNType apn);
  void storeLatest(const IPInfoModel& model, const std::string& serverIp);
  std::string getIPByDomain(const std::string& domain) const;
  std::string uniqueKey(const IPInfoModel& model) const;

  const QelProtocol protocol_;
  QelContext* const context_;
  std::map<QelIpType, std::vector<IPInfoModel>> ipList_;
  /// Address and port of all that was handed out since the last reset.
  std::set<std::string> handedOut_;
  int tryNum_ = 0;
  int maxTryNum_ = 2;
  bool tryOk_ = false;
  bool hasLatest_ = false;
  bool tryingLatest_ = false;
  /// The address that stands in for a network without a backup of its own.
  std::string backupIp_;
};
