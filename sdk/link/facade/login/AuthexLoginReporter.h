#pragma once

#include <atomic>
#include <memory>

#include "sdk/login/store/log/AuthexLogProtocol_v2.h"

struct AuthexErrInfo;
class QelUniversalSDK;

/// Turns the login SDK's records and failures into statistics of the long connection. Any thread.
class AuthexLoginReporter final : public AuthexLogProtocol_v2 {
 public:
  explicit AuthexLoginReporter(std::weak_ptr<QelUniversalSDK> sdk) : sdk_(std::move(sdk)) {}

  void loginInfo(const QVariantMap& record) override;
  void reportFailure(const AuthexErrInfo& error) const;

  /// A login through another app runs: its records are reported a second time, under another name.
  std::atomic<bool> isQuickLogin = false;

 private:
  const std::weak_ptr<QelUniversalSDK> sdk_;
};
