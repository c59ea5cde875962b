#include "sdk/link/log/QelKeyLogCollector.h"

#include "base/Format.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/log/QelLogger.h"

namespace {

constexpr size_t kMostRequests = 4;
constexpr const char* kBar = "==========================";

std::string heading(const char* title) {
  return std::string(kBar) + title + kBar + "\n";
}

}  // namespace

void QelKeyLogCollector::traceSession(const std::string& event) {
  std::lock_guard lock(mutex_);
  session_ += QelLogger::timeStamp() + event;
}

void QelKeyLogCollector::traceRequest(const std::string& request) {
  std::lock_guard lock(mutex_);
  if (requests_.size() == kMostRequests) requests_.pop_front();
  requests_.push_back(QelLogger::timeStamp() + request);
}

void QelKeyLogCollector::clearLog() {
  std::lock_guard lock(mutex_);
  session_.clear();
  requests_.clear();
}

std::string QelKeyLogCollector::keyLog() {
  const auto login = context_->login();
  if (!login || !context_->dataSource) return {};
  const AppInfo& app = context_->configManager->appInfo;
  std::string text = "\n" + heading("Qel基本信息");
  text +=
      base::format("appid:%d, apptype:%d, appName:%s, appVersion:%s, channel:%s.\n", app.appId,
                   app.appType, app.appName.c_str(), app.appVersion.c_str(), app.channel.c_str());
  text += base::format("loginType:%s, wid:%ld, uid:%s.\n", ToString(login->loginType),
                       login->getWid(), login->getUid().c_str());
  text += base::format("apn:%s, bssid:%s.\n", ToString(context_->dataSource->getCurrentApn()),
                       context_->dataSource->getWifiBssid().c_str());
  std::lock_guard lock(mutex_);
  text += heading("Qel连接信息") + session_ + heading("最近的请求运行信息");
  for (const std::string& request : requests_) text += request + "\n";
  return text + "\n" + heading("===============");
}
