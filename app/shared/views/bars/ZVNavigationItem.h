#pragma once

#include "platform/ui/pages/NavigationItem.h"

/// The client's kind of navigation item: long titles are cut, and items with views of their own lie
/// nearer to the edge of the screen. Main thread.
class ZVNavigationItem final : public ui::NavigationItem {
 public:
  /// Every page made from now on gets one. Called once, at start.
  static void install();

  void setTitle(const QString& title) override;
  /// Before it was cut.
  const QString& completeTitle() const { return completeTitle_; }

  void setLeftItems(const ui::BarItems& items, bool animated = false) override;
  void setRightItems(const ui::BarItems& items, bool animated = false) override;
  std::shared_ptr<ui::BarItem> leftItem() const override;
  std::shared_ptr<ui::BarItem> rightItem() const override;

 private:
  QString completeTitle_;
};

/// Nearer to the edge by some points more.
void setLeftBarButtonItem(ui::NavigationItem& navigation, const std::shared_ptr<ui::BarItem>& item,
                          double xOffset);
void setRightBarButtonItem(ui::NavigationItem& navigation, const std::shared_ptr<ui::BarItem>& item,
                           double xOffset);
/// The client's back button, for pages that others present.
void setLeftBarButtonItemWithTitle(ui::NavigationItem& navigation, const QString& title,
                                   ui::BarItem::Action action);
