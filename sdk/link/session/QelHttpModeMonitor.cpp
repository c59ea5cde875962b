#include "sdk/link/session/QelHttpModeMonitor.h"

#include "sdk/link/core/QelContext.h"
#include "sdk/link/session/IPStrategyManager.h"
#include "sdk/link/session/QelSessionManager.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

QelHttpModeMonitor::QelHttpModeMonitor(QelContext* context, QelSessionManager& sessions)
    : context_(context), sessions_(sessions), timer_(context->task) {}

void QelHttpModeMonitor::start() {
  timer_.repeat(std::chrono::minutes(3), weak_from_this(), [this] { tryTcp(); });
}

void QelHttpModeMonitor::tryTcp() {
  const QelSessionPtr current = sessions_.currentSession();
  if (!current || !sessions_.httpMode()) return qelInfo()("当前不是httpMode");
  if (context_->ipStrategyManager->isHttpOnly) return qelInfo()("当前只允许http协议");
  if (current->ipModel.type == QelIpType::CDN)
    return qelInfo()("当前是httpMode，但使用的是cdn，则不再尝试tcp");
  IPInfoModel probe = current->ipModel;
  probe.protocol = QelProtocol::Tcp;
  probe.tcpProbe = true;
  sessions_.runIpModels({probe});
}
