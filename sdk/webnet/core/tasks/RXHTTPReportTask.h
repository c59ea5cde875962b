#pragma once

#include <array>
#include <atomic>

#include "sdk/webnet/core/common/Statistics.h"

namespace webnet {

/// Counts page views and DNS queries, and posts the counts when it is told to report; those of a
/// failed report go with the next. Shared; any thread.
class RXHTTPReportTask : public std::enable_shared_from_this<RXHTTPReportTask> {
 public:
  RXHTTPReportTask();

 private:
  void report();

  std::array<std::atomic<qint64>, 3> counts_{};  // by Statistic
  platform::Observer observer_{this};
};

}  // namespace webnet
