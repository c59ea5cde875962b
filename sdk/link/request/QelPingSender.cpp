#include "sdk/link/request/QelPingSender.h"

#include "base/Clock.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/request/QelRequest.h"
#include "sdk/link/request/QelRequestFactory.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

void QelPingSender::init() {
  lastSendMs_ = base::clock().monotonicMs();
  timer_ = std::make_unique<QelTimer>(shared_from_this(), 0);
  timer_->SetTimerTask(context_->task);
  timer_->SetTimerOnce(interval());
}

base::Millis QelPingSender::interval() const {
  return context_->configManager->commParameter.seconds(&CommonParameter::pingInterval);
}

void QelPingSender::handleRequestBeforeSend(const std::shared_ptr<QelRequest>&) {
  lastSendMs_ = base::clock().monotonicMs();
}

void QelPingSender::OnTimer(int64_t, QelTimer*) {
  qelDebug()("performPing");
  const base::Millis silence(base::clock().monotonicMs() - lastSendMs_);
  if (silence < interval()) {
    timer_->SetTimerOnce(interval() - silence);
    return;
  }
  timer_->SetTimerOnce(interval());
  context_->requestManager->send(QelRequestFactory::buildPingRequest(
      context_, context_->requestManager->generateSeqNo(),
      context_->configManager->commParameter.seconds(&CommonParameter::heartbeatTimeout)));
}
