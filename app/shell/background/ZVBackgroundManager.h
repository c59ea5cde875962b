#pragma once

#include <memory>

#include "app/shell/background/ZVBackgroundTool.h"
#include "platform/foundation/queues/Timer.h"

/// Keeps the app alive in the background for as long as transfers run: first by a background task,
/// and when that expires by a hold, which ends with the work. On the main thread.
class ZVBackgroundManager {
 public:
  static const std::shared_ptr<ZVBackgroundManager>& sharedInstance();

  void becomeActive() { resetRunningState(); }
  void enterBackground() { resetRunningState(); }
  void resetRunningState();

  /// The user's own audio keeps the app alive, so there is no hold meanwhile.
  void startPlayMusic() { setPlayingMusic(true); }
  void stopPlayMusic() { setPlayingMusic(false); }

  static bool hasRunningTask();
  static bool foregroundRunning();
  const ZVBackgroundTool& tool() const { return tool_; }

 private:
  void setPlayingMusic(bool isPlaying);
  void startSilenceMusic();
  void stopSilenceMusic();
  void checkTaskStatus();

  ZVBackgroundTool tool_;
  bool isPlayingMusic_ = false;
  platform::Timer checkTimer_;
};
