#pragma once

#include <QSet>
#include <atomic>

#include "platform/net/HttpClient.h"
#include "sdk/webnet/core/dns/RXDNSCache.h"

namespace webnet {

/// Resolves the listed hosts of plain-http requests past the system's resolver, and remembers which
/// addresses have failed. Shared; any thread, but the calls that resolve block for seconds.
class RXDNSManager : public std::enable_shared_from_this<RXDNSManager> {
 public:
  /// Addresses, each followed by a semicolon, and the resolver's error code.
  struct Addresses {
    QString text;
    int err = 0;
  };

  RXDNSManager();

  std::atomic<bool> DNSEnabled = true;
  /// While set, only hosts of the DNS white list are resolved.
  std::atomic<bool> WhiteListEnabled = true;

  /// Whether the host is this resolver's business. Never blocks.
  bool resolves(const QString& host) const;
  /// For a minute only hosts that are known are resolved: nobody waits for a server that is silent.
  void noteSilence();
  /// One resolution at a time for each host; `cached` only looks.
  std::optional<RXDNSManagerItem> query(const QString& host, bool cached);
  /// The request as it goes to the host's address, when there is a usable one. Its URL keeps the
  /// name, so cookies, redirects and the response belong to the name too.
  std::optional<platform::HttpRequest> rxDNSRequest(platform::HttpRequest request);
  /// Recycling moves on to the second address; otherwise none is used until they expire.
  void handleBadRequest(const QString& url, bool isRecycle);

  /// URLs or host names; resolves them in the background.
  void preProcessDomains(const QStringList& domains);
  /// The seconds that one query takes.
  double testDNSTime(const QString& domain);
  Addresses systemDNSAddress(const QString& host) const;
  Addresses rxDNSAddress(const QString& host);
  const QString& serverAddress() const { return resolver_.address(); }

  void storeCache() { cache_.store(); }
  void clearCache() { cache_.clear(true); }

 private:
  bool isSilent() const;
  bool claim(const QString& host);
  std::optional<RXDNSManagerItem> unexpired(const QString& host);
  std::optional<RXDNSManagerItem> queryInternal(const QString& host);
  bool isNetworkChanged();
  bool hasLocalAddress();

  const RXDNSUDPResolver resolver_;
  RXDNSCache cache_;
  std::mutex mutex_;
  QSet<QString> resolving_;
  QString previousIp_;
  std::atomic<int64_t> silentUntilMs_ = 0;
};

}  // namespace webnet
