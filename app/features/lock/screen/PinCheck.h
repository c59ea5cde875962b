#pragma once

#include "platform/ui/pages/ViewController.h"

namespace ui {
class Alert;
}

namespace lock {

class PinEntryView;

/// Gives the user five tries at the stored PIN, counted across restarts, and then signs out. Each
/// is counted before it is compared, so that neither a kill nor a full disk gives one back. A
/// member of the page that asks. Main thread.
class PinCheck {
 public:
  /// Each counts for itself.
  enum class Door { entry, management };

  /// `signOut` runs when the user has read the final alert.
  PinCheck(Door door, ui::ViewController& page, std::function<void()> signOut);

  /// A wrong PIN is shown, and the entry is reopened while tries are left. After a right one, the
  /// caller resets the count.
  bool accepts(const QString& pin, PinEntryView& entry);
  /// With no try left, blocks the entry and shows the final alert unless it is up. True if so.
  bool refuseIfExhausted(PinEntryView& entry);

 private:
  int64_t storedCount() const;
  bool storeCount(int64_t count) const;
  void showFailure(PinEntryView& entry, int64_t triesLeft);

  const Door door_;
  ui::ViewController& page_;
  const std::function<void()> signOut_;
  std::weak_ptr<ui::Alert> finalAlert_;
};

/// The question of the button "忘记密码".
void askToGiveUpPin(ui::ViewController& page, std::function<void()> confirmed);

}  // namespace lock
