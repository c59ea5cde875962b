#include "sdk/crash/TolmModelBase.h"

#include <unistd.h>

#include <QLocale>

#include "base/Clock.h"
#include "base/Process.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/crash/TolmDeviceUtil.h"
#include "sdk/crash/TolmLog.h"

namespace {

constexpr const char* kKeysFile = ".keys.data";
const std::string kVersionKey = "app_version";
const std::string kCrashKey = "last_crash_time";

std::string bundleText(const char* key) {
  return platform::Bundle::main()->text(key).toStdString();
}

}  // namespace

const std::shared_ptr<TolmModelBase>& TolmModelBase::getDefualtAnaModel() {
  return base::shared<TolmModelBase>();
}

TolmModelBase::TolmModelBase()
    : folder(platform::documentsFolder().toStdString() + "/.tolm"),
      appVersion(bundleText("CFBundleShortVersionString") + "(" + bundleText("CFBundleVersion") +
                 ")"),
      bundleId(bundleText("CFBundleIdentifier")),
      processName(TolmDeviceUtil::getProcessName()),
      sessionId(std::to_string(base::clock().wallSeconds() - platform::kReferenceDateMs / 1000)),
      idfv_(platform::deviceIdentifier().toStdString()),
      hardwareModel_(platform::DeviceFacts::current().model.toStdString()),
      osVer_("iPhone OS " + platform::DeviceFacts::current().systemVersion.toStdString()),
      memSize_(platform::DeviceFacts::current().memoryBytes),
      identity_{.openudid = idfv_} {}

TolmModelBase::Identity TolmModelBase::identity() const {
  std::lock_guard lock(mutex_);
  return identity_;
}

bool TolmModelBase::setIdentity(std::string Identity::*field, const std::string& value) {
  std::lock_guard lock(mutex_);
  return !value.empty() && std::exchange(identity_.*field, value) != value;
}

void TolmModelBase::loadKeys() {
  if (keys_) return;
  keys_ = base::Deployment::load(folder / kKeysFile).value_or(base::Deployment());
  isVersionChanged_ = keys_->has(kVersionKey) && keys_->text(kVersionKey) != appVersion;
  // At once: a run that crashes must not look like an update to the next one.
  setKey(kVersionKey, appVersion);
  isLastCloseByCrash_ = !keys_->text(kCrashKey).empty();
  setKey(kCrashKey, "");
}

bool TolmModelBase::isVersionChanged() {
  std::lock_guard lock(mutex_);
  loadKeys();
  return isVersionChanged_;
}

bool TolmModelBase::isLastCloseByCrash() {
  std::lock_guard lock(mutex_);
  loadKeys();
  return isLastCloseByCrash_;
}

void TolmModelBase::noteCrash(int64_t timeMs) {
  setKey(kCrashKey, std::to_string(timeMs));
}

std::string TolmModelBase::getKey(const std::string& key) {
  std::lock_guard lock(mutex_);
  loadKeys();
  return keys_->text(key);
}

void TolmModelBase::setKey(const std::string& key, const std::string& value) {
  std::lock_guard lock(mutex_);
  if (getKey(key) == value) return;
  keys_->setText(key, value);
  if (!keys_->save(folder / kKeysFile)) tolm::logError("cannot store " + key);
}

tolm::TextMap TolmModelBase::deviceValues() const {
  return {{"A1", std::to_string(memSize_)},
          {"A2", std::to_string(static_cast<int64_t>(TolmDeviceUtil::getTotalSpace()))},
          {"A5", TolmDeviceUtil::getCPUArchName()},
          // The app on this system runs in no sandbox that could have been broken.
          {"A13", "false"},
          {"A23", appVersion},
          {"A24", osVer_}};
}

tolm::ExceptionUpload TolmModelBase::makeReport(int64_t timeMs) const {
  const Identity who = identity();
  tolm::ExceptionUpload report{.cashTime = timeMs + serverTimeDelta,
                               .expUid = TolmDeviceUtil::generateUUID(),
                               .sessionInfo = {sessionId},
                               .userId = who.userid,
                               .deviceId = who.openudid,
                               .valueMap = deviceValues()};
  report.valueMap.insert({{"A4", idfv_},
                          {"A8", std::to_string(TolmDeviceUtil::getCpuUsage())},
                          {"A9", std::to_string(TolmDeviceUtil::getFreeMemory())},
                          {"A10", std::to_string(TolmDeviceUtil::getFreeSDCard())},
                          {"A11", std::to_string(TolmDeviceUtil::getFreeSpace())},
                          {"A17", QLocale().name().section('_', 1).toStdString()},
                          {"A31", std::to_string(::getppid())},
                          {"A32", TolmDeviceUtil::getParentProcessName()},
                          {"A33", std::to_string(::getpid())},
                          {"A34", processName},
                          {"A36", backGroundTime > resumeTime ? "true" : "false"}});
  return report;
}

tolm::RequestPkg TolmModelBase::makeRequest(tolm::Command command, std::string body) const {
  const Identity who = identity();
  return {.productId = who.appId,
          .bundleId = bundleId,
          .productVersion = appVersion,
          .channel = who.channel,
          .cmd = command,
          .sBuffer = std::move(body),
          .model = hardwareModel_,
          .hardwareOs = osVer_,
          .sessionId = sessionId};
}
