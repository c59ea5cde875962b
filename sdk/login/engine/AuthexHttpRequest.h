#pragma once

#include "platform/foundation/Error.h"
#include "sdk/login/wire/NoticePackage.h"

/// Asks the notice service why a login has failed. Blocks, so not on the main thread. The
/// deployment names the servers in "login.notice.urls" and their public key in "login.notice.key".
class AuthexHttpRequest {
 public:
  struct Answer {
    /// Empty when the answer fails a check.
    Notice notice;
    /// Why nothing came.
    platform::Error error;
    int64_t time_used = 0;  // milliseconds
  };

  /// The servers in turn. Null when the deployment has none.
  static QString getDomainName();
  static Answer startHttpRequestSync(const QString& url, const NoticeRequest& request,
                                     int timeoutSeconds);
};
