#pragma once

#include "app/common/items/ListItem.h"
#include "app/shared/screens/cells/ZVThumbImageView.h"
#include "app/shared/screens/cells/ZVVideoTimeView.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/CollectionCell.h"
#include "platform/ui/touch/LongPressGesture.h"

class ZVCollectionViewCell;

class ZVCollectionViewCellDelegate {
 public:
  virtual ~ZVCollectionViewCellDelegate() = default;
  /// The check mark was tapped.
  virtual void didCheckedWithButton(ZVCollectionViewCell&, ui::Button&) {}
  virtual void didLongPressedCollectionViewCell(ZVCollectionViewCell&) {}
};

/// One item in a list or grid: its thumbnail, and a check mark in edit mode. What few cells show is
/// made when it is first needed. Main thread.
class ZVCollectionViewCell : public ui::CollectionCell {
 public:
  ZVCollectionViewCell();

  const std::shared_ptr<ZVThumbImageView>& imageView() const { return imageView_; }
  const std::shared_ptr<ui::Button>& checkedButton();
  const std::shared_ptr<ui::ImageView>& redDotView();
  const std::shared_ptr<ZVVideoTimeView>& timeView();

  void setDelegate(ui::Weak<ZVCollectionViewCellDelegate> delegate);
  virtual void setCurrentCellItem(const ListItem& item);
  const ListItem& currentCellItem() const { return currentCellItem_; }
  /// Of the thumbnail that it asks for, in pixels.
  void setSizeMode(int size) { sizeMode_ = size; }
  int sizeMode() const { return sizeMode_; }
  /// The list flies past: only who stays a moment loads its thumbnail.
  void setLoadImageDelay(bool delay) { loadImageDelay_ = delay; }

  bool isEditing() const { return editing_; }
  virtual void setEditing(bool editing, bool animated = false, ui::Finished completion = {});
  /// The mark follows in edit mode only, so set that first.
  bool isChecked() const { return checked_; }
  void setChecked(bool checked) { setChecked(checked, false); }
  void setChecked(bool checked, bool animated);
  /// Off: a tap on the mark is a tap on the cell.
  void setCheckTakesTouches(bool takes);
  void setLongPressGestureEnabled(bool enabled);

  // The list calls these as the cell comes and goes.
  virtual void willDisplay();
  virtual void didEndDisplay();
  virtual void reloadThumbImageView();

  size_t itemHash() const override;
  void prepareForReuse() override;
  void layout() override;

 protected:
  virtual void styleCheckedButton(ui::Button& button);
  virtual void styleTimeView(ZVVideoTimeView& view);
  // Where the parts lie.
  virtual QRectF imageViewFrame() const { return contentView()->bounds(); }
  virtual QRectF checkedButtonFrame() const;
  virtual double timeViewHeight() const { return 16; }
  void cancelDelayedLoad() { calls_.cancel("thumbnail"); }
  platform::DelayedCalls calls_;

 private:
  void longPressTouched();

  const std::shared_ptr<ZVThumbImageView> imageView_;
  std::shared_ptr<ui::Button> checkedButton_;
  std::shared_ptr<ui::ImageView> redDotView_;
  std::shared_ptr<ZVVideoTimeView> timeView_;
  std::shared_ptr<ui::LongPressGesture> longPressGesture_;
  ui::Weak<ZVCollectionViewCellDelegate> delegate_;
  ListItem currentCellItem_;
  int sizeMode_ = 256;
  bool loadImageDelay_ = false;
  bool editing_ = false;
  bool checked_ = false;
  bool checkTakesTouches_ = false;
};
