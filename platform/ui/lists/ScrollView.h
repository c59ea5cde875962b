#pragma once

#include <QMarginsF>

#include "platform/ui/lists/Flight.h"
#include "platform/ui/touch/PanGesture.h"
#include "platform/ui/touch/PinchGesture.h"
#include "platform/ui/view/View.h"

namespace ui {

class ScrollView;

class ScrollDelegate {
 public:
  virtual ~ScrollDelegate() = default;
  /// Told of every change of the offset, also by code. May set bounds to stop a pull.
  virtual void didScroll(ScrollView&) {}
  virtual void willBeginDragging(ScrollView&) {}
  /// The speed is the finger's, down is positive, in points a second. The target may be changed.
  virtual void willEndDragging(ScrollView&, QPointF /*velocity*/, QPointF& /*target*/) {}
  virtual void didEndDragging(ScrollView&, bool /*decelerates*/) {}
  virtual void didEndDecelerating(ScrollView&) {}
  /// Told when an animated scroll by code has ended.
  virtual void didEndScrollAnimation(ScrollView&) {}
  /// The view that pinching makes larger; null for no zoom.
  virtual View* viewForZooming(ScrollView&) { return nullptr; }
  virtual void didEndZooming(ScrollView&, View*, double /*scale*/) {}
};

/// Shows a part of something larger. The offset is the origin of its bounds; at rest it lies
/// between −inset and the far end. The wheel plays a whole drag, so that whatever starts from drags
/// works with it too; but it stops at the edges, unless the roll began at the top.
class ScrollView : public View {
 public:
  explicit ScrollView(const QRectF& frame = {});
  ~ScrollView() override;

  void setDelegate(Weak<ScrollDelegate> delegate) { scrollDelegate_ = delegate; }
  Weak<ScrollDelegate> delegate() const { return scrollDelegate_; }

  QPointF offset() const { return bounds().topLeft(); }
  void setOffset(QPointF offset, bool animated = false);
  QSizeF contentSize() const { return contentSize_; }
  void setContentSize(QSizeF size);
  /// The inset includes what bars cover.
  const QMarginsF& inset() const { return inset_; }
  void setInset(const QMarginsF& inset);
  /// A list that rests at its top moves along with it.
  void addToInset(const QMarginsF& difference);
  void scrollToRect(const QRectF& rect, bool animated);

  bool isScrollEnabled() const { return pan_->isEnabled(); }
  void setScrollEnabled(bool enabled) { pan_->setEnabled(enabled); }
  /// When off, only the wheel scrolls, and drags are left to the content, as where text is
  /// selected.
  void setDragScrolls(bool scrolls) { dragScrolls_ = scrolls; }
  bool isPaging() const { return paging_; }
  void setPaging(bool paging) { paging_ = paging; }
  void setAlwaysBounceVertical(bool always) { alwaysBounceY_ = always; }
  void setAlwaysBounceHorizontal(bool always) { alwaysBounceX_ = always; }
  void setShowsIndicators(bool shows) { showsIndicators_ = shows; }

  bool isDragging() const { return dragging_; }
  bool isDecelerating() const { return decelerating_; }
  PanGesture& pan() { return *pan_; }
  /// The drag goes on from the offset that was set meanwhile.
  void restartDrag() { dragStart_ = offset(); }
  /// Ends any movement of the content where it is.
  void stopScrolling();

  // Zoom of one inner view, which is kept in the middle while it is smaller.
  void setZoomRange(double smallest, double largest);
  double zoom() const { return zoom_; }
  void setZoom(double zoom, bool animated = false);
  void zoomTo(const QRectF& rect, bool animated);
  bool isZooming() const { return pinch_ && pinch_->isRunning(); }

  void setBounds(const QRectF& bounds) override;
  QPointF smallestOffset() const;
  QPointF largestOffset() const;

 protected:
  /// Called after the offset has changed; lists place their cells then.
  virtual void scrolled() {}

 private:
  class Pan;
  struct Glide {  // of a movement without a finger
    Flight x;
    Flight y;
    double start;
    bool byCode;
    std::shared_ptr<void> clock;
  };

  bool canMove(QPointF direction) const;
  bool isAtEnd(QPointF direction) const;
  bool takesDrag(QPointF direction) const;
  void touchedDown();
  void drag();
  QPointF dragTarget();
  void endDrag();
  QPointF restingPlace(QPointF offset) const;
  void start(Glide glide);
  void endGlide();
  void pinched();
  void applyZoom(double zoom, QPointF anchor);
  void centerContent();
  void showIndicators();
  void placeIndicators();
  void letGo();

  Weak<ScrollDelegate> scrollDelegate_;
  std::shared_ptr<PanGesture> pan_;
  std::shared_ptr<PinchGesture> pinch_;
  QSizeF contentSize_;
  QMarginsF inset_;
  QPointF dragStart_;
  std::unique_ptr<Glide> glide_;
  std::shared_ptr<View> indicatorX_;
  std::shared_ptr<View> indicatorY_;
  double indicatorUntil_ = 0;
  std::shared_ptr<void> indicatorClock_;
  double smallestZoom_ = 1;
  double largestZoom_ = 1;
  double zoom_ = 1;
  double pinchStart_ = 1;
  bool dragScrolls_ = true;
  bool paging_ = false;
  bool alwaysBounceX_ = false;
  bool alwaysBounceY_ = false;
  bool showsIndicators_ = true;
  bool dragging_ = false;
  bool decelerating_ = false;
};

}  // namespace ui
