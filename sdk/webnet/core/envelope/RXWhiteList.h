#pragma once

#include <QSet>
#include <QStringList>
#include <mutex>

namespace webnet {

/// Host patterns in which "*" stands for any run of characters and "?" for one; case counts. Exact
/// names and "*.domain" patterns cost a hash look-up, however many there are. Any thread.
class RXWhiteList {
 public:
  /// Starts with the file's patterns, if a file is named.
  explicit RXWhiteList(QString fileName = {});

  bool isInWhiteList(const QString& host) const;
  /// In memory only.
  void addHost(const QString& pattern);
  /// `cached` also writes the file.
  void setWhiteList(const QStringList& patterns, bool cached = false);
  /// Back to the file's patterns.
  void clean();

 private:
  struct Patterns {
    QSet<QString> names;
    QSet<QString> suffixes;  // ".domain"
    QSet<QString> others;
    void add(const QString& pattern);
  };

  const QString fileName_;
  mutable std::mutex mutex_;
  Patterns patterns_;
};

/// The library's four lists. Shared.
struct RXWhiteListUtils {
  RXWhiteList reportWhiteList{"RXReportWhiteList"};
  /// Hosts that the library resolves itself.
  RXWhiteList dnsUDPWhiteList{"RXDNSUDPWhiteList"};
  /// Hosts that never go through the proxy.
  RXWhiteList rxProxyWhiteList{"RXProxyWhiteList"};
  RXWhiteList forceProxyWhiteList{"RXForceProxyWhiteList"};
};

}  // namespace webnet
