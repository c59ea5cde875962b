#pragma once

#include <vector>

#include "sdk/chatapp/analytics/YELKGXOEvent.h"

namespace yelk {

/// Decides by strategy and network whether an event is sent at once, stored or dropped. On the
/// engine's queue.
class ReportRouter {
 public:
  /// Until then events are held in memory.
  void start();
  bool isStarted() const { return isStarted_; }

  void reportEvent(YELKGXOEvent event);
  void resetSessionCount() { sessionStatReportCount_ = 0; }

 private:
  void reportOneEvent(const YELKGXOEvent& event);

  bool isStarted_ = false;
  std::vector<YELKGXOEvent> cachedEvents_;
  int64_t sessionStatReportCount_ = 0;
  int64_t sequenceNumber_ = 1;
};

}  // namespace yelk
