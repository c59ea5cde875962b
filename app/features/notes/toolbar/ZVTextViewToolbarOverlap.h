#pragma once

#include "app/features/notes/toolbar/ZVEditorItem.h"

/// The window-sized layer on which a menu of the formatting toolbar floats. Touches beside the menu
/// pass through. Main thread.
class ZVTextViewToolbarOverlap final : public ui::View {
 public:
  using Items = std::vector<std::shared_ptr<ZVEditorItem>>;

  ZVTextViewToolbarOverlap();

  /// Above the point of the window. Showing the menu that is open closes it.
  void showMenuItems(const Items& items, ui::View& window, QPointF origin);
  /// Closes the menu and leaves the window.
  void removeContentView();

  ui::View* hitTest(QPointF point) override;

 private:
  const ui::ViewPtr menuView_;
  Items menuItems_;
};
