#pragma once

#include <QColor>

#include "app/shared/views/Colors.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Image.h"

/// The client's colours. Any thread.
struct ThemeConstant {
  static QColor colorForButtonText() { return colors::button; }
  static QColor colorForTabBarTitle() { return ui::rgb(0x6C737B); }
  static QColor colorForTabBarTitleHighlighted() { return colors::button; }
  static QColor colorForTabBarBackground() { return ui::rgb(0xF8F8F8); }
  static QColor colorForNavigationBarBackground() { return colors::link; }
  static QColor colorForTabBarBorderColor() { return ui::rgb(0xC1C8CE); }
  static QColor colorForNavigationBarBorderColor() { return ui::rgb(0xC1C8CE); }
  static QColor colorForNavigationBarTitle() { return Qt::white; }
  /// Only its first row stretches.
  static ui::Image imageForNavigationBarBackground();
};

/// Gives all bars that are made from now on the client's look. Called once, at start, before there
/// is any screen.
void applyAppearance();

enum class BadgeStyle : unsigned { dot = 0, number = 1, none = 2 };

/// Marks a tab; numbers from 100 on show as "...".
void setBadgeStyle(ui::TabBar& bar, BadgeStyle style, int value, int index);
