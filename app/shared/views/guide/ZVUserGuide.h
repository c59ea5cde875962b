#pragma once

#include <functional>

#include "platform/ui/view/View.h"

/// Shows each coach mark once for each installation. Main thread.
/// The app does not use it yet.
class ZVUserGuide {
 public:
  static bool isGuiderExecuted(const QString& guideId);
  static void markGuiderExecuted(const QString& guideId);
  /// Runs the block and marks the guide, unless it is marked already; false then.
  static bool performGuideWithBlock(const std::function<void()>& block, const QString& guideId);
  /// Every guide shows again.
  static void resetPresentedHelpers();

  // Without a host they cover the key window.
  static void showTabbarGuideAtView(ui::View* host, double focusX);
  static void showNavItemGuideAtView(ui::View* host);
};
