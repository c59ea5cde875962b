#pragma once

#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/touch/TapGesture.h"
#include "platform/ui/view/ImageView.h"

/// A picture fitted to the view that a pinch or a double tap enlarges. Main thread.
class UWZoomView : public ui::ScrollView, public ui::ScrollDelegate, public ui::GestureDelegate {
 public:
  explicit UWZoomView(const QRectF& frame = {});

  /// A small one keeps its own size unless it is wider than the view. Another version of the
  /// picture that is shown, of the same shape, keeps the zoom; set a null image between pictures.
  void setImage(const ui::Image& image, bool animated = false, bool isSmall = false);
  const std::shared_ptr<ui::ImageView>& zoomImageView() const { return zoomImageView_; }
  const std::shared_ptr<ui::TapGesture>& doubleTap() const { return doubleTap_; }
  /// Gets the downward drags that begin while the picture's top edge is in view.
  void setVerticalPopPan(const std::shared_ptr<ui::PanGesture>& pan) { verticalPopPan_ = pan; }

  void layout() override;

 private:
  ui::View* viewForZooming(ui::ScrollView&) override { return zoomImageView_.get(); }
  bool gestureShouldBegin(ui::Gesture& gesture) override;

  QSizeF fittedSize() const;
  void fitImage();
  void updateZoomRange();
  void toggleZoom(QPointF at);

  const std::shared_ptr<ui::ImageView> zoomImageView_;
  const std::shared_ptr<ui::TapGesture> doubleTap_ = std::make_shared<ui::TapGesture>(2);
  std::weak_ptr<ui::PanGesture> verticalPopPan_;
  QSizeF fitted_;    // the picture's size without zoom
  QSizeF fittedTo_;  // the view's size at that time
  bool isSmall_ = false;
};
