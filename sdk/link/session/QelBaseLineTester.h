#pragma once

#include <memory>
#include <string>

#include "sdk/link/session/QelSession.h"

class QelContext;

/// Compares the race for a session with one plain connection to the default host: whoever runs that
/// session reports its end here. Tries a second time after a failure, once in its life. On the SDK
/// task.
class QelBaseLineTester final : public QelSessionCallback,
                                public std::enable_shared_from_this<QelBaseLineTester> {
 public:
  explicit QelBaseLineTester(QelContext* context) : context_(context) {}

  void startBaseLineTest();
  void stopBaseLineTest();
  /// Where the session goes.
  const IPInfoModel& candidate() const { return candidate_; }

  void notifySessionResult(const QelSessionPtr& session, QelSessionResult result,
                           const std::string& serverIp) override;

 private:
  QelContext* const context_;
  IPInfoModel candidate_;
  QelSessionPtr session_;
  bool hasRetry_ = false;
  int64_t startMs_ = 0;
};
