#include "app/shell/background/ZVBackgroundTool.h"

#include "app/shell/ShellLog.h"
#include "platform/events/Application.h"

using platform::Application;
using platform::BackgroundTasks;
using shell::logInfo;

ZVBackgroundTool::ZVBackgroundTool() {
  observer_.observe(platform::kAudioInterruption, [this](const platform::Notification& note) {
    audioSessionInterruption(note.value("type").toInt() == 1);
  });
}

bool ZVBackgroundTool::start3MinsBackgroundTask(const std::function<void()>& expired) {
  logInfo("start3MinsBackgroundTask", kModuleBackGroud);
  BackgroundTasks& tasks = Application::shared()->backgroundTasks();
  tasks.end(taskIdentifier_);
  taskIdentifier_ = tasks.begin([this, expired] {
    logInfo("start3MinsBackgroundTask timeout 应用将会被挂起", kModuleBackGroud);
    taskIdentifier_ = BackgroundTasks::kInvalid;
    expired();
  });
  if (taskIdentifier_ != BackgroundTasks::kInvalid) return true;
  logInfo("start3MinsBackgroundTask 后台任务开启失败!", kModuleBackGroud);
  expired();
  return false;
}

void ZVBackgroundTool::hold() {
  logInfo("background hold", kModuleBackGroud);
  holdFlag_ = true;
  tryHold();
}

void ZVBackgroundTool::unhold() {
  logInfo("background unhold", kModuleBackGroud);
  holdFlag_ = false;
  tryHold();
}

void ZVBackgroundTool::tryHold() {
  const bool plays = holdFlag_ && Application::shared()->state() != Application::State::active;
  if (std::exchange(isPlayingSilence_, plays) == plays) return;
  logInfo(plays ? "playSilenceAudio" : "stopSilenceAudio 终止音频播放", kModuleBackGroud);
}

void ZVBackgroundTool::audioSessionInterruption(bool begins) {
  if (!holdFlag_) return;
  logInfo(QString("audioSessionInterruption userInfo:%1").arg(begins), kModuleBackGroud);
  if (!begins) return tryHold();
  isPlayingSilence_ = false;
  start3MinsBackgroundTask([this] { tryHold(); });
}
