#pragma once

#include <functional>
#include <optional>
#include <stdexcept>

#include "base/Executor.h"
#include "platform/ui/driver/Target.h"
#include "platform/ui/view/Screen.h"

namespace base {
class Process;
class Simulation;
}  // namespace base

namespace ui {

/// Uses the screen as a person does: looks for texts and pictures that can be seen and touched,
/// taps, drags, types. Works with the running event loop or inside a simulation, where no real time
/// passes.
class Driver {
 public:
  /// Thrown when there is nothing to tap, which ends a test. The text lists what is on the screen.
  struct Miss : std::runtime_error {
    using runtime_error::runtime_error;
  };
  /// Of the phone's window on a display of 1920 × 1080.
  static constexpr double kWindowScale = 1.484;

  /// The program with Qt's event loop on this thread.
  Driver();
  /// A program in a simulation; call from the test's own thread.
  Driver(base::Simulation& machine, std::shared_ptr<base::Process> program);

  /// Runs the block where the screens live.
  void run(const std::function<void()>& block) const { call_(block); }
  /// Lets time pass.
  void wait(double seconds) const { pass_(seconds); }
  bool waitUntil(const std::function<bool()>& condition, double seconds = 10) const;
  bool waitForText(const Target& target, double seconds = 10) const;
  /// Like waitForText(), but throws Miss.
  void waitFor(const Target& target, double seconds = 10) const;
  /// Until layout and animations have ended.
  void settle(double seconds = 5) const;

  // Looking. What is covered, hidden or off the screen is not there.
  struct Found {
    Target what;
    QRectF frame;  // in points
    bool isEnabled = true;
  };
  /// All texts and pictures, from the top of the screen down. Call inside run().
  static std::vector<Found> findAll();
  bool sees(const Target& target) const;
  /// Null when it is not there.
  QRectF frameOf(const Target& target) const;
  /// False inside a disabled control. Throws Miss when it is not there.
  bool isEnabled(const Target& target) const;
  /// From the top of the screen down.
  QStringList texts() const;
  QStringList pictures() const;

  // Touching. A target that is missing or disabled throws Miss.
  void tap(const Target& target) const;
  void tap(QPointF at, int times = 1) const;
  void press(const Target& target, double seconds = 1.2) const;
  void press(QPointF at, double seconds) const;
  void drag(QPointF from, QPointF to, double seconds = 0.25, bool holds = false) const;
  void drop() const;  // of a drag that holds
  void pinch(QPointF center, double from, double to, double seconds = 0.4) const;
  void wheel(QPointF at, QPointF delta) const;

  // The keyboard
  void type(const QString& text) const;
  void compose(const QString& proposal) const;
  void commit(const QString& text) const;
  void erase(int letters = 1) const;
  void pressReturn() const;
  void paste(const QString& text) const;

  /// The button of the alert on top.
  void pressAlert(int index) const;
  /// A screenshot, as a display with this scale shows it.
  bool save(const QString& path, double scale = kWindowScale) const;

 private:
  static std::vector<Found> captionsOf(const View& view);
  static std::optional<Found> find(const Target& target);
  Found require(const Target& target) const;
  QPointF touchPoint(const Target& target) const;
  QStringList list(Target::Kind kind) const;
  [[noreturn]] void miss(const QString& problem) const;

  std::function<void(const std::function<void()>&)> call_;
  std::function<void(double seconds)> pass_;
  mutable QPointF held_;
};

}  // namespace ui
