#pragma once

#include <atomic>
#include <map>
#include <mutex>

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Timer.h"
#include "sdk/webnet/core/device/HttpRequestManager.h"
#include "sdk/webnet/wire/Structures.h"

namespace webnet {

/// Posted on main: the acceleration proxy may be somewhere else.
inline const QString kProxyEndpointsChangedNotification =
    QStringLiteral("kRXProxyEndpointsChangedNotification");

/// The endpoints of the library's servers, one set of lists for each network, and which of them to
/// use now. Shared; main thread, but for the calls that say otherwise.
class NRVIpListManager : public std::enable_shared_from_this<NRVIpListManager> {
 public:
  /// Reads the file, and drops the networks whose proxy list has expired.
  NRVIpListManager();

  /// Switches to the lists of the present network, and fetches them when they are missing or old.
  void apnChangedWithType(ApnType type);
  void saveIpLists(const NrvJoinIPInfo& list, int64_t network);
  void setSpdyProxyMode(int mode);
  static void tellProxy();
  void saveDataToFileAndClear();
  /// The next exhausted list is fetched anew without delay.
  void clearFrequencyControlTimer();

  // Any thread.

  /// "host:port"; null when the list is missing or exhausted.
  QString getCurrentIpOfType(IpType type) const;
  /// True when another endpoint is current now. Failures without a network do not count.
  bool failCurrentIpOfType(IpType type);
  void resetCurrentIpIndexOfType(IpType type);

  bool spdyAvailable() const { return spdyAvailable_; }
  void enableSpdy() { spdyAvailable_ = true; }
  void disableSpdy() { spdyAvailable_ = false; }
  bool isDefaultUseProxy() const { return isDefaultUseProxy_; }

 private:
  struct NRVIPInfo {
    QStringList ipArrays;
    int iTotalPollNum = 0;
    int currPollNum = 0;
    int currIpIndex = 0;  // -1: exhausted
    double lifeTimeSince1970 = 0;
  };
  using Key = std::pair<int64_t, int64_t>;  // network and IP type

  void loadNetwork(int64_t network, const QVariantMap& types);
  bool haveToGetIpList() const;
  void getIpListFromServer();
  void requestLists();
  void startFrequencyControl();

  mutable std::mutex mutex_;
  std::map<Key, NRVIPInfo> lists_;
  std::atomic<int64_t> currentSSID_ = 0;
  std::atomic<bool> spdyAvailable_ = false;
  std::atomic<bool> isDefaultUseProxy_ = false;

  int proxyMode_ = 0;
  int64_t gettingIpListSSID_ = 0;  // counts while the timer is active
  platform::Timer getIpListTimer_;
  int frequencyControlCount_ = 0;
  platform::Timer frequencyControlTimer_;
};

}  // namespace webnet
