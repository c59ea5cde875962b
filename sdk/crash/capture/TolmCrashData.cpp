#include "sdk/crash/capture/TolmCrashData.h"

#include <QString>
#include <algorithm>
#include <set>

#include "base/Format.h"
#include "base/Log.h"
#include "base/Process.h"
#include "sdk/crash/TolmDeviceUtil.h"
#include "sdk/crash/TolmLog.h"

namespace {

constexpr size_t kMaxEvents = 100;
constexpr size_t kMaxSceneValues = 15;
constexpr qsizetype kMaxTextLength = 200;
constexpr qsizetype kMaxKeyLength = 50;

qsizetype lengthOf(const std::string& text) {
  return QString::fromStdString(text).size();
}

bool isSceneKey(const std::string& key) {
  return !key.empty() &&
         std::ranges::all_of(key, [](unsigned char c) { return c < 128 && std::isalnum(c); });
}

}  // namespace

const TolmThreadInfo* TolmCapture::crashThreadInfo() const {
  const auto found = std::ranges::find_if(allThreadInfos, &TolmThreadInfo::isCrashThread);
  return found == allThreadInfos.end() ? nullptr : &*found;
}

const TolmThreadInfo* TolmCapture::culprit() const {
  return ocThreadInfo ? &*ocThreadInfo : crashThreadInfo();
}

std::string TolmCapture::crashStack() const {
  if (givenStack) return *givenStack;
  return culprit() ? culprit()->getCurrThreadStackLines() : "empty stack";
}

void TolmCapture::collectBinaryInfos(const TolmBinaryImageCollector& images) {
  std::set<std::string> inStacks;
  for (const TolmThreadInfo& thread : allThreadInfos) {
    for (const TolmCrashAddrInfo& frame : thread.threadStacks) inStacks.insert(frame.moduleName);
  }
  const std::string processName = TolmDeviceUtil::getProcessName();
  for (const TolmMachImageInfo& image : images.getAllBinarys()) {
    if (image.sname == processName) {
      process = image.appInfo();
    } else if (inStacks.contains(image.sname)) {
      crashBinInfos.push_back(image.appInfo());
    }
  }
}

void TolmCapture::writeCrashLog(const TolmBinaryImageCollector& images,
                                const std::string& registers) {
  crashlog = "Process: " + process.processName +
             "\nDate/Time: " + TolmDeviceUtil::getFullTimeMsStr(time) +
             "\nException Type: " + type + "\nException Codes: " + error + " at " + address + '\n';
  const TolmThreadInfo* const crashed = crashThreadInfo();
  if (crashed) crashlog += base::format("Highlighted Thread: %d\n", crashed->threadIndex);
  for (const TolmThreadInfo& thread : allThreadInfos) crashlog += '\n' + thread.description();
  if (crashed) {
    crashlog += base::format("\nThread %d crashed with %s Thread State:\n", crashed->threadIndex,
                             process.cpuArchVersion.c_str()) +
                registers;
  }
  crashlog += "\nBinary Images:\n";
  for (const TolmMachImageInfo& image : images.getAllBinarys())
    crashlog += image.description() + '\n';
}

const std::shared_ptr<TolmCrashData>& TolmCrashData::expData() {
  return base::shared<TolmCrashData>();
}

void TolmCrashData::appendSessionEvent(const std::string& event) {
  if (event.empty() || lengthOf(event) > kMaxTextLength) return;
  std::lock_guard lock(mutex_);
  if (context_.sessionEvents.size() == kMaxEvents) context_.sessionEvents.pop_front();
  context_.sessionEvents.push_back(event);
}

void TolmCrashData::addUserMapData(const std::string& key, const std::string& value) {
  std::lock_guard lock(mutex_);
  context_.userMaps[key] = value;
}

void TolmCrashData::setScene(uint64_t scene) {
  std::lock_guard lock(mutex_);
  context_.sceneData["C01"] = std::to_string(scene);
}

void TolmCrashData::setSdkScene(uint64_t scene) {
  std::lock_guard lock(mutex_);
  context_.sceneData["C02"] = std::to_string(scene);
}

void TolmCrashData::addSceneValue(const std::string& value, const std::string& key) {
  if (lengthOf(key) > kMaxKeyLength || lengthOf(value) > kMaxTextLength) {
    return tolm::logWarning("string out of limit length for [" + key + ": " + value + "@]");
  }
  if (!isSceneKey(key)) return;
  std::lock_guard lock(mutex_);
  if (context_.sceneData.size() >= kMaxSceneValues) {
    return tolm::logWarning(base::format("scene key-value data size[%zu] out of limit count [15]",
                                         context_.sceneData.size()));
  }
  context_.sceneData["C03_" + key] = value;
}

void TolmCrashData::addSdkSceneValue(const std::string& value, const std::string& key) {
  if (!isSceneKey(key)) return;
  std::lock_guard lock(mutex_);
  context_.sceneData["C04_" + key] = value;
}

void TolmCrashData::setAttachLog(std::string text) {
  std::lock_guard lock(mutex_);
  context_.attachLog = std::move(text);
}

TolmCrashData::Context TolmCrashData::context() const {
  std::lock_guard lock(mutex_);
  return context_;
}

void TolmCrashData::setPendingException(TolmCapture exception) {
  std::lock_guard lock(mutex_);
  pending_ = std::move(exception);
}

TolmCapture TolmCrashData::takePendingException() {
  std::lock_guard lock(mutex_);
  return std::exchange(pending_, {});
}

void TolmCrashData::setLastCapture(TolmCapture capture) {
  std::lock_guard lock(mutex_);
  last_ = std::move(capture);
}

TolmCapture TolmCrashData::lastCapture() const {
  std::lock_guard lock(mutex_);
  return last_;
}
