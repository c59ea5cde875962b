#include "sdk/link/log/QelLogReportManager.h"

#include <filesystem>

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/Util.h"
#include "sdk/link/log/QelLogger.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

/// The server may ask for logs, not for whatever lies on the phone. Empty when it asks for more.
std::string insideLogFolder(const std::filesystem::path& path) {
  std::error_code error;
  const auto root = std::filesystem::canonical(QelLogger::getInstance()->getLogDirname(), error);
  if (error) return {};
  const auto real = std::filesystem::canonical(path, error);
  if (error) return {};
  const auto below = real.lexically_relative(root);
  return below.empty() || *below.begin() == ".." ? std::string() : real.string();
}

}  // namespace

void QelLogReportManager::init() {
  context_->notificationCenter->addObserver(shared_from_this(), QelReachabilityChanged);
  // Only changes are told, and the network may stay as it is. Queued, as the others begin after us.
  CXPTaskBase::PushTask(context_->task, {weak_from_this(), [this] { startPending(); }});
}

void QelLogReportManager::handleLogUploadReq(const NEWZMF_LOG::QelCmdLogUploadReq& request) {
  const int64_t sincePush = base::clock().wallSeconds() - lastSilentPush_;
  LogUploadInfo info;
  info.time = static_cast<uint32_t>(request.time);
  info.reportLogLevel = static_cast<int32_t>(request.loglevel);
  info.reportBeginTime = static_cast<uint32_t>(request.starttime);
  info.reportEndTime = static_cast<uint32_t>(request.endtime);
  info.ip = Util::Int2ip(static_cast<int32_t>(request.report_ip));
  info.port = static_cast<uint16_t>(request.report_port);
  info.priority = static_cast<int32_t>(request.priority);
  info.maxLogLines = static_cast<int32_t>(request.maxLogLines);
  info.attachInfo = request.attachInfo;
  info.batchId = static_cast<uint32_t>(request.batchId);
  qelDebug()(
      "time = %u, loglevel = %d, starttime = %u, endtime = %u, report_ip = %s, report_port = "
      "%d, priority = %d, filePath = %s, triggerBySilentPush:%ld",
      info.time, info.reportLogLevel, info.reportBeginTime, info.reportEndTime, info.ip.c_str(),
      info.port, info.priority, request.filePath.c_str(), sincePush);
  if (!isValidIp(info.ip) || info.port == 0) {
    qelError()("无效上传log的IP或端口");
    return;
  }
  const std::shared_ptr<QelLogin> login = context_->login();
  if (!login || !login->isTransferRequestNeedEncrypt()) {
    qelError()("without a key of its own, the login cannot tell who asks for the log");
    return tellResult(1);
  }
  if (!request.filePath.empty()) {
    info.filePath = insideLogFolder(QelLogReportRequest::resolve(request.filePath, *context_));
    if (info.filePath.empty()) {
      qelError()("the server asks for a file outside the log: %s", request.filePath.c_str());
      return tellResult(1);
    }
  }
  beginUploadLog(info);
}

/// Mobile networks carry only what is urgent.
bool QelLogReportManager::mayGo(const LogUploadInfo& info) const {
  const int status = context_->dataSource->getCurrentReachabilityStatus();
  return status == 2 || (status == 1 && info.priority <= 0);
}

void QelLogReportManager::beginUploadLog(const LogUploadInfo& given) {
  LogUploadInfo job = given;
  // It may wait until somebody else is signed in.
  if (const auto login = context_->login()) {
    job.suid = login->getLoginInfoByType(QelLoginInfoType::Suid);
  }
  CXPTaskBase::Run(context_->task, weak_from_this(), [this, info = std::move(job)] {
    if (!running_ && mayGo(info)) return startUploadLog(info);
    context_->configManager->addLogUploadInfo(info);
    context_->configManager->saveConfigToFile();
  });
}

void QelLogReportManager::startUploadLog(const LogUploadInfo& info) {
  if (running_) return;
  qelInfo()("startUploadLog level:%d begin:%u end:%u", info.reportLogLevel, info.reportBeginTime,
            info.reportEndTime);
  running_ = std::make_shared<QelLogReportRequest>(context_->requestManager->generateSeqNo(), info,
                                                   context_);
  // Not owning: the upload ends with this manager.
  running_->callback = std::shared_ptr<QelRequestCallback>(std::shared_ptr<void>(), this);
  running_->start();
}

void QelLogReportManager::startPending() {
  for (const LogUploadInfo& info : std::vector(context_->configManager->logUploadList)) {
    if (running_) return;
    if (!mayGo(info)) continue;
    qelDebug()("Send cached log upload request : time = %u", info.time);
    startUploadLog(info);
  }
}

void QelLogReportManager::notify(const std::string& name, const std::any&) {
  if (name != QelReachabilityChanged) return;
  CXPTaskBase::Run(context_->task, weak_from_this(), [this] { startPending(); });
}

void QelLogReportManager::didUploadSuccess(const LogUploadInfo& job) {
  qelDebug()("Upload log success, remove from cache list.");
  ended(job, 0);
  startPending();
}

void QelLogReportManager::didUploadFail(const LogUploadInfo& job, const QelErrorInfos& error) {
  qelError()("Upload fail : %s", error.description().c_str());
  ended(job, 1);
}

void QelLogReportManager::didUploadTimeout(const LogUploadInfo& job) {
  qelError()("Upload timeout");
  ended(job, 1);
}

void QelLogReportManager::ended(const LogUploadInfo& job, int result) {
  running_ = nullptr;
  context_->configManager->delLogUploadInfo(job);
  context_->configManager->saveConfigToFile();
  tellResult(result);
}

void QelLogReportManager::tellResult(int result) const {
  const auto& phone = context_->dataSource->localSystem;
  if (phone) phone->postNotification("kQelLoguploadResultNotify", BridgeObject(result));
}

void QelLogReportManager::notifyReceiveSilentPush() {
  lastSilentPush_ = base::clock().wallSeconds();
}
