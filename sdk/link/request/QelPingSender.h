#pragma once

#include <memory>

#include "sdk/link/core/Alarm.h"
#include "sdk/link/request/QelRequestManager.h"

/// Sends a ping when no request has been sent for a while, so that a dead connection is noticed. On
/// the SDK task.
class QelPingSender : public QelRequestProcessor,
                      public std::enable_shared_from_this<QelPingSender> {
 public:
  explicit QelPingSender(QelContext* context);

  void init();
  void handleRequestBeforeSend(const std::shared_ptr<QelRequest>& request) override;

 private:
  void wait(base::Millis time);
  void pingAfterSilence();
  base::Millis interval() const;

  QelContext* const context_;
  qel::Alarm timer_;
  int64_t lastSendMs_ = 0;
};
