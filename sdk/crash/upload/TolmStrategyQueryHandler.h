#pragma once

#include <cstdint>
#include <memory>

/// Asks the server for its strategy, and takes usage summaries along that are due. On
/// tolm::queue().
class TolmStrategyQueryHandler {
 public:
  static const std::shared_ptr<TolmStrategyQueryHandler>& sharedInstance();

  void startStrategyQuery();
  /// Asks when the last answer is older than the interval.
  void checkStrategyQuery();
  void setQueryInterval(int64_t seconds) { intervalSeconds_ = seconds; }

 private:
  int64_t intervalSeconds_ = 86'400;
  int64_t lastAnswerSeconds_ = 0;
};
