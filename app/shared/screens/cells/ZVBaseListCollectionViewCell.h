#pragma once

#include "app/shared/screens/cells/ZVBaseListActionView.h"
#include "app/shared/screens/cells/ZVCollectionViewCell.h"
#include "platform/ui/touch/PanGesture.h"

class ZVTypeListDropDownMenuDelegate {
 public:
  virtual ~ZVTypeListDropDownMenuDelegate() = default;
  /// The more button of a row was tapped.
  virtual void didClickedDropDownButton(ZVBaseListCollectionViewCell&, ui::Button&) {}
};

/// A row of a list: thumbnail, name, time and size, and a button for more. Swiped to the left, it
/// uncovers the list's action strip. Main thread.
class ZVBaseListCollectionViewCell : public ZVCollectionViewCell, public ui::GestureDelegate {
 public:
  ZVBaseListCollectionViewCell();

  const std::shared_ptr<ui::Label>& textLabel() const { return textLabel_; }
  const std::shared_ptr<ui::Label>& detailTextLabel() const { return detailTextLabel_; }
  const std::shared_ptr<ui::Button>& iconView() const { return iconView_; }
  const ui::ViewPtr& bottomLineView() const { return bottomLineView_; }
  void setTextLabelTop(double top) { relayout(textLabelTop_, top); }
  void setMenuDelegate(ui::Weak<ZVTypeListDropDownMenuDelegate> delegate) {
    menuDelegate_ = delegate;
  }
  void setNormalBackgroundColor(const QColor& color);
  void setSelectedBackgroundColor(const QColor& color) { selectedBackgroundColor_ = color; }

  /// Without one the row cannot be swiped.
  void setActionView(std::shared_ptr<ZVBaseListActionView> view) { actionView_ = std::move(view); }
  void setActionViewVisible(bool visible, bool animated, bool always = false);

  void setEditing(bool editing, bool animated = false, ui::Finished completion = {}) override;
  void setCurrentCellItem(const ListItem& item) override;
  void reloadThumbImageView() override;
  void setHighlighted(bool highlighted, bool animated) override;
  void didEndDisplay() override;
  void prepareForReuse() override;
  void layout() override;

 protected:
  void styleCheckedButton(ui::Button& button) override;
  QRectF imageViewFrame() const override;
  QRectF checkedButtonFrame() const override;

 private:
  bool gestureShouldBegin(ui::Gesture& gesture) override;
  void cellPanAction();
  bool holdsStrip() const;
  void placeStrip();
  void moveContent(double x);
  void dropDownMenuAction();

  const std::shared_ptr<ui::Label> textLabel_;
  const std::shared_ptr<ui::Label> detailTextLabel_;
  const ui::ViewPtr bottomLineView_;
  const std::shared_ptr<ui::Button> iconView_;
  const std::shared_ptr<ui::PanGesture> panGestureRecognizer_;
  std::shared_ptr<ZVBaseListActionView> actionView_;
  ui::Weak<ZVTypeListDropDownMenuDelegate> menuDelegate_;
  QColor normalBackgroundColor_;
  QColor selectedBackgroundColor_;
  double textLabelTop_ = 6.5;
  double gutter_ = 0;  // at the left, for the check mark
  int move_ = 0;       // counts the movements, so that a late end of one finds out that it is late
};
