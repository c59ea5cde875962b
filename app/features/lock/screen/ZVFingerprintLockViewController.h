#pragma once

#include "platform/ui/Object.h"

namespace desk {
class FingerprintPrompt;
}

class ZVFingerprintLockDelegate {
 public:
  enum class Result {
    accepted = 1,
    left = 2,
    failed = 3,
    interrupted,  // by the system, for instance for a call
  };

  virtual ~ZVFingerprintLockDelegate() = default;
  virtual void didFinishedFingerprintUnlock(Result result) = 0;
};

/// Unlocking by fingerprint: the user's switch and the prompt. It is no page. Main thread.
class ZVFingerprintLockViewController {
 public:
  static bool isSupportFingerprintLock();
  static bool isOpenFingerprintLock();
  static void setOpenFingerprintLockOn(bool on);

  /// Null, and no result, on a phone that has no finger to compare with.
  static std::shared_ptr<desk::FingerprintPrompt> showFingerpointAlert(
      ui::Weak<ZVFingerprintLockDelegate> delegate);
};
