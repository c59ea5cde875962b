#pragma once

#include <QHash>
#include <mutex>

#include "platform/net/HttpClient.h"

namespace webnet {

/// Whole responses that the app offers for the page that is loading. Shared; any thread.
class RXResponseCache {
 public:
  /// True unless the response stays fresh for another minute.
  static bool isExpired(const platform::HttpResponse& response);

  /// An expired response is not kept.
  void store(const QString& url, const platform::HttpResponse& response);
  /// nullopt also for a request that is conditional, no GET, or asks to pass caches by.
  std::optional<platform::HttpResponse> find(const platform::HttpRequest& request) const;
  void clear();

 private:
  mutable std::mutex mutex_;
  QHash<QString, platform::HttpResponse> responses_;
};

}  // namespace webnet
