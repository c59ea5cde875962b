#pragma once

#include <memory>
#include <string>

#include "base/Executor.h"
#include "sdk/cloud/net/xpZelvarSDKContext.h"
#include "sdk/link/universal/QelUniversalSDK.h"

namespace journey {

/// Carries the cloud SDK's requests over the long connection. Answers arrive one after the other on
/// a queue of their own.
class LinkContext final : public xpZelvarSDKContext {
 public:
  LinkContext(std::shared_ptr<QelUniversalSDK> link, std::string cacheFolder);

  /// 0 for nobody.
  void setUin(uint64_t uin) { uin_ = uin; }

  std::string getCachePath() const override { return cacheFolder_; }
  uint64_t getUin() const override { return uin_; }
  void traceLog(const std::string&, xpZelvarLogLevel) override {}
  bool wantsLog(xpZelvarLogLevel) const override { return false; }
  void sendRequest(const std::string& command, std::string request, Completion completion) override;

 private:
  const std::shared_ptr<QelUniversalSDK> link_;
  const std::string cacheFolder_;
  const base::ExecutorPtr answers_ = base::makeExecutor("answers");
  std::atomic<uint64_t> uin_ = 0;
};

}  // namespace journey
