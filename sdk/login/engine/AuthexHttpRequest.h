#pragma once

#include <functional>

#include "platform/foundation/Error.h"
#include "sdk/login/wire/NoticePackage.h"

/// Asks the notice service why a login has failed. The deployment names the servers in
/// "login.notice.urls" and their public key in "login.notice.key".
class AuthexHttpRequest {
 public:
  struct Response {
    /// Empty when the answer fails a check.
    Notice notice;
    /// Why nothing came.
    platform::Error error;
    int64_t time_used = 0;  // milliseconds
  };

  /// The servers in turn. Null when the deployment has none.
  static QString getDomainName();
  /// The answer comes on the caller's queue, which is a serial one.
  static void startHttpRequest(const QString& url, const NoticeRequest& request, int timeoutSeconds,
                               std::function<void(const Response&)> callback);
};
