#include "sdk/link/log/QelStatisticsReportManager.h"

#include "base/Inflate.h"
#include "base/RandomSource.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/core/QelTaskManager.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

/// Posts packed bodies, one at a time, and tells how each went.
class QelStatisticsReportManager::Post : public IHttpClientSink,
                                         public std::enable_shared_from_this<Post> {
 public:
  using Done = std::function<void(HttpResult)>;

  Post(QelContext* context, Done done)
      : context_(context), done_(std::move(done)), client_(context->task) {}

  void start(const std::string& host, const std::string& body) {
    qelDebug()("compressReportData reportUrl:http://%s/w.cgi", host.c_str());
    client_.SetSink(weak_from_this());
    client_.SetUseProxy(context_->useHttpProxy);
    // The service expects this name, and the bytes that it gets.
    client_.AddInfo("Content-Encoding", "gzip");
    if (!client_.Upload("http://" + host + "/w.cgi", body)) done_(HttpResult::badRequest);
  }

 private:
  void OnDownloadComplete(IHttpClient& client, HttpResult result) override {
    qelDebug()("code:%u, httpcode:%u", static_cast<uint32_t>(result), client.GetStatusCode());
    done_(result);
  }

  QelContext* const context_;
  const Done done_;
  CXPHttpClient client_;
};

QelStatisticsReportManager::QelStatisticsReportManager(QelContext* context,
                                                       std::string cacheFileName, int32_t appId)
    : context_(context),
      cacheFileName_(std::move(cacheFileName)),
      appId_(appId),
      lastReportMs_(base::clock().monotonicMs()) {}

QelStatisticsReportManager::~QelStatisticsReportManager() {
  if (reportTask_ && context_->taskManager) context_->taskManager->release("report", reportTask_);
}

void QelStatisticsReportManager::run(std::function<void()> step) {
  CXPTaskBase::Run(context_->task, weak_from_this(), std::move(step));
}

std::string QelStatisticsReportManager::host() const {
  const base::Deployment& deployment = context_->configManager->deployment;
  const int64_t port = deployment.number("statistics.port");
  return deployment.text("statistics.host") + (port > 0 ? ":" + std::to_string(port) : "");
}

void QelStatisticsReportManager::init() {
  run([this] {
    const auto client = [this](void (QelStatisticsReportManager::*done)(HttpResult)) {
      return std::make_shared<Post>(context_, [self = weak_from_this(), done](HttpResult result) {
        if (const auto manager = self.lock()) (*manager.*done)(result);
      });
    };
    fresh_ = client(&QelStatisticsReportManager::sent);
    cached_ = client(&QelStatisticsReportManager::cachedSent);
    reportTask_ = context_->taskManager->alloc("report");
    cache_ = std::make_shared<qel::ReportCache>(
        std::filesystem::path(context_->dataSource->getDocumentPath()) / "data" / cacheFileName_);
    CXPTaskBase::Run(reportTask_, weak_from_this(), [this] {
      cache_->load();
      sendOldest();
    });
  });
}

void QelStatisticsReportManager::reportData(const QelReport& report) {
  run([this, report] {
    const CommonParameter& settings = context_->configManager->commParameter;
    const int32_t rate =
        report.ret == 0 ? settings.accReportSamples : settings.accErrorReportSamples;
    const auto frequency = static_cast<uint32_t>(std::max(rate, 1));
    if (base::random().below(frequency) == 0) record(report, frequency);
  });
}

void QelStatisticsReportManager::reportAllData(const QelReport& report) {
  run([this, report] { record(report, 1); });
}

void QelStatisticsReportManager::reportLocalData() {
  run([this] {
    if (!pending_.empty()) cutBatch();
  });
}

void QelStatisticsReportManager::record(const QelReport& report, uint32_t frequency) {
  if (!context_->dataSource || !context_->sessionManager) return;
  if (!report.cmd.empty()) {
    QelStatisticsReportModel model{report};
    model.apn = context_->dataSource->getNetworkType();
    model.stime = base::clock().wallSeconds();
    model.frequency = frequency;
    model.runsInBackground = context_->dataSource->isBackground();
    model.cipuser = context_->sessionManager->clientIp();
    pending_.push_back(std::move(model));
  }
  cutBatch();
}

bool QelStatisticsReportManager::isReadyForReport() const {
  const CommonParameter& settings = context_->configManager->commParameter;
  if (pending_.empty()) return false;
  return pending_.size() >= static_cast<size_t>(std::max(settings.accReportCount, 0)) ||
         base::clock().monotonicMs() - lastReportMs_ >= settings.accReportInterval * int64_t{1000};
}

QelCommonStatisticsReportModel QelStatisticsReportManager::commonInfo() const {
  const ConfigManager& config = *context_->configManager;
  const AppInfo& app = config.appInfo;
  const std::string strategy = config.strategyCenter.curStrategy(config.uin);
  const int32_t given = common_ && common_->appid > 0 ? common_->appid : appId_;
  return {.appid = given > 0 ? given : app.appId,
          .releaseversion = app.releaseVersion + (strategy.empty() ? "" : "_" + strategy),
          .puv = app.puv,
          .device = app.deviceInfo,
          .deviceinfo = app.deviceInfo,
          .build = app.buildVersion,
          .test = common_ && common_->test};
}

void QelStatisticsReportManager::cutBatch() {
  if (!fresh_ || !isReadyForReport()) return;
  const std::string body = reportBody(commonInfo(), pending_);
  std::string packed = base::deflate(body);
  sending_.push_back(packed.size() < body.size() ? std::move(packed) : body);
  lastReportMs_ = base::clock().monotonicMs();
  pending_.clear();
  if (sending_.size() == 1) return sendNext(host());
  qelError()("正在上报中，暂不上报. sendingReportDataArray.size():%zu, reportData.size:%zu",
             sending_.size(), body.size());
}

void QelStatisticsReportManager::sendNext(const std::string& host) {
  if (!sending_.empty()) fresh_->start(host, sending_.front());
}

void QelStatisticsReportManager::sent(HttpResult result) {
  if (sending_.empty()) return;
  if (result != HttpResult::success && !retriesAtBackup_) {
    const IpInfo backup = context_->configManager->ipInfoCenter.getBackUpIp(
        BackupIpType::Report, "", context_->dataSource->getCurrentApn());
    if (isValidIp(backup.ip)) {
      qelError()("report(%s) fail, prepare to use backupIp(%s:%d) to report", host().c_str(),
                 backup.ip.c_str(), backup.port);
      retriesAtBackup_ = true;
      return sendNext(backup.ip);
    }
  }
  retriesAtBackup_ = false;
  if (result != HttpResult::success) {
    qelError()("report fail after retry, abort");
    CXPTaskBase::Run(reportTask_, weak_from_this(),
                     [this, body = std::move(sending_.front())] { cache_->add(body); });
  }
  sending_.pop_front();
  sendNext(host());
}

/// On the report task: hands the oldest body to the SDK task.
void QelStatisticsReportManager::sendOldest() {
  if (cache_->bodies().empty()) return qelDebug()("all cache report done!");
  run([this, body = cache_->bodies().front()] {
    cachedInFlight_ = body;
    cached_->start(host(), body);
  });
}

void QelStatisticsReportManager::cachedSent(HttpResult result) {
  if (result != HttpResult::success) return;  // the rest waits for the next start
  CXPTaskBase::Run(reportTask_, weak_from_this(), [this, body = cachedInFlight_] {
    cache_->drop(body);
    sendOldest();
  });
}
