#pragma once

#include "platform/ui/lists/CollectionCell.h"
#include "platform/ui/pages/SearchController.h"

class ZVReusableSearchHeader;

class ZVReusableSearchHeaderDelegate {
 public:
  virtual ~ZVReusableSearchHeaderDelegate() = default;
  virtual void searchReusableHeaderDidClicked(ZVReusableSearchHeader&) {}
};

/// The search field at the top of a list. It never takes the keyboard: a tap asks the delegate to
/// open the search. Under its veil, in edit mode, it takes no touch. Main thread.
class ZVReusableSearchHeader final : public ui::CollectionCell, public ui::SearchBarDelegate {
 public:
  ZVReusableSearchHeader();

  void setDelegate(ui::Weak<ZVReusableSearchHeaderDelegate> delegate) { delegate_ = delegate; }
  const std::shared_ptr<ui::SearchBar>& searchBar() const { return searchBar_; }
  /// Shown at first.
  const ui::ViewPtr& maskView() const { return maskView_; }
  void setEditing(bool editing) { maskView_->setHidden(!editing); }

  void layout() override;

 private:
  bool shouldBeginEditing(ui::SearchBar&) override;

  const std::shared_ptr<ui::SearchBar> searchBar_;
  const ui::ViewPtr maskView_;
  ui::Weak<ZVReusableSearchHeaderDelegate> delegate_;
};
