#pragma once

#include <functional>

#include "platform/events/BackgroundTasks.h"
#include "platform/foundation/NotificationCenter.h"

/// The two ways to stay alive in the background: a task of three minutes, and a hold, which a phone
/// grants to an app that plays silence. This platform suspends nobody, so the hold makes no sound.
/// On the main thread.
class ZVBackgroundTool {
 public:
  ZVBackgroundTool();

  /// Takes the place of the running task. When none is granted, `expired` runs at once and the
  /// answer is false.
  bool start3MinsBackgroundTask(const std::function<void()>& expired);
  void hold();
  void unhold();
  /// Never in the foreground, nor while another app has taken the audio.
  bool isPlayingSilence() const { return isPlayingSilence_; }

 private:
  void tryHold();
  void audioSessionInterruption(bool begins);

  int taskIdentifier_ = platform::BackgroundTasks::kInvalid;
  bool holdFlag_ = false;
  bool isPlayingSilence_ = false;
  platform::Observer observer_;
};
