// Edit mode of lists: choosing items by tap, mark, header or slide.
#include <algorithm>

#include "app/shared/screens/LoadingTitleView.h"
#include "app/shared/screens/list/GridZoom.h"
#include "app/shared/screens/list/ZVCollectionViewController.h"

using ui::IndexPath;

namespace {

constexpr double kEdge = 40;  // where a resting finger scrolls the list
constexpr double kRefreshSeconds = 0.1;

}  // namespace

void ZVCollectionViewController::setEditing(bool editing, bool animated, ui::Finished completion) {
  editing_ = editing;
  if (thumbSliderPanGesture_) thumbSliderPanGesture_->setEnabled(editing);
  if (editing) {
    selectedSet_.reserve(itemCount());  // choosing all of them is one quick step then
  } else {
    if (slideSelection_) slideSelection_->end();
    selectedSet_.clear();
  }
  thumbReloadSelectedStyleAnimated(animated);
  if (const auto item = editItemDefault_.lock()) item->setSelected(editing);
  if (editing) makeToolBarItems();
  if (bottomToolBar_) {
    view()->bringToFront(bottomToolBar_.get());
    bottomToolBar_->setHidden(!editing);
  }
  if (completion) completion(true);
}

void ZVCollectionViewController::didLongPressedCollectionViewCell(ZVCollectionViewCell&) {
  if (!isEditing()) setEditing(true, true);
}

void ZVCollectionViewController::selectOnlyListed() {
  if (selectedSet_.isEmpty()) return;
  ItemSet listed;
  listed.reserve(selectedSet_.size());
  for (const ListSection& items : sectionArray_) {
    for (const ListItem& item : items) {
      if (selectedSet_.contains(item)) listed.add(item);
    }
  }
  selectedSet_ = std::move(listed);
}

// --- Single items and sections ---

void ZVCollectionViewController::didSelectItemAtIndexPath(ui::CollectionView&, IndexPath path) {
  if (!selectedUseCheckButton) thumbSelectItemWithIndexPath(path);
  if (gridZoom_) gridZoom_->zoomInOn(path);
  openPreview(path);
}

void ZVCollectionViewController::didCheckedWithButton(ZVCollectionViewCell& cell, ui::Button&) {
  if (selectedUseCheckButton) thumbSelectItemWithIndexPath(cell.indexPath());
}

void ZVCollectionViewController::thumbSelectItemWithIndexPath(IndexPath path) {
  const ListItem item = itemAt(path);
  if (!isEditing() || !item) return;
  if (!selectedSet_.remove(item)) selectedSet_.add(item);
  thumbReloadSelectedStyleAnimated(true);
}

void ZVCollectionViewController::didSelectedWithSectionIndex(ZVCollectionResuableHeaderView&,
                                                             int section, bool isSelected) {
  if (!isEditing() || section < 0 || section >= sectionCount()) return;
  if (isSelected) {
    selectedSet_.addAll(sectionArray_[section]);
  } else {
    selectedSet_.removeAll(sectionArray_[section]);
  }
  thumbReloadSelectedStyleAnimated(true);
}

bool ZVCollectionViewController::isCurrentSectionAllSelected(int section) const {
  if (headersArray_.empty() || section < 0 || section >= sectionCount()) return false;
  const ListSection& items = sectionArray_[section];
  // The ends tell most of the time, without a look at the rest.
  return !items.empty() && selectedSet_.contains(items.back()) &&
         std::all_of(items.begin(), items.end(),
                     [this](const ListItem& item) { return selectedSet_.contains(item); });
}

// --- Marks ---

void ZVCollectionViewController::thumbReloadSelectedStyleAnimated(bool animated) {
  if (collectionView_) {
    markCells(animated);
    const auto children = collectionView_->children();
    for (const ui::ViewPtr& child : children) {
      auto* header = dynamic_cast<ZVCollectionResuableHeaderView*>(child.get());
      if (!header || header->isHidden()) continue;
      header->setEditing(isEditing(), animated);
      const bool all = isCurrentSectionAllSelected(header->sectionIndex());
      if (animated && all && !header->isSelected()) header->nod();
      header->setSelected(all);
    }
    if (searchHeader_) searchHeader_->setEditing(isEditing());
  }
  refreshTitle();
}

void ZVCollectionViewController::markCells(bool animated) {
  const auto children = collectionView_->children();
  for (const ui::ViewPtr& child : children) {
    auto* cell = dynamic_cast<ZVCollectionViewCell*>(child.get());
    if (!cell || !cell->indexPath().isValid()) continue;
    if (cell->isEditing() != isEditing()) cell->setEditing(isEditing(), animated);
    const bool checked = selectedSet_.contains(cell->currentCellItem());
    cell->setChecked(checked, animated && checked != cell->isChecked());
  }
}

void ZVCollectionViewController::refreshTitle() {
  if (!isEditing() || selectedSet_.isEmpty()) return setTitle(originalTitle_);
  const QString count = QString("选中%d项").replace("%d", QString::number(selectedSet_.size()));
  ViewController::setTitle(count);
  if (loadingTitleView_) loadingTitleView_->setTitle(count);
}

// --- The slide ---

void ZVCollectionViewController::addSlideSelection() {
  slideSelection_ = std::make_shared<SlideSelection>(*collectionView_, sectionArray_, selectedSet_);
  slideSelection_->setChanged([this] {
    markCells(false);
    if (!calls_.isPlanned("slide")) {
      calls_.later("slide", kRefreshSeconds, [this] { sliderMutableSelectDidReloadData(); });
    }
  });
  // The list takes drags along its own way, so this one begins across it.
  thumbSliderPanGesture_ = std::make_shared<SlideGesture>();
  thumbSliderPanGesture_->setEnabled(isEditing());
  thumbSliderPanGesture_->addTarget(
      weakly([this](ui::Gesture&) { slid(*thumbSliderPanGesture_); }));
  view()->addGesture(thumbSliderPanGesture_);
}

void ZVCollectionViewController::slid(const SlideGesture& pan) {
  if (!isEditing()) return;
  const QPointF finger = pan.location(nullptr);
  switch (pan.state()) {
    case ui::GestureState::began:
      if (slideSelection_->begin(pan.start())) slideSelection_->move(finger, 0);
      return;
    case ui::GestureState::changed: {
      const double y = pan.location(view().get()).y();
      const double fromTop = y - collectionView_->inset().top();
      const bool isLow = y > view()->height() - kEdge - bottomGuideLength();
      const int direction = fromTop > 0 && fromTop < kEdge ? -1 : isLow ? 1 : 0;
      return slideSelection_->move(finger, direction);
    }
    default:
      if (!slideSelection_->isRunning()) return;
      slideSelection_->end();
      thumbReloadSelectedStyleAnimated(false);
  }
}

void ZVCollectionViewController::sliderMutableSelectDidReloadData() {
  thumbReloadSelectedStyleAnimated(false);
}
