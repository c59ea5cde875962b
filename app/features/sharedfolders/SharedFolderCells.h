#pragma once

#include "app/shared/screens/cells/ZVBaseListCollectionViewCell.h"
#include "app/shared/views/controls/ZVShareAvatarView.h"

/// A shared folder with its members and latest operation, or an item inside one with its time and
/// who shared it. Main thread.
class ZVShareDocGroupCell final : public ZVBaseListCollectionViewCell {
 public:
  /// An item inside a shared folder.
  void setCurrentCellItem(const ListItem& item) override;
  /// Turns the row of a folder into that of a whole shared folder.
  void showUserLogos();
  void setShowRedDot(bool shows) { redDotView()->setHidden(!shows); }

  void reloadThumbImageView() override;
  void prepareForReuse() override;
  void layout() override;

 private:
  bool showsUserLogos_ = false;
  std::shared_ptr<ZVShareAvatarView> avatarView_;
};

/// The action row on top of both lists; the page sets its text. Main thread.
class ZVAddShareGroupCell final : public ZVBaseListCollectionViewCell {
 public:
  ZVAddShareGroupCell();

  void setCurrentCellItem(const ListItem&) override {}
  void prepareForReuse() override {}
};
