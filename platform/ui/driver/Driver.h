#pragma once

#include <functional>
#include <string>

#include "base/Executor.h"
#include "platform/ui/view/Screen.h"

namespace base {
class Process;
class Simulation;
}  // namespace base

namespace ui {

/// Uses the screen as a person does: looks for texts that can be read and touched, taps, drags,
/// types. For tests and for people at a console. Works with the running event loop or inside a
/// simulation, where no real time passes.
class Driver {
 public:
  /// The program with Qt's event loop on this thread.
  Driver();
  /// A program in a simulation; call from the test's own thread.
  Driver(base::Simulation& machine, std::shared_ptr<base::Process> program);

  /// Runs the block where the screens live.
  void run(const std::function<void()>& block) const { call_(block); }
  /// Lets time pass.
  void wait(double seconds) const { pass_(seconds); }
  bool waitUntil(const std::function<bool()>& condition, double seconds = 10) const;
  bool waitForText(const QString& text, double seconds = 10) const;
  /// Until layout and movements have ended.
  void settle(double seconds = 5) const;

  // What can be seen. A text matches whole, else by a part of it.
  bool sees(const QString& text) const;
  /// The texts that a tap would reach, from the top of the screen down.
  QStringList texts() const;
  QRectF frameOf(const QString& text) const;

  // Hands. Each answers whether there was something to touch.
  bool tap(const QString& text) const;
  void tap(QPointF at, int times = 1) const;
  bool press(const QString& text, double seconds = 1.2) const;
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
  bool pressAlert(int index) const;
  bool save(const QString& path) const;

 private:
  struct Found {
    QString text;
    QRectF frame;
  };
  std::vector<Found> find() const;
  std::optional<Found> find(const QString& text) const;

  std::function<void(const std::function<void()>&)> call_;
  std::function<void(double seconds)> pass_;
  mutable QPointF held_;
};

}  // namespace ui
