#pragma once

#include <QHash>
#include <list>
#include <mutex>
#include <optional>

#include "sdk/webnet/core/dns/RXDNSUDPResolver.h"

namespace webnet {

/// The resolved hosts; the least recently used one makes room. Any thread.
class RXDNSCache {
 public:
  static constexpr size_t kMostHosts = 2048;

  /// Reads the two files; when they disagree it starts empty.
  RXDNSCache();

  void setObject(const QString& host, const RXDNSManagerItem& item);
  std::optional<RXDNSManagerItem> objectForKey(const QString& host);
  void clear(bool deletesFiles);
  void store();

 private:
  using Entries = std::list<std::pair<QString, RXDNSManagerItem>>;

  std::mutex mutex_;
  Entries entries_;  // the most recently used first
  QHash<QString, Entries::iterator> index_;
};

}  // namespace webnet
