#include "app/shared/screens/cells/ZVReusableSearchHeader.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/Drawing.h"

ZVReusableSearchHeader::ZVReusableSearchHeader()
    : searchBar_(add(std::make_shared<ui::SearchBar>())),
      maskView_(add(std::make_shared<ui::View>())) {
  searchBar_->setPlaceholder("搜索");
  searchBar_->setTintColor(colors::link);
  searchBar_->setDelegate(this);
  maskView_->setBackgroundColor(ui::rgb(0xEFEFF4, 0.5));
}

void ZVReusableSearchHeader::layout() {
  CollectionCell::layout();
  searchBar_->setFrame(bounds());
  maskView_->setFrame(bounds());
}

bool ZVReusableSearchHeader::shouldBeginEditing(ui::SearchBar&) {
  if (const auto delegate = delegate_.lock()) delegate->searchReusableHeaderDidClicked(*this);
  return false;
}
