#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "sdk/link/config/AddressTypes.h"

class QelContext;

/// Looks the access servers' names up and remembers the answers for each network. Lives on the SDK
/// task; each look-up blocks a thread of its own, so that one in a network that has gone holds up
/// no other.
class QelDNSManager : public std::enable_shared_from_this<QelDNSManager> {
 public:
  /// The first address of a host, as text; empty when there is none. Blocks.
  using Resolver = std::function<std::string(const std::string& host)>;

  explicit QelDNSManager(QelContext* context, Resolver resolver = systemResolver);

  /// The address if it is known. Else empty, and the look-up starts unless it runs already;
  /// "QelDnsResolveFinished" tells its end. The BSSID is empty off Wi-Fi.
  std::string getIPByDomain(const std::string& domain, QelAPNType apn, const std::string& bssid);
  /// What a session has learned of a name. Anything but an address makes the name unknown again.
  void update(const std::string& ip, const std::string& domain, QelAPNType apn,
              const std::string& bssid);
  /// Forgets what was not answered, and what belongs to a Wi-Fi that nobody can tell from others.
  void notifyAPNChange();

  static std::string systemResolver(const std::string& host);

 private:
  struct Request {
    std::string domain;
    QelAPNType apn;
    std::string bssid;
    int64_t number;
  };
  void start(const Request& request);
  void finish(const Request& request, const std::string& ip, int64_t tookMs);
  void report(const Request& request, const std::string& ip, int64_t tookMs) const;

  QelContext* const context_;
  const Resolver resolver_;
  /// Empty while the answer is awaited.
  std::map<std::string, std::string> cache_;
  int64_t lastNumber_ = 0;
  /// The number of the last look-up, by host.
  std::map<std::string, int64_t> newest_;
};
