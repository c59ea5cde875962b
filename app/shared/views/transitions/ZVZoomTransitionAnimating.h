#pragma once

#include <memory>

#include "platform/ui/view/ImageView.h"

/// A page at either end of a zoom transition. Main thread.
class ZVZoomTransitionAnimating {
 public:
  virtual ~ZVZoomTransitionAnimating() = default;

  /// The picture that leaves this page: a view that is on screen, or a new one whose frame is in
  /// screen coordinates. Null when there is none.
  virtual std::shared_ptr<ui::ImageView> transitionSourceImageView() = 0;
  /// Where a picture that arrives on this page ends, in screen coordinates.
  virtual QRectF transitionDestinationImageViewFrame() = 0;
  /// Behind the moving picture.
  virtual QColor transitionSourceBackgroundColor() { return Qt::transparent; }
  virtual void didCompleteTransition(bool /*finished*/, ui::ImageView& /*animatingSource*/) {}
};
