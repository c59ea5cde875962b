#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "base/Executor.h"
#include "sdk/cloud/net/xpZelvarSDKContext.h"
#include "service/account/Cloud.h"

namespace cloud::testing {

/// A phone in front of a whole cloud in the same simulation, over a network that delays, loses and
/// damages requests and responses, each for itself.
class CloudPhone final : public xpZelvarSDKContext {
 public:
  CloudPhone(service::Cloud& cloud, std::filesystem::path cacheFolder);

  std::string getCachePath() const override { return cacheFolder_.string(); }
  uint64_t getUin() const override { return uin; }
  void traceLog(const std::string&, xpZelvarLogLevel) override {}
  bool wantsLog(xpZelvarLogLevel) const override { return false; }
  void sendRequest(const std::string& command, std::string request, Completion completion) override;

  uint64_t uin = 0;
  /// Of a hundred requests, how many are lost on their way; and of a hundred responses, how many
  /// are lost and how many damaged.
  uint64_t lossPercent = 0;
  /// One message in three takes up to this long, the others are quick.
  base::Millis slowest{2'000};
  /// Lists come in pages of so many entries; 0 leaves it to the client.
  int pageSize = 0;

 private:
  base::Millis onTheWay() const;

  service::Cloud& cloud_;
  const std::filesystem::path cacheFolder_;
  const base::ExecutorPtr network_ = base::makeExecutor("network");
  const base::ExecutorPtr responses_ = base::makeExecutor("responses");
};

}  // namespace cloud::testing
