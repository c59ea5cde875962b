#include "sdk/transfer/facade/RESTfulSDK.h"

#include "base/Process.h"
#include "platform/foundation/Deployment.h"
#include "sdk/transfer/facade/RESTfulxpImpl.h"
#include "sdk/transfer/upload/xpRESTfulSDK.h"

namespace {

void setHosts() {
  const auto settings = platform::deployment();
  if (!settings->has("upload.host")) return;
  const auto host = [&](const std::string& name) {
    return settings->text(name + ".host") + ":" + std::to_string(settings->number(name + ".port"));
  };
  xpRESTfulSDK::setHosts(host("upload"), host("statistics"));
}

}  // namespace

void ZVUploadTask::start() const {
  xpRESTfulSDK::startTask(taskID.toStdString());
}
void ZVUploadTask::stop() const {
  xpRESTfulSDK::stopTask(taskID.toStdString());
}

const std::shared_ptr<RESTfulSDK>& RESTfulSDK::sharedInstance() {
  return base::shared<RESTfulSDK>();
}

void RESTfulSDK::registContext(const QString& localPath, const QString& osType,
                               const QString& osVersion, const QString& appVersion,
                               const QString& puv,
                               const std::weak_ptr<RESTfulSDKDelegate>& context) {
  xpRESTfulSDK::init({localPath.toStdString(), osType.toStdString(), osVersion.toStdString(),
                      appVersion.toStdString(), puv.toStdString()},
                     std::make_shared<RESTfulxpImpl>(context));
}

QList<QByteArray> RESTfulSDK::calcSHA(const QString& fileID, int64_t fileType) const {
  QList<QByteArray> digests;
  for (const auto& digest : xpRESTfulSDK::calcSHA(RESTfulxpImpl::descriptor(fileID, fileType))) {
    digests << QByteArray::fromStdString(digest);
  }
  return digests;
}

std::shared_ptr<ZVUploadTask> RESTfulSDK::createUploadTask(
    uint64_t uin, const QString& fileID, int64_t fileType, const QString& checkKey,
    const QList<QByteArray>& sha, const QString& serverName, const QString& serverIP,
    uint64_t serverPort, bool newVlt, const std::weak_ptr<ZVUploadTaskDelegate>& delegate) {
  xpUploadOrder order{.uin = static_cast<int64_t>(uin),
                      .descriptor = RESTfulxpImpl::descriptor(fileID, fileType),
                      .checkKey = checkKey.toStdString(),
                      .serverName = serverName.toStdString(),
                      .serverIP = serverIP.toStdString(),
                      .serverPort = static_cast<int32_t>(serverPort),
                      .newVlt = newVlt};
  for (const QByteArray& digest : sha) order.sha.push_back(digest.toHex().toStdString());

  setHosts();  // the cloud may have come back on another port
  auto task = std::make_shared<ZVUploadTask>();
  task->delegate = delegate;
  task->taskID = QString::fromStdString(xpRESTfulSDK::createXpUploadTask(order));
  task->fileID = fileID;
  task->fileType = fileType;
  std::lock_guard lock(mutex_);
  dictID2Task_[task->taskID] = task;
  return task;
}

void RESTfulSDK::setIpConfig(const QString& optimumIP, const QString& backupIP) const {
  if (optimumIP.isNull() || backupIP.isNull()) return;
  xpRESTfulSDK::setIPConfig(optimumIP.toStdString(), backupIP.toStdString());
}

void RESTfulSDK::setNetType(int netType) const {
  xpRESTfulSDK::setNetType(static_cast<uploadNetType>(netType));
}

std::shared_ptr<ZVUploadTask> RESTfulSDK::getUploadTask(const QString& taskID) const {
  std::lock_guard lock(mutex_);
  return dictID2Task_.value(taskID);
}

void RESTfulSDK::deleteUploadTask(const QString& taskID) {
  std::lock_guard lock(mutex_);
  dictID2Task_.remove(taskID);
}
