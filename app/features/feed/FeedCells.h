#pragma once

/// The cells of the Recent tab: a row, a picture, and the summary of the shared folders. Main
/// thread.

#include "app/features/feed/ZVFeedModel.h"
#include "app/shared/screens/cells/ZVBaseListCollectionViewCell.h"

class ZVShareAvatarView;

class ZVFeedListMoreItemDelegate {
 public:
  virtual ~ZVFeedListMoreItemDelegate() = default;
  /// The user wants to see the whole entry of this section.
  virtual void didTouchMoreItemAtIndexPath(ui::IndexPath) {}
};

/// What a cell is told after it has got its item.
class ZVFeedCellProtocol {
 public:
  virtual ~ZVFeedCellProtocol() = default;
  virtual void setFeedModel(const ZVFeedModel& model, bool isLastCellAtSection) = 0;
};

/// A file or folder with the folder that it lies in, or a note.
class ZVFeedListCell : public ZVBaseListCollectionViewCell, public ZVFeedCellProtocol {
 public:
  static constexpr const char* kIdentifier = "_ZVFeedListCell_";

  void setCurrentCellItem(const ListItem& item) override;
  void setFeedModel(const ZVFeedModel& model, bool isLastCellAtSection) override;
};

/// The latest operation in the shared folders, beside the avatars of that folder's members.
class ZVFeedShareCell final : public ZVFeedListCell {
 public:
  static constexpr const char* kIdentifier = "_kZVFeedShareCell_";

  ZVFeedShareCell();

  void setCurrentCellItem(const ListItem&) override {}
  void setFeedModel(const ZVFeedModel& model, bool isLastCellAtSection) override;
  void layout() override;

 private:
  /// Null while no member has an avatar.
  std::shared_ptr<ZVShareAvatarView> avatarView_;
};

/// A picture or video. The last of a grid tells how many more the entry holds.
class ZVFeedListImageCell final : public ZVCollectionViewCell, public ZVFeedCellProtocol {
 public:
  static constexpr const char* kIdentifier = "_ZVFeedListImageCell_";

  ZVFeedListImageCell();

  void setMoreItemDelegate(ui::Weak<ZVFeedListMoreItemDelegate> delegate) {
    moreItemDelegate_ = delegate;
  }
  void setFeedModel(const ZVFeedModel& model, bool isLastCellAtSection) override;
  void reloadThumbImageView() override;
  void layout() override;

 private:
  void setNumberOfRemainder(uint64_t remainder);
  void moreButtonPressed();
  void styleTimeView(ZVVideoTimeView& view) override;
  double timeViewHeight() const override { return 32; }
  QRectF checkedButtonFrame() const override;

  const std::shared_ptr<ui::ImageView> playIconView_;
  std::shared_ptr<ui::Button> moreButton_;
  ui::Weak<ZVFeedListMoreItemDelegate> moreItemDelegate_;
};
