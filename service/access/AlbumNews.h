#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>

#include "base/Executor.h"

namespace service {

class AccessServer;
class Cloud;

/// Tells a member's phones when something has happened in one of their shared albums: at once, and
/// during a burst every few seconds. Any thread.
class AlbumNews {
 public:
  /// Both must outlive it.
  AlbumNews(Cloud& cloud, AccessServer& server);
  ~AlbumNews();
  AlbumNews(const AlbumNews&) = delete;
  AlbumNews& operator=(const AlbumNews&) = delete;

 private:
  void hear(uint64_t member);
  void tell(uint64_t member);

  Cloud& cloud_;
  AccessServer& server_;
  const std::string message_;
  std::mutex mutex_;
  /// Those who were told a moment ago, and whether more has come for them since.
  std::map<uint64_t, bool> told_;
  const base::ExecutorPtr executor_ = base::makeExecutor("album news");
};

}  // namespace service
