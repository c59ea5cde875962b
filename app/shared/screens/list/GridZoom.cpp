#include "app/shared/screens/list/GridZoom.h"

#include <algorithm>

#include "app/shared/screens/cells/ZVCollectionViewCell.h"
#include "platform/ui/lists/TransitionLayout.h"
#include "platform/ui/motion/FrameClock.h"

namespace {

constexpr double kAsGoodAsDone = 0.99;
constexpr size_t kLoadsPerFrame = 40;
constexpr double kReach = 40;  // how far beside the last anchor's row fingers still count as on it

std::vector<std::shared_ptr<ZVCollectionViewCell>> visibleCellsOf(const ui::CollectionView& grid) {
  std::vector<std::shared_ptr<ZVCollectionViewCell>> cells;
  for (const ui::CellPtr& cell : grid.visibleCells()) {
    if (auto own = std::dynamic_pointer_cast<ZVCollectionViewCell>(cell)) cells.push_back(own);
  }
  return cells;
}

}  // namespace

GridZoom::GridZoom(std::shared_ptr<ui::CollectionView> grid, LayoutMaker makeLayout,
                   std::function<void()> didFinish)
    : grid_(std::move(grid)), makeLayout_(std::move(makeLayout)), didFinish_(std::move(didFinish)) {
  pinch_->addTarget(weakly([this](ui::Gesture&) { zoomPinchGestureRecognizerAction(); }));
  grid_->addGesture(pinch_);
}

ZVCollectionViewFlowLayout* GridZoom::currentLayout() const {
  return dynamic_cast<ZVCollectionViewFlowLayout*>(&grid_->collectionLayout());
}

/// With its final gaps: changing them after the move would shift a long list by many screens.
std::shared_ptr<ZVCollectionViewFlowLayout> GridZoom::zoomGridLayoutWithOnewLineCount(
    int count) const {
  const auto layout = makeLayout_();
  layout->copyFrom(*currentLayout());
  if (count == 1) layout->setSectionInset({});
  layout->setColumnCount(count);
  if (count == 1) {
    layout->setItemSpacing(0);
    layout->setLineSpacing(0);
  }
  return layout;
}

/// A zoom moves its anchor sideways. While the fingers stay on its row it remains the anchor, so
/// that zooming out and in again leads back to the same items.
ui::IndexPath GridZoom::anchorAt(QPointF point) const {
  if (const ui::CellPtr last = grid_->cellAt(anchor_)) {
    if (std::abs(last->center().y() - point.y()) <= kReach + last->height() / 2) return anchor_;
  }
  ui::IndexPath nearest;
  double least = std::numeric_limits<double>::max();
  for (const ui::CellPtr& cell : grid_->visibleCells()) {
    const double distance = (cell->center() - point).manhattanLength();
    if (distance >= least) continue;
    least = distance;
    nearest = cell->indexPath();
  }
  return nearest;
}

void GridZoom::zoomPinchGestureRecognizerAction() {
  if (pinch_->state() == ui::GestureState::began) hasDirection_ = zoomAnimation_;
  if (zoomAnimation_) return;
  const double scale = pinch_->scale();
  if (!hasDirection_ && pinch_->isRunning() && scale != 1) beginPinch(scale > 1);
  if (!transitionLayout_) return;
  if (pinch_->isRunning()) {
    return transitionLayout_->setProgress(zoomAmplify_ ? (scale - 1) * 0.5 : (1 - scale) * 2);
  }
  const bool turnedBack = zoomAmplify_ ? pinch_->velocity() < 0 : pinch_->velocity() > 0;
  end(!turnedBack || transitionLayout_->progress() >= kAsGoodAsDone);
}

void GridZoom::beginPinch(bool amplifies) {
  hasDirection_ = true;
  zoomAmplify_ = amplifies;
  const auto* layout = currentLayout();
  if (!layout) return;
  const int step = layout->zoomVolumeToColumnCountChange;
  start(layout->columnCount() + (amplifies ? -step : step),
        anchorAt(pinch_->location(grid_.get())));
}

void GridZoom::zoomInOn(ui::IndexPath path) {
  const auto* layout = currentLayout();
  if (layout && layout->zoomMinColumnCount < layout->columnCount()) {
    zoomTransitionToOneLineCount(layout->zoomMinColumnCount, path);
  }
}

void GridZoom::zoomTransitionToOneLineCount(int count, ui::IndexPath anchor) {
  if (start(count, anchor)) end(true);
}

bool GridZoom::start(int count, ui::IndexPath anchor) {
  const auto* layout = currentLayout();
  if (!layout) return false;
  count = std::max(std::min(count, layout->zoomMaxColumnCount), layout->zoomMinColumnCount);
  if (count == layout->columnCount()) return false;
  anchor_ = anchor;
  if (const ui::CellPtr cell = grid_->cellAt(anchor); cell && count == 1) {
    grid_->bringToFront(cell.get());
  }
  loading_ = nullptr;
  toLoad_.clear();
  for (const auto& cell : visibleCellsOf(*grid_)) cell->imageView()->setZooming(true);
  transitionLayout_ = grid_->startTransition(
      zoomGridLayoutWithOnewLineCount(count),
      weakly([this](bool completed) { zoomTransitionDidFinish(completed); }), anchor);
  return transitionLayout_ != nullptr;
}

void GridZoom::end(bool completes) {
  // The screen may have put in another layout meanwhile.
  if (grid_->layoutPointer() != transitionLayout_) return zoomTransitionDidFinish(false);
  zoomAnimation_ = true;
  grid_->setScrollEnabled(false);
  completes ? grid_->finishTransition() : grid_->cancelTransition();
}

void GridZoom::zoomTransitionDidFinish(bool completed) {
  if (const auto* layout = currentLayout(); layout && completed) {
    grid_->setAlwaysBounceVertical(layout->columnCount() != 1);
  }
  loadAtNewSize();
  zoomAnimation_ = false;
  grid_->setScrollEnabled(true);
  transitionLayout_ = nullptr;
  didFinish_();
}

/// A few pictures in each frame: ten columns show two hundred, which would hold one frame up.
void GridZoom::loadAtNewSize() {
  toLoad_ = visibleCellsOf(*grid_);
  loading_ = ui::FrameClock::shared().start(weakly([this](double) {
    for (size_t count = 0; count < kLoadsPerFrame && !toLoad_.empty(); ++count) {
      const auto cell = toLoad_.back();
      toLoad_.pop_back();
      cell->imageView()->setZooming(false);
      cell->reloadThumbImageView();
      cell->imageView()->setNeedsLayout();  // which loads it
    }
    return !toLoad_.empty();
  }));
}
