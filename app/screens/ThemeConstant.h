#pragma once

#include <QColor>

#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/view/Image.h"

/// The client's colours. Any thread.
struct ThemeConstant {
  static QColor colorForButtonText();
  static QColor colorForTabBarTitle();
  static QColor colorForTabBarTitleHighlighted();
  static QColor colorForTabBarBackground();
  static QColor colorForNavigationBarBackground();
  static QColor colorForTabBarBorderColor();
  static QColor colorForNavigationBarBorderColor();
  static QColor colorForNavigationBarTitle();
  /// Only its first row stretches.
  static ui::Image imageForNavigationBarBackground();
};

/// Gives all bars that are made from now on the client's look. Called once, at start, before there
/// is any screen.
void applyAppearance();

enum class BadgeStyle : unsigned { dot = 0, number = 1, none = 2 };

/// Marks a tab; numbers from 100 on show as "...".
void setBadgeStyle(ui::TabBar& bar, BadgeStyle style, int value, int index);
