#include "app/shell/background/ZVBackgroundManager.h"

#include "app/common/LogModules.h"
#include "app/shell/Features.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"

using platform::Application;

namespace {

constexpr double kCheckSeconds = 10;

}  // namespace

const std::shared_ptr<ZVBackgroundManager>& ZVBackgroundManager::sharedInstance() {
  return base::shared<ZVBackgroundManager>();
}

bool ZVBackgroundManager::hasRunningTask() {
  const bool isRunning =
      std::ranges::any_of(shell::features().runningWork, [](const auto& runs) { return runs(); });
  platform::logInfo(kModuleBackGroud, QString("当前执行任务状态：%1").arg(isRunning));
  return isRunning;
}

bool ZVBackgroundManager::foregroundRunning() {
  const Application::State state = Application::shared()->state();
  platform::logInfo(kModuleBackGroud,
                    QString("foregroundRunning state:%1").arg(static_cast<int>(state)));
  return state == Application::State::active;
}

void ZVBackgroundManager::resetRunningState() {
  if (foregroundRunning()) return stopSilenceMusic();
  tool_.start3MinsBackgroundTask([this] {
    if (hasRunningTask() && !isPlayingMusic_) startSilenceMusic();
  });
}

void ZVBackgroundManager::setPlayingMusic(bool isPlaying) {
  platform::logInfo(kModuleBackGroud, isPlaying ? "startPlayMusic" : "stopPlayMusic");
  isPlayingMusic_ = isPlaying;
  resetRunningState();
}

void ZVBackgroundManager::startSilenceMusic() {
  checkTimer_.repeat(kCheckSeconds, [this] { checkTaskStatus(); });
  tool_.hold();
}

void ZVBackgroundManager::stopSilenceMusic() {
  checkTimer_.cancel();
  tool_.unhold();
}

void ZVBackgroundManager::checkTaskStatus() {
  if (foregroundRunning()) return stopSilenceMusic();
  const bool isRunning = hasRunningTask();
  platform::logInfo(kModuleBackGroud, QString("current Running task status:%1").arg(isRunning));
  if (isRunning) return;
  stopSilenceMusic();
  resetRunningState();
}
