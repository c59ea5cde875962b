#pragma once

#include <functional>
#include <memory>

#include "platform/foundation/text/Url.h"
#include "sdk/login/facade/AuthexCallbackProtocol_v2.h"

/// One quick login that this app grants another app. It ends once, on the main queue, with the URL
/// that returns there: the one with the credential or, after the time-out, the other app's own.
/// Dropping it ends it without a call.
class AuthexHandOver final : public AuthexCallbackProtocol_v2,
                             public std::enable_shared_from_this<AuthexHandOver> {
 public:
  using Block = std::function<void(const platform::Url&)>;

  AuthexHandOver(std::shared_ptr<AuthexSdk_v2> sdk, Block block)
      : sdk_(std::move(sdk)), block_(std::move(block)) {}

  /// The login SDK has begun it in the session with this tag. 0 seconds stand for 1.5.
  void limit(int64_t tag, double seconds, const QString& timeoutUrl);

  void quickLoginEnd_v2(AuthexSdk_v2&, const platform::Url& url, int64_t tag) override;

 private:
  const std::shared_ptr<AuthexSdk_v2> sdk_;
  /// On the main queue; empty once it has ended.
  Block block_;
};
