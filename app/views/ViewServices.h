#pragma once

#include <QString>
#include <functional>

/// What the shared views ask of the parts of the app that stand on them. Set once, at start, by
/// whoever puts the app together. Main thread.
struct ViewServices {
  /// Shows an error over the current screen for a moment.
  std::function<void(const QString& text)> errorTip;
  /// Counts what the user touched.
  std::function<void(int code)> reportTouch;

  static void set(ViewServices services);
  static const ViewServices& current();
};
