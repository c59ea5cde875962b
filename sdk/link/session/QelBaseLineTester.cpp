#include "sdk/link/session/QelBaseLineTester.h"

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/session/QelSessionMonitor.h"
#include "sdk/link/session/SessionReport.h"
#include "sdk/link/wire/QelLog.h"

void QelBaseLineTester::startBaseLineTest() {
  startMs_ = base::clock().monotonicMs();
  candidate_ = {.ip = context_->configManager->ipInfoCenter.defaultDomain(),
                .port = 80,
                .protocol = QelProtocol::Tcp,
                .type = QelIpType::Dns};
  if (!hasRetry_) context_->sessionMonitor->startCDNImgTest();
  qelDebug()("QelBaseLineTester start hasRetry %d.", hasRetry_);
}

void QelBaseLineTester::stopBaseLineTest() {
  if (const auto session = std::exchange(session_, nullptr)) session->close();
}

void QelBaseLineTester::notifySessionResult(const QelSessionPtr&, QelSessionResult result,
                                            const std::string&) {
  stopBaseLineTest();
  const auto took = static_cast<int32_t>(base::clock().monotonicMs() - startMs_);
  qelDebug()("QelBaseLineTester session result %d costTime %d hasRetry %d",
             static_cast<int>(result), took, hasRetry_);
  reportSessionEvent(*context_,
                     hasRetry_ ? "qel.internal.opensession.retry" : "qel.internal.opensession.raw",
                     {.ret = static_cast<int32_t>(result), .tmcost = took});
  if (result == QelSessionResult::Success || hasRetry_) return;
  hasRetry_ = true;
  startBaseLineTest();
}
