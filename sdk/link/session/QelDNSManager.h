#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "sdk/link/config/AddressTypes.h"

class QelContext;

/// Looks the access servers' names up and remembers the answers for each network. Lives on the SDK
/// task; each look-up blocks a thread of its own, so that one in a network that has gone holds up
/// no other.
class QelDNSManager : public std::enable_shared_from_this<QelDNSManager> {
 public:
  /// All addresses of a host, as text. Blocks.
  using Resolver = std::function<std::vector<std::string>(const std::string& host)>;

  explicit QelDNSManager(QelContext* context, Resolver resolver = systemResolver);

  /// The address if it is known. Else empty, and the look-up starts unless it runs already;
  /// "QelDnsResolveFinished" tells its end. The BSSID is empty off Wi-Fi.
  std::string getIPByDomain(const std::string& domain, QelAPNType apn, const std::string& bssid);
  /// What a session has learned of a name. Anything but an address makes the name unknown again.
  void update(const std::string& ip, const std::string& domain, QelAPNType apn,
              const std::string& bssid);
  /// Forgets what was not answered, and what belongs to a Wi-Fi that nobody can tell from others.
  void notifyAPNChange();
  /// No server answers on the present network: looks the names up again. A host may have moved, and
  /// of several addresses the next one gets its turn. The old ones hold until then.
  void renew();

  static std::vector<std::string> systemResolver(const std::string& host);

 private:
  /// A name and the network on which it is looked up.
  struct Place {
    QelAPNType apn;
    std::string bssid;
    std::string domain;
    auto operator<=>(const Place&) const = default;
  };
  struct Request {
    Place place;
    int64_t number;
    /// The address that has not worked; empty when there was none.
    std::string failed;
  };
  void start(const Place& place, const std::string& failed = "");
  void finish(const Request& request, const std::string& ip, int64_t tookMs);
  void report(const Request& request, const std::string& ip, int64_t tookMs) const;

  QelContext* const context_;
  const Resolver resolver_;
  /// Empty while the response is awaited.
  std::map<Place, std::string> cache_;
  std::set<Place> running_;
  int64_t lastNumber_ = 0;
  /// The number of the last look-up, by host.
  std::map<std::string, int64_t> newest_;
};
