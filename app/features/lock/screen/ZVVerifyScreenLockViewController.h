#pragma once

#include "app/features/lock/screen/PinCheck.h"
#include "app/features/lock/screen/ZVFingerprintLockViewController.h"
#include "app/routes/ZVOverlayStageDelegate.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"

/// The lock that covers the whole app, as the root of the overlay window. It completes after the
/// right PIN, an accepted finger, or a logout that has finished. Main thread.
class ZVVerifyScreenLockViewController final : public ui::ViewController,
                                               public ZVOverlayStageDelegate,
                                               public ZVFingerprintLockDelegate {
 public:
  ZVVerifyScreenLockViewController();

  ZVOverlayStage overlayStage() const override { return ZVOverlayStage::screenLock; }
  void setCompleteHandler(std::function<void()> handler) override;
  void overlayWillAppear() override;
  void didFinishedFingerprintUnlock(Result result) override;
  void viewDidLoad() override;

 private:
  enum class State { waitingForOverlay, shown, signingOut, done };

  void addBackground();
  /// The final alert if it is due, and the fingerprint prompt.
  void resume();
  void checkZVFingerLock();
  void passwordEnterSuccess();
  void userLogout();
  void complete();

  State state_ = State::waitingForOverlay;
  lock::PinCheck check_;
  std::shared_ptr<lock::PinEntryView> entry_;
  std::function<void()> completeHandler_;
  /// Stays set after the system has taken the prompt away, so that none follows.
  std::shared_ptr<desk::FingerprintPrompt> prompt_;
  bool hasLeftPrompt_ = false;
  platform::DelayedCalls calls_;
  platform::Observer observer_{this};
};
