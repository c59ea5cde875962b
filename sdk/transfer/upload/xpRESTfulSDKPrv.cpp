#include "sdk/transfer/upload/xpRESTfulSDKPrv.h"

#include "base/Files.h"
#include "base/Format.h"
#include "base/Process.h"
#include "sdk/transfer/upload/JsonText.h"
#include "sdk/transfer/upload/UploadLog.h"
#include "sdk/transfer/upload/xpToolKit.h"
#include "sdk/transfer/upload/xpUploadTask.h"

const std::shared_ptr<xpRESTfulSDKPrv>& xpRESTfulSDKPrv::shared() {
  return base::shared<xpRESTfulSDKPrv>();
}

void xpRESTfulSDKPrv::init(xpRESTfulSDK::Client client,
                           std::shared_ptr<xpRESTfulDelegate> delegate) {
  std::lock_guard lock(settingsMutex_);
  client_ = std::move(client);
  hasReadConfig_ = false;
  delegate_.swap(delegate);
}

void xpRESTfulSDKPrv::setHosts(std::string uploadHost, std::string reportHost) {
  std::lock_guard lock(settingsMutex_);
  uploadHost_ = std::move(uploadHost);
  reportHost_ = std::move(reportHost);
}

std::string xpRESTfulSDKPrv::createXpUploadTask(const xpUploadOrder& order) {
  xpToolKit& tools = xpToolKit::shared();
  const std::string taskID = upload::JsonObject()
                                 .set("fileID", order.descriptor)
                                 .set("seq", int64_t{tools.taskIDSeq.take()})
                                 .text();
  uploadInfo(base::format("createUploadTask uin=%lld url=%s checkKey=(%zu) vltType=%d taskID=%s",
                          static_cast<long long>(order.uin), order.descriptor.c_str(),
                          order.checkKey.size(), order.newVlt, taskID.c_str()));
  const auto sequence = static_cast<uint32_t>(tools.sequence.take());
  auto task = std::make_shared<xpUploadTask>(order, taskID, sequence);
  std::lock_guard lock(tasksMutex_);
  tasks_[taskID] = std::move(task);
  return taskID;
}

std::shared_ptr<xpUploadTask> xpRESTfulSDKPrv::find(const std::string& taskID) const {
  {
    std::lock_guard lock(tasksMutex_);
    if (const auto found = tasks_.find(taskID); found != tasks_.end()) return found->second;
  }
  uploadError("exception! task not found,taskID=" + taskID);
  return nullptr;
}

void xpRESTfulSDKPrv::startTask(const std::string& taskID) {
  if (const auto task = find(taskID)) task->startUpload();
}

void xpRESTfulSDKPrv::stopTask(const std::string& taskID) {
  if (const auto task = find(taskID)) task->cancelUpload();
}

void xpRESTfulSDKPrv::deleteXpUploadTask(const std::string& taskID) {
  uploadInfo("deleteUploadTask taskID=" + taskID);
  const auto task = find(taskID);  // goes after the lock
  std::lock_guard lock(tasksMutex_);
  tasks_.erase(taskID);
}

void xpRESTfulSDKPrv::setIPConfig(const std::string& optimumIP, const std::string& backupIP) {
  const std::string localPath = client().localPath;
  {
    std::lock_guard lock(settingsMutex_);
    optimumIP_ = optimumIP;
    backupIP_ = backupIP;
  }
  if (localPath.empty()) return uploadError("exception!! no file path");
  if (!base::replaceFile(configFile(localPath), optimumIP, base::Durable::process)) {
    uploadError("the best address cannot be stored");
  }
}

std::string xpRESTfulSDKPrv::getOptimumIP() {
  std::string localPath;
  {
    std::lock_guard lock(settingsMutex_);
    if (hasReadConfig_ || !optimumIP_.empty() || client_.localPath.empty()) return optimumIP_;
    localPath = client_.localPath;
  }
  const auto stored = base::readFile(configFile(localPath), 1 << 20);
  std::lock_guard lock(settingsMutex_);
  hasReadConfig_ = true;
  if (optimumIP_.empty() && stored) optimumIP_ = *stored;
  return optimumIP_;
}

void xpRESTfulSDKPrv::setNetType(uploadNetType type) {
  std::lock_guard lock(settingsMutex_);
  netType_ = type;
}

std::shared_ptr<xpRESTfulDelegate> xpRESTfulSDKPrv::delegate() const {
  std::lock_guard lock(settingsMutex_);
  return delegate_;
}
xpRESTfulSDK::Client xpRESTfulSDKPrv::client() const {
  std::lock_guard lock(settingsMutex_);
  return client_;
}
uploadNetType xpRESTfulSDKPrv::getNetType() const {
  std::lock_guard lock(settingsMutex_);
  return netType_;
}
std::string xpRESTfulSDKPrv::uploadHost() const {
  std::lock_guard lock(settingsMutex_);
  return uploadHost_;
}
std::string xpRESTfulSDKPrv::reportHost() const {
  std::lock_guard lock(settingsMutex_);
  return reportHost_;
}
