#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/pages/ViewController.h"

namespace ui {
class Alert;
}

namespace desk {

/// The phone's own dialog that asks for a finger, in a window above all of the app's. It keeps
/// itself until it has replied. Main thread.
class FingerprintPrompt final : public ui::ViewController {
 public:
  enum class Outcome {
    accepted = 0,
    tooManyMismatches = -1,
    userCancel = -2,
    userFallback = -3,
    systemCancel = -4,
  };
  using Reply = std::function<void(Outcome)>;

  static bool isAvailable();
  /// The reply comes once, never inside this call. Null, and no reply, when it is not available.
  static std::shared_ptr<FingerprintPrompt> show(const QString& reason,
                                                 const QString& fallbackTitle, Reply reply);

  /// Takes the dialog away, as leaving the front does.
  void cancel() { finish(Outcome::systemCancel); }

 private:
  void ask(const QString& title);
  void fingerRead(bool matches);
  void finish(Outcome outcome);

  QString reason_;
  QString fallbackTitle_;
  Reply reply_;
  std::weak_ptr<ui::Window> window_;
  std::shared_ptr<ui::Alert> alert_;
  int mismatches_ = 0;
  platform::Observer observer_{this};
};

}  // namespace desk
