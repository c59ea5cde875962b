#include "sdk/link/session/QelHttpModeMonitor.h"

#include "sdk/link/core/QelContext.h"
#include "sdk/link/session/IPStrategyManager.h"
#include "sdk/link/session/QelSessionManager.h"
#include "sdk/runtime/CXPTaskIO.h"

QelHttpModeMonitor::QelHttpModeMonitor(QelContext* context)
    : context_(context), timer_(context->task) {}

void QelHttpModeMonitor::start() {
  timer_.repeat(std::chrono::minutes(3), weak_from_this(), [this] { tryTcp(); });
}

void QelHttpModeMonitor::tryTcp() {
  const auto sessions = std::static_pointer_cast<QelSessionManager>(context_->sessionManager);
  const QelSessionPtr current = sessions->currentSession();
  if (!current || !sessions->httpMode() || context_->ipStrategyManager->isHttpOnly) return;
  if (current->ipModel.type == QelIpType::CDN) return;  // there is no TCP behind that
  IPInfoModel probe = current->ipModel;
  probe.protocol = QelProtocol::Tcp;
  probe.tcpProbe = true;
  sessions->runIpModels({probe});
}
