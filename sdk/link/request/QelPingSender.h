#pragma once

#include <memory>

#include "sdk/link/core/QelTimer.h"
#include "sdk/link/request/QelRequestManager.h"

/// Sends a ping when no request has been sent for a while, so that a dead connection is noticed. On
/// the SDK task.
class QelPingSender : public QelRequestProcessor,
                      public QelTimerCallback,
                      public std::enable_shared_from_this<QelPingSender> {
 public:
  explicit QelPingSender(QelContext* context) : context_(context) {}

  void init();
  void handleRequestBeforeSend(const std::shared_ptr<QelRequest>& request) override;
  void OnTimer(int64_t timerId, QelTimer* timer) override;

 private:
  base::Millis interval() const;

  QelContext* const context_;
  std::unique_ptr<QelTimer> timer_;
  int64_t lastSendMs_ = 0;
};
