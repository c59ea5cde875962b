#include "app/shell/background/ZVBackgroundTool.h"

#include "app/common/LogModules.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"

using platform::Application;
using platform::BackgroundTasks;

ZVBackgroundTool::ZVBackgroundTool() {
  observer_.observe(platform::kAudioInterruption, [this](const platform::Notification& note) {
    audioSessionInterruption(note.value("type").toInt() == 1);
  });
}

bool ZVBackgroundTool::start3MinsBackgroundTask(const std::function<void()>& expired) {
  platform::logInfo(kModuleBackGroud, "start3MinsBackgroundTask");
  BackgroundTasks& tasks = Application::shared()->backgroundTasks();
  tasks.end(taskIdentifier_);
  taskIdentifier_ = tasks.begin([this, expired] {
    platform::logInfo(kModuleBackGroud, "start3MinsBackgroundTask timeout 应用将会被挂起");
    taskIdentifier_ = BackgroundTasks::kInvalid;
    expired();
  });
  if (taskIdentifier_ != BackgroundTasks::kInvalid) return true;
  platform::logInfo(kModuleBackGroud, "start3MinsBackgroundTask 后台任务开启失败!");
  expired();
  return false;
}

void ZVBackgroundTool::hold() {
  platform::logInfo(kModuleBackGroud, "background hold");
  holdFlag_ = true;
  tryHold();
}

void ZVBackgroundTool::unhold() {
  platform::logInfo(kModuleBackGroud, "background unhold");
  holdFlag_ = false;
  tryHold();
}

void ZVBackgroundTool::tryHold() {
  const bool plays = holdFlag_ && Application::shared()->state() != Application::State::active;
  if (std::exchange(isPlayingSilence_, plays) == plays) return;
  platform::logInfo(kModuleBackGroud, plays ? "playSilenceAudio" : "stopSilenceAudio 终止音频播放");
}

void ZVBackgroundTool::audioSessionInterruption(bool begins) {
  if (!holdFlag_) return;
  platform::logInfo(kModuleBackGroud, QString("audioSessionInterruption userInfo:%1").arg(begins));
  if (!begins) return tryHold();
  isPlayingSilence_ = false;
  start3MinsBackgroundTask([this] { tryHold(); });
}
