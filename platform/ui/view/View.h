#pragma once

#include <QColor>
#include <QPainter>
#include <QRectF>
#include <QTransform>
#include <memory>
#include <optional>
#include <vector>

#include "platform/ui/Object.h"
#include "platform/ui/motion/Motion.h"
#include "platform/ui/view/Image.h"

namespace ui {

class Constraints;
class Gesture;
class ViewController;
class Window;
struct Touch;
struct PaintArea;
struct KeyAnimation;
class KeyAnimations;

/// What of a view follows when its parent changes size; the rest stays.
enum Resizing : uint8_t {
  kFixed = 0,
  kFlexibleLeft = 1,
  kFlexibleWidth = 2,
  kFlexibleRight = 4,
  kFlexibleTop = 8,
  kFlexibleHeight = 16,
  kFlexibleBottom = 32,
  kFills = kFlexibleWidth | kFlexibleHeight,
};

/// A rectangle on the screen that paints itself, holds others and takes touches. Lengths are
/// points. Main thread. Subclasses override the hooks at the end.
class View : public Object {
 public:
  View();
  explicit View(const QRectF& frame);
  ~View() override;

  // The tree. Adding a child again brings it to the top.
  template <class T>
  std::shared_ptr<T> add(std::shared_ptr<T> child) {
    place(child, static_cast<int>(children_.size()));
    return child;
  }
  void insert(std::shared_ptr<View> child, int index) { place(std::move(child), index); }
  void insertBelow(std::shared_ptr<View> child, const View* sibling);
  void insertAbove(std::shared_ptr<View> child, const View* sibling);
  void bringToFront(const View* child);
  void sendToBack(const View* child);
  void removeFromParent();
  void removeChildren();
  View* parent() const { return parent_; }
  const std::vector<std::shared_ptr<View>>& children() const { return children_; }
  Window* window() const { return window_; }
  bool isInside(const View* ancestor) const;
  int tag() const { return tag_; }
  void setTag(int tag) { tag_ = tag; }
  /// Itself or one below it.
  View* findTag(int tag);
  /// The page that the view belongs to.
  ViewController* nearestController() const;

  // Geometry. The transform leaves centre and bounds alone; bounds may start anywhere.
  QRectF frame() const;
  void setFrame(const QRectF& frame);
  const QRectF& bounds() const { return bounds_; }
  virtual void setBounds(const QRectF& bounds);
  QPointF center() const { return position_; }
  void setCenter(QPointF center);
  QTransform transform() const { return transform_ ? *transform_ : QTransform(); }
  void setTransform(const QTransform& transform);
  QSizeF size() const { return bounds_.size(); }
  double width() const { return bounds_.width(); }
  double height() const { return bounds_.height(); }
  /// From this view's coordinates to another's; without one, to the screen's.
  QPointF convert(QPointF point, const View* to) const;
  QRectF convert(const QRectF& rect, const View* to) const;
  QPointF fromScreen(QPointF point) const;
  int resizing() const { return resizing_; }
  void setResizing(int resizing) { resizing_ = static_cast<uint8_t>(resizing); }
  /// The frame as it is seen now, half-way through a movement.
  QRectF seenFrame() const;
  QRectF seenBounds() const;
  double seenAlpha() const;

  // Look
  bool isHidden() const { return hidden_; }
  virtual void setHidden(bool hidden);
  double alpha() const { return alpha_; }
  void setAlpha(double alpha);
  QColor backgroundColor() const { return background_; }
  void setBackgroundColor(const QColor& color);
  /// Repeated over the whole view, above the colour.
  void setBackgroundPattern(const Image& image);
  bool clips() const { return clips_; }
  void setClips(bool clips) { repaint(clips_, clips); }
  double cornerRadius() const { return radius_; }
  void setCornerRadius(double radius) { repaint(radius_, radius); }
  void setBorder(double width, const QColor& color);
  /// Own colour, or the parent's.
  QColor tintColor() const;
  void setTintColor(const QColor& color);

  // Layout and painting
  void setNeedsLayout();
  /// Lays out this view and all below it now, if anything asked for it.
  void layoutNow();
  void setNeedsDisplay();
  void sizeToFit();
  /// How it looks now, without what lies over it.
  Image picture(double scale = 0) const;

  // Constraints (Constraints.h). A view lies by its frame until one of these places it.
  bool isConstrained() const { return constrained_; }
  void setConstrained(bool constrained);
  Constraints& constraints();
  /// Its content has another natural size now.
  void intrinsicSizeChanged();
  /// Its own rules, or what they count with, have changed.
  void constraintsChanged();

  // Touches
  bool takesTouches() const { return takesTouches_; }
  void setTakesTouches(bool takes) { takesTouches_ = takes; }
  void addGesture(std::shared_ptr<Gesture> gesture);
  void removeGesture(const Gesture* gesture);
  const std::vector<std::shared_ptr<Gesture>>& gestures() const { return gestures_; }
  /// Whether this view or one below it has the keyboard.
  bool hasFocus() const;
  /// Takes the keyboard away from whatever in it has it.
  void endEditing();

  /// Ends movements and keyed animations of this view.
  void stopAnimations();

  // Hooks
  virtual void willMoveToWindow(Window* /*window*/) {}
  virtual void didMoveToWindow() {}
  virtual void willMoveToParent(View* /*parent*/) {}
  virtual void didMoveToParent() {}
  /// Places the children. Never called directly.
  virtual void layout() {}
  /// Paints what the view shows itself, below its children, in its own coordinates.
  virtual void paint(QPainter& painter, const QRectF& rect);
  virtual QSizeF sizeThatFits(QSizeF available) const;
  /// Natural width and height; -1 where there is none.
  virtual QSizeF intrinsicSize() const { return {-1, -1}; }
  /// The view that takes a touch at this point of this view; null lets it through.
  virtual View* hitTest(QPointF point);
  virtual bool contains(QPointF point) const { return bounds_.contains(point); }
  /// An untaken touch climbs from the view that was hit through its parents and their pages.
  virtual void touchesBegan(const Touch& touch);
  virtual void touchesMoved(const Touch& touch);
  virtual void touchesEnded(const Touch& touch);
  virtual void touchesCancelled(const Touch& touch);
  /// The wheel starts to roll over this view or one below it, before anything scrolls.
  virtual void wheelWillScroll() {}
  virtual void tintColorChanged() {}
  /// Whether paint() keeps out of rounded corners, so that no mask is needed.
  virtual bool roundsItself() const { return false; }
  /// The text that a person reads on it; null when it shows none of its own.
  virtual QString shownText() const { return {}; }

 protected:
  /// Takes over another value and has the view painted or laid out anew.
  template <class T>
  void repaint(T& field, const std::type_identity_t<T>& value) {
    if (field == value) return;
    field = value;
    setNeedsDisplay();
  }
  template <class T>
  void relayout(T& field, const std::type_identity_t<T>& value) {
    if (field == value) return;
    field = value;
    setNeedsLayout();
  }

 private:
  friend class ViewController;
  friend class Window;
  friend class Screen;
  friend class HandClock;
  friend class MotionGroup;
  friend class Constraints;
  friend void play(View&, const std::string&, KeyAnimation);
  friend void stopPlaying(View&, const std::string&);
  friend bool isPlaying(const View&, const std::string&);
  friend struct PaintArea;

  struct Seen {
    QPointF position;
    QRectF bounds;
    double alpha;
    QColor background;
    std::optional<QTransform> transform;
  };

  void place(std::shared_ptr<View> child, int index);
  void setWindow(Window* window);
  void announceWindow(Window* window);
  std::vector<std::shared_ptr<View>>::iterator find(const View* child);

  Numbers numbers(Property property) const;
  void setNumbers(Property property, const Numbers& numbers);
  /// Called before a property changes: starts or ends its movement.
  void willChange(Property property);
  void motionEnded();
  Seen seen() const;

  void resizeChildren(QSizeF before);
  bool layoutPass();
  void paintTree(PaintArea& area) const;
  void paintLook(PaintArea& area, const Seen& seen, const QRectF& rect) const;
  void paintChildren(PaintArea& area, const Seen& seen, const QRectF& rect) const;
  bool cornersAreFree(const Seen& seen) const;
  QRectF extent() const;
  QRectF paintedExtent() const;
  QTransform toParent() const;
  QTransform toRoot() const;
  void dirty();

  View* parent_ = nullptr;
  Window* window_ = nullptr;
  ViewController* controller_ = nullptr;
  std::vector<std::shared_ptr<View>> children_;
  std::vector<std::shared_ptr<Gesture>> gestures_;
  std::unique_ptr<Motion> motion_;
  std::unique_ptr<KeyAnimations> keyAnimations_;
  std::unique_ptr<QTransform> transform_;
  std::unique_ptr<Constraints> constraints_;
  std::unique_ptr<Image> pattern_;

  QPointF position_;  // of the middle
  QRectF bounds_;
  mutable QRectF painted_;  // where in the window it was last seen
  QColor background_;
  QColor tint_;
  QColor borderColor_;
  double alpha_ = 1;
  double radius_ = 0;
  double borderWidth_ = 0;
  int tag_ = 0;
  uint8_t resizing_ = kFixed;
  bool hidden_ = false;
  bool clips_ = false;
  bool takesTouches_ = true;
  bool constrained_ = false;
  bool needsLayout_ = true;
  bool childNeedsLayout_ = false;
  bool dirty_ = false;
  mutable bool paintsItself_ = true;
};

using ViewPtr = std::shared_ptr<View>;

}  // namespace ui
