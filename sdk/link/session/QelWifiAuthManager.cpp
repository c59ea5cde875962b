#include "sdk/link/session/QelWifiAuthManager.h"

#include "base/RandomSource.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/session/SessionReport.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

/// The known text has a few letters; a Wi-Fi may answer with anything.
constexpr size_t kLongestResponse = 1 << 20;

}  // namespace

QelWifiAuthManager::QelWifiAuthManager(QelContext* context)
    : context_(context), client_(context->task) {}

void QelWifiAuthManager::init() {
  context_->notificationCenter->addObserver(shared_from_this(), QelReachabilityChanged);
  client_.SetRequestTimeout(base::Millis(20'000), base::Millis(10'000), 1);
  client_.SetLargestBuffer(kLongestResponse);
  client_.SetSink(std::shared_ptr<IHttpClientSink>(shared_from_this(), this));
}

void QelWifiAuthManager::setCallback(std::weak_ptr<QelWifiAuthCallback> callback) {
  CXPTaskBase::Run(context_->task, weak_from_this(),
                   [this, callback = std::move(callback)] { callback_ = callback; });
}

void QelWifiAuthManager::notify(const std::string&, const std::any&) {
  qelInfo()("[QelWifiAuthMgr] @reach:Reachablity changed:%d",
            context_->dataSource->getCurrentReachabilityStatus());
  start();
}

void QelWifiAuthManager::start() {
  CXPTaskBase::Run(context_->task, weak_from_this(), [this] {
    hits_ = 0;
    probe();
  });
}

void QelWifiAuthManager::probe() {
  const std::string& url = context_->configManager->commParameter.wifiAuthURL;
  const int status = context_->dataSource->getCurrentReachabilityStatus();
  client_.CancelDownload();  // it belongs to another network, or to the probe before
  if (status != 2)
    return qelInfo()("[QelWifiAuthMgr] current network stat is not wifi, stat:%d", status);
  if (url.empty()) return;
  qelInfo()("[QelWifiAuthMgr] startDownload");
  client_.SetUseProxy(context_->useHttpProxy);
  // No cache has seen this address.
  const char join = url.find('?') == std::string::npos ? '?' : '&';
  client_.DownloadToBuffer(url + join + "id=" + std::to_string(base::random().below(10'000)));
}

void QelWifiAuthManager::OnRedirected(IHttpClient& client, std::string& url) {
  const auto self = shared_from_this();
  qelError()("httpcode:%u, redirectedAddr:%s", client.GetStatusCode(), url.c_str());
  intercepted();
}

void QelWifiAuthManager::OnDownloadComplete(IHttpClient& client, HttpResult result) {
  const auto self = shared_from_this();
  const uint32_t status = client.GetStatusCode();
  const bool redirect = status >= 300 && status <= 399;
  const bool isTooLong = result == HttpResult::storage;
  if (result != HttpResult::success && !redirect && !isTooLong) {
    qelError()("download fail. code:%d, httpcode:%u", static_cast<int>(result), status);
    hits_ = 0;  // nobody has answered: that says nothing
    return;
  }
  const std::string marker = context_->configManager->deployment.text("portal.marker");
  if (!redirect && client.GetDownloadedBuffer().starts_with(marker)) {
    hits_ = 0;
    qelInfo()("hitNum==%d, wifi needn't auth.", hits_);
  } else {
    qelInfo()("httpCode:%u", status);
    intercepted();
  }
}

void QelWifiAuthManager::intercepted() {
  if (++hits_ < 2) {
    qelInfo()("hitNum==%d, restart.", hits_);
    return probe();
  }
  qelInfo()("hitNum==%d, wifi need auth.", hits_);
  reportPortal();
}

void QelWifiAuthManager::reportPortal() {
  hits_ = 0;
  client_.CancelDownload();
  reportSessionEvent(*context_, &QelCommandNames::wifiAuthLogCmd,
                     {.detail = "bssid=" + context_->dataSource->getWifiBssid()});
  if (const auto callback = callback_.lock()) callback->didWifiNeedAuth();
}
