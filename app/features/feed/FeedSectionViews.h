#pragma once

/// The header and the footers that frame an entry of the Recent tab. Main thread.

#include "app/features/feed/FeedCells.h"
#include "app/shared/screens/cells/ZVCollectionResuableHeaderView.h"

class ZVFeedListHeaderView;

class ZVFeedListHeaderViewDelegate {
 public:
  virtual ~ZVFeedListHeaderViewDelegate() = default;
  virtual void didPressedHeaderView(ZVFeedListHeaderView&) {}
  virtual void didPressedPulldownButtonAtHeaderView(ZVFeedListHeaderView&) {}
};

/// The day and what happened. Pictures have no menu button of their own, so their header has one.
class ZVFeedListHeaderView final : public ZVCollectionResuableHeaderView {
 public:
  static constexpr double kHeight = 48;

  ZVFeedListHeaderView();

  void setFeedHeaderDelegate(ui::Weak<ZVFeedListHeaderViewDelegate> delegate) {
    feedHeaderDelegate_ = delegate;
  }
  /// The item is a ZVFeedModel.
  void setCurrentHeaderItem(const ListHeader& item) override;
  size_t itemHash() const override;
  void layout() override;

 private:
  const std::shared_ptr<ui::Control> touchControl_;
  const std::shared_ptr<ui::Button> pulldownButton_;
  ui::Weak<ZVFeedListHeaderViewDelegate> feedHeaderDelegate_;
};

/// The grey band between two entries, white above it.
class ZVFeedListFooterSplitView : public ui::CollectionCell {
 public:
  static constexpr const char* kIdentifier = "_ZVFeedListFooterSplitView_";
  static constexpr double kBandHeight = 15;

  ZVFeedListFooterSplitView();

  void layout() override;

 private:
  const ui::ViewPtr whiteBlockView_;
};

/// The same with a row that opens the whole entry.
class ZVFeedListFooterView final : public ZVFeedListFooterSplitView {
 public:
  static constexpr const char* kIdentifier = "_ZVFeedListFooterView";
  static constexpr double kRowHeight = 45;

  ZVFeedListFooterView();

  void setDelegate(ui::Weak<ZVFeedListMoreItemDelegate> delegate) { delegate_ = delegate; }
  void setBadgeNumber(uint64_t number);
  void layout() override;

 private:
  const std::shared_ptr<ui::Button> row_;
  const std::shared_ptr<ui::Label> textLabel_;
  const std::shared_ptr<ui::ImageView> arrowView_;
  const ui::ViewPtr lineView_;
  ui::Weak<ZVFeedListMoreItemDelegate> delegate_;
};
