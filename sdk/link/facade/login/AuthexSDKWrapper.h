#pragma once

#include <memory>

#include "sdk/login/store/log/AuthexLogProtocol_v2.h"

class AuthexSdk_v2;

/// Owns the process's one login SDK, and leads its log lines into the link's log. Any thread.
class AuthexSDKWrapper {
 public:
  static const std::shared_ptr<AuthexSDKWrapper>& sharedInstance();
  AuthexSDKWrapper();

  const std::shared_ptr<AuthexSdk_v2>& authexSDK() const { return authexSDK_; }
  /// The long-connection service's number at the login service, from the deployment.
  uint32_t serviceAppid() const { return serviceAppid_; }
  /// Also gets the login records, for as long as it lives and no other is set.
  void setRecordReceiver(std::weak_ptr<AuthexLogProtocol_v2> receiver);

 private:
  class LogSink;

  const uint32_t serviceAppid_;
  const std::shared_ptr<LogSink> sink_;
  std::shared_ptr<AuthexSdk_v2> authexSDK_;
};
