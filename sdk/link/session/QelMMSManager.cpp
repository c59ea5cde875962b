#include "sdk/link/session/QelMMSManager.h"

#include <algorithm>

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/session/SessionReport.h"

bool QelMMSManager::isEnvReady() const {
  return context_->dataSource->getCurrentReachabilityStatus() == 2;
}

int QelMMSManager::getMMS() const {
  const CommonParameter& settings = context_->configManager->commParameter;
  if (!isEnvReady() || step_ == 0) return settings.orDefault(&CommonParameter::socketMaxSeg1);
  return settings.orDefault(step_ == 1 ? &CommonParameter::socketMaxSeg2
                                       : &CommonParameter::socketMaxSeg3);
}

void QelMMSManager::success() {
  if (successReported_ || !context_->login() || !context_->statisticsReportManager) return;
  successReported_ = true;
  reportSessionEvent(*context_, &QelCommandNames::socketMMSLogCmd, {.ret = 900 + step_});
}

void QelMMSManager::fail() {
  step_ = std::min(step_ + 1, 2);
  successReported_ = false;
}

void QelMMSManager::reset() {
  step_ = 0;
  successReported_ = false;
}
