#include "sdk/link/request/QelPingSender.h"

#include "base/Clock.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/request/QelRequest.h"
#include "sdk/link/request/QelRequestFactory.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

QelPingSender::QelPingSender(QelContext* context) : context_(context), timer_(context->task) {}

void QelPingSender::init() {
  lastSendMs_ = base::clock().monotonicMs();
  wait(interval());
}

void QelPingSender::wait(base::Millis time) {
  timer_.once(time, weak_from_this(), [this] { pingAfterSilence(); });
}

base::Millis QelPingSender::interval() const {
  return context_->configManager->commParameter.seconds(&CommonParameter::pingInterval);
}

void QelPingSender::handleRequestBeforeSend(const std::shared_ptr<QelRequest>&) {
  lastSendMs_ = base::clock().monotonicMs();
}

void QelPingSender::pingAfterSilence() {
  qelDebug()("performPing");
  const base::Millis silence(base::clock().monotonicMs() - lastSendMs_);
  if (silence < interval()) return wait(interval() - silence);
  wait(interval());
  context_->requestManager->send(QelRequestFactory::buildPingRequest(
      context_, context_->requestManager->generateSeqNo(),
      context_->configManager->commParameter.seconds(&CommonParameter::heartbeatTimeout)));
}
