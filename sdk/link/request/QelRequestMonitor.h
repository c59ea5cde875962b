#pragma once

#include <atomic>
#include <cstdint>

class QelContext;

/// Watches requests time out: has the session replaced on which they do, and tells when the link
/// has kept failing for so long that requests should go by another route. On the SDK task, but for
/// needDisableQel().
class QelRequestMonitor {
 public:
  explicit QelRequestMonitor(QelContext* context) : context_(context) {}

  void incReqTimeoutCnt(int64_t seqNo);
  /// A response arrived.
  void clearReqTimeoutCnt(int64_t seqNo);
  /// Requests have timed out for longer than the settings tolerate, without a good response
  /// between.
  bool needDisableQel() const;

  // The session manager reports.
  void reset();
  void renewSessionResult(bool success);

 private:
  enum class Hook { none, requested, established };

  void tryHookNewSession();
  void reportTimeoutState(int answers);

  QelContext* const context_;
  int answersSinceHook_ = 0;
  Hook hook_ = Hook::none;
  /// How long requests may keep timing out, in seconds, as the settings had it at the last
  /// time-out.
  std::atomic<int64_t> tolerated_ = 0;
  /// Seconds on the monotonic clock; 0 for none.
  std::atomic<int64_t> firstTimeoutTime_ = 0;
  std::atomic<int64_t> lastTimeoutTime_ = 0;
};
