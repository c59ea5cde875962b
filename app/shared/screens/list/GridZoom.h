#pragma once

#include "app/shared/screens/list/ZVCollectionViewFlowLayout.h"
#include "platform/ui/lists/CollectionView.h"
#include "platform/ui/touch/PinchGesture.h"

class ZVCollectionViewCell;

/// Changes a grid's number of columns in steps, by pinch or tap, within the limits of its layout.
/// The item under the fingers keeps its height on the screen. Main thread.
class GridZoom final : public ui::Object {
 public:
  /// A new layout of the grid's class.
  using LayoutMaker = std::function<std::shared_ptr<ZVCollectionViewFlowLayout>()>;

  /// `didFinish` is called after every zoom, also a cancelled one.
  GridZoom(std::shared_ptr<ui::CollectionView> grid, LayoutMaker makeLayout,
           std::function<void()> didFinish);

  const std::shared_ptr<ui::PinchGesture>& zoomPinchGesture() const { return pinch_; }
  bool isZooming() const { return transitionLayout_ != nullptr; }
  /// A zoom is moving to its end; pinches and taps are ignored meanwhile.
  bool isZoomAnimation() const { return zoomAnimation_; }

  /// To the fewest columns.
  void zoomInOn(ui::IndexPath path);
  void zoomTransitionToOneLineCount(int count, ui::IndexPath anchor = {});

 private:
  ZVCollectionViewFlowLayout* currentLayout() const;
  std::shared_ptr<ZVCollectionViewFlowLayout> zoomGridLayoutWithOnewLineCount(int count) const;
  ui::IndexPath anchorAt(QPointF point) const;
  void zoomPinchGestureRecognizerAction();
  void beginPinch(bool amplifies);
  bool start(int count, ui::IndexPath anchor);
  void end(bool completes);
  void zoomTransitionDidFinish(bool completed);
  void loadAtNewSize();

  const std::shared_ptr<ui::CollectionView> grid_;
  const LayoutMaker makeLayout_;
  const std::function<void()> didFinish_;
  const std::shared_ptr<ui::PinchGesture> pinch_ = std::make_shared<ui::PinchGesture>();
  std::shared_ptr<ui::TransitionLayout> transitionLayout_;
  std::vector<std::shared_ptr<ZVCollectionViewCell>> toLoad_;
  std::shared_ptr<void> loading_;
  ui::IndexPath anchor_;       // of the last zoom
  bool hasDirection_ = false;  // the running pinch has had its one chance to start a zoom
  bool zoomAmplify_ = false;
  bool zoomAnimation_ = false;
};
