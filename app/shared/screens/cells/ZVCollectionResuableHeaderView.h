#pragma once

#include "app/common/items/ListItem.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/CollectionCell.h"
#include "platform/ui/view/Label.h"

class ZVCollectionResuableHeaderView;

class ZVCollectionResuableHeaderViewDelegate {
 public:
  virtual ~ZVCollectionResuableHeaderViewDelegate() = default;
  /// The state that the user asks for; confirm with setSelected().
  virtual void didSelectedWithSectionIndex(ZVCollectionResuableHeaderView&, int /*section*/,
                                           bool /*isSelected*/) {}
};

/// The title of a section. In edit mode a mark in front of it selects the whole section. Main
/// thread.
class ZVCollectionResuableHeaderView : public ui::CollectionCell {
 public:
  ZVCollectionResuableHeaderView();

  const std::shared_ptr<ui::Label>& textLabel() const { return textLabel_; }
  const std::shared_ptr<ui::Button>& checkedButton() const { return checkedButton_; }
  /// A text becomes the title; subclasses show models.
  virtual void setCurrentHeaderItem(const ListHeader& item);
  const ListHeader& currentHeaderItem() const { return currentHeaderItem_; }

  void setDelegate(ui::Weak<ZVCollectionResuableHeaderViewDelegate> delegate) {
    delegate_ = delegate;
  }
  int sectionIndex() const { return indexPath().section; }

  bool isEditing() const { return editing_; }
  virtual void setEditing(bool editing, bool animated = false, ui::Finished completion = {});
  /// Selected: every item of the section is.
  void setSelected(bool selected) { setSelected(selected, false); }
  void setSelected(bool selected, bool animated) override;
  /// The mark bounces.
  void nod();

  void setShowSeparatorLine(bool shows);
  /// How far the mark's lower edge lies above the header's.
  void setCheckedButtonBottomSpace(double space) { relayout(checkedButtonBottomSpace_, space); }

  void prepareForReuse() override;
  void layout() override;

 protected:
  void sectionCheckBoxClick();

 private:
  const std::shared_ptr<ui::Button> checkedButton_;
  const std::shared_ptr<ui::Label> textLabel_;
  ui::ViewPtr separatorLine_;
  ListHeader currentHeaderItem_;
  ui::Weak<ZVCollectionResuableHeaderViewDelegate> delegate_;
  double checkedButtonBottomSpace_ = 6;
  bool editing_ = false;
};
