#include "sdk/crash/CrashReporter.h"

#include "sdk/crash/TolmCrashHandler.h"
#include "sdk/crash/TolmCrashModule.h"
#include "sdk/crash/TolmLog.h"
#include "sdk/crash/TolmModelBase.h"
#include "sdk/crash/TolmQueue.h"
#include "sdk/crash/Unity.h"
#include "sdk/crash/capture/CaughtError.h"
#include "sdk/crash/capture/TolmSigHandler.h"
#include "sdk/crash/capture/UnityUncaughtException.h"
#include "sdk/crash/store/TolmFilePersistHandler.h"
#include "sdk/crash/upload/TolmCrashUploadHandler.h"
#include "sdk/tagged/Packing.h"

namespace {

using Identity = TolmModelBase::Identity;

bool setIdentity(std::string Identity::*field, const QString& value) {
  return TolmModelBase::getDefualtAnaModel()->setIdentity(field, value.toStdString());
}

void summariseChange() {
  tolm::queue().async([] { TolmCrashModule::sharedInstance()->insertUserChangeSm(); });
}

}  // namespace

const std::shared_ptr<CrashReporter>& CrashReporter::sharedInstance() {
  return base::shared<CrashReporter>();
}

bool CrashReporter::installWithAppkey(const QString& appKey) {
  if (appKey.isEmpty()) return false;
  if (isInstalled_.exchange(true)) {
    tolm::logWarning("sdk has been initialized");
    return false;
  }
  TolmCrashModule::sharedInstance()->setUserEnabled(true);
  // Everything that reads the disk waits its turn, off the start-up's thread.
  tolm::queue().async([appKey] {
    setIdentity(&Identity::appId, appKey);
    TolmCrashModule::sharedInstance()->start();
  });
  checkAndUpload();
  return true;
}

void CrashReporter::uninstall() {
  TolmCrashModule::sharedInstance()->setUserEnabled(false);
}

void CrashReporter::checkAndUpload() {
  TolmCrashUploadHandler::sharedInstance()->uploadCrashes();
}

bool CrashReporter::uploadCrashDatas(const QList<QByteArray>& files, const QString& bundleId,
                                     const QString& bundleVer,
                                     std::function<void(bool succeeded)> done) {
  std::vector<TolmExpObj> crashes;
  for (const QByteArray& file : files) {
    if (auto crash = qelkel::unpack<TolmExpObj>(file.toStdString()))
      crashes.push_back(std::move(*crash));
  }
  return TolmCrashUploadHandler::sharedInstance()->doUploadExps(
      std::move(crashes), {bundleId.toStdString(), bundleVer.toStdString(), std::move(done)});
}

bool CrashReporter::isUploadCrashAllowed(std::function<void()> tryAgain) {
  return TolmCrashUploadHandler::sharedInstance()->isUploadAllowed(std::move(tryAgain));
}

bool CrashReporter::resetDBPath(const QString& folder) {
  return TolmFilePersistHandler::sharedInstance()->changeDbPath(folder.toStdString());
}

void CrashReporter::enableSignalErrorReporter(bool enable) {
  TolmSigHandler::enableHandler(enable);
}

void CrashReporter::setEnableSymbolicateInProcess(bool enable) {
  TolmStackCollector::needSymbol = enable;
}

void CrashReporter::setExpMergeUpload(bool merge) {
  TolmCrashHandler::sharedInstance()->setExpMergeUpload(merge);
}

void CrashReporter::setImageFilter(const QStringList& included, const QStringList& excluded) {
  TolmCrashHandler::sharedInstance()->setImageFilter(included, excluded);
}

void CrashReporter::enableLog(bool enable) {
  tolm_LogLevel = enable ? 5 : 0;
}

bool CrashReporter::checkSignalHandler() const {
  return TolmSigHandler::checkHandler();
}

bool CrashReporter::isLastCloseByCrash() const {
  return TolmModelBase::getDefualtAnaModel()->isLastCloseByCrash();
}

void CrashReporter::setChannel(const QString& channel) {
  setIdentity(&Identity::channel, channel);
}

void CrashReporter::setUserId(const QString& userId) {
  if (setIdentity(&Identity::userid, userId)) summariseChange();
}

void CrashReporter::setDeviceId(const QString& deviceId) {
  if (setIdentity(&Identity::openudid, deviceId)) summariseChange();
}

void CrashReporter::setAttachLog(const QString& text) {
  TolmCrashData::expData()->setAttachLog(text.toStdString());
}

void CrashReporter::addSessionEvent(const QString& event) {
  TolmCrashData::expData()->appendSessionEvent(event.toStdString());
}

void CrashReporter::setUserData(const QString& key, const QString& value) {
  if (key.isNull() || value.isNull()) return;
  TolmCrashData::expData()->addUserMapData(key.toStdString(), value.toStdString());
}

void CrashReporter::setScene(uint64_t scene) {
  TolmCrashData::expData()->setScene(scene);
}

void CrashReporter::addSceneValue(const QString& value, const QString& key) {
  TolmCrashData::expData()->addSceneValue(value.toStdString(), key.toStdString());
}

void CrashReporter::setCrashCallback(int (*callback)()) {
  exp_call_back_func = callback;
}

bool CrashReporter::mayReport() const {
  if (!isInstalled_) tolm::logWorking("The sdk has not been initilized");
  return isInstalled_;
}

void CrashReporter::reportException(const std::exception_ptr& exception, const QString& message) {
  if (!exception || !mayReport()) return;
  TolmCrashHandler::sharedInstance()->crashHapped(
      CaughtError::errorWithNSException(exception, message.toStdString()));
}

void CrashReporter::reportError(const QString& name, const QString& reason,
                                const QString& callStack, const QString& threadScenes) {
  if (!mayReport()) return;
  TolmCrashHandler::sharedInstance()->crashHapped(
      CaughtError::errorWithName(name.toStdString(), reason.toStdString(), callStack.toStdString(),
                                 threadScenes.toStdString()));
}

void CrashReporter::reportUnityExceptionWithName(const QString& name, const QString& reason,
                                                 const QString& stack) {
  if (!mayReport()) return;
  TolmCapture capture = UnityUncaughtException(name, reason, stack).capture();
  if (Unity::sharedInstance()->crashAutoThrow()) {
    TolmCrashData::expData()->setPendingException(std::move(capture));
    std::abort();
  }
  tolm::logInfo("upload the unity crash data");
  TolmCrashHandler::sharedInstance()->crashHapped(std::move(capture));
}

std::exception_ptr CrashReporter::getCurrentException() const {
  return TolmCrashData::expData()->lastCapture().exception;
}

QString CrashReporter::getCrashType() const {
  return QString::fromStdString(TolmCrashData::expData()->lastCapture().type);
}

QString CrashReporter::getCrashStack() const {
  return QString::fromStdString(TolmCrashData::expData()->lastCapture().crashStack());
}

QString CrashReporter::getCrashLog() const {
  return QString::fromStdString(TolmCrashData::expData()->lastCapture().crashlog);
}
