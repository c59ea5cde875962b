#pragma once

#include <condition_variable>
#include <map>
#include <mutex>

#include "platform/net/HttpClient.h"

namespace platform {

/// A file on a server, read at any offset through range requests: only the block that is being
/// read and the next one are fetched. A decoder's thread reads and waits; the main thread makes the
/// requests, in pump().
class RangeStream : public std::enable_shared_from_this<RangeStream> {
 public:
  static constexpr int64_t kBlockSize = 512 << 10;

  explicit RangeStream(HttpRequest request) : request_(std::move(request)) {}

  // The reader's thread. Both wait, also after a failure, and give -1 once the stream is closed.
  int64_t size();
  /// 0 at the end.
  int64_t read(int64_t offset, char* buffer, int64_t most);

  // Main thread
  void pump();
  /// A block could not be fetched in several attempts.
  bool hasFailed() const { return failures_ >= kAttempts; }
  void close();

 private:
  static constexpr int kAttempts = 3;

  bool isPastEnd(int64_t offset) const { return size_ && offset >= *size_; }
  void fetch(int64_t block);
  bool store(int64_t block, const HttpResponse& response);

  const HttpRequest request_;
  std::map<int64_t, std::shared_ptr<HttpCall>> calls_;
  int failures_ = 0;

  // The reader's thread is the decoder's own and no executor, so base::wait cannot serve it.
  std::mutex mutex_;
  std::condition_variable changed_;
  std::map<int64_t, QByteArray> blocks_;
  std::optional<int64_t> size_;
  int64_t wanted_ = 0;
  bool isClosed_ = false;
};

}  // namespace platform
