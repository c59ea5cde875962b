#pragma once

#include <QColor>

#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/CollectionView.h"

class ZVBaseListActionView;
class ZVBaseListCollectionViewCell;

/// The buttons of the strip; a strip shows those of a set.
enum ListActionMenu : int64_t {
  kListActionNone = 1,
  kListActionDelete = 2,
  kListActionRename = 4,
  kListActionShare = 8,
};

class ZVListActionViewDelegate {
 public:
  virtual ~ZVListActionViewDelegate() = default;
  /// The strip tells the row.
  virtual void didPressedListActionView(ZVBaseListActionView&, int64_t /*menuItem*/) {}
};

/// Covers the list while a row is open: touches on the strip reach its buttons, any other closes it
/// and does nothing else. Main thread.
class ZVBaseListMaskView final : public ui::View {
 public:
  explicit ZVBaseListMaskView(ZVBaseListActionView& strip) : strip_(strip) {}

  ui::View* hitTest(QPointF point) override;
  void touchesBegan(const ui::Touch&) override;
  void wheelWillScroll() override;
  void touchesMoved(const ui::Touch&) override {}
  void touchesEnded(const ui::Touch&) override {}
  void touchesCancelled(const ui::Touch&) override {}

 private:
  ZVBaseListActionView& strip_;  // owns this view and takes it away before it goes
};

/// What can be done with a row that is swiped to the left. All rows of a list share one, so that
/// one row at most is open. Main thread.
class ZVBaseListActionView final : public ui::View {
 public:
  explicit ZVBaseListActionView(int64_t menus);
  ~ZVBaseListActionView() override;

  void setActionMenu(int64_t menus);
  int64_t actionMenu() const { return actionMenu_; }
  void setDelegate(ui::Weak<ZVListActionViewDelegate> delegate) { delegate_ = delegate; }

  bool isVisible() const { return visible_; }
  /// The row that it lies in, also while that is being swiped.
  std::shared_ptr<ZVBaseListCollectionViewCell> cell() const;
  ui::IndexPath indexPath() const;

  void layout() override;
  void willMoveToParent(ui::View* parent) override;
  void wheelWillScroll() override;

 private:
  friend class ZVBaseListCollectionViewCell;
  /// The row opens and closes it.
  void setVisible(bool visible);

  ui::Weak<ZVListActionViewDelegate> delegate_;
  std::vector<std::shared_ptr<ui::Button>> menuViews_;
  const std::shared_ptr<ZVBaseListMaskView> maskView_;
  int64_t actionMenu_ = kListActionNone;
  bool visible_ = false;
};
