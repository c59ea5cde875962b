#pragma once

#include <QRectF>
#include <optional>
#include <vector>

#include "platform/ui/Object.h"
#include "platform/ui/lists/IndexPath.h"

namespace ui {

class CollectionView;

enum class ElementKind { cell, header, footer };

/// Where and how one cell or section view is shown.
struct ElementLook {
  ElementKind kind = ElementKind::cell;
  IndexPath path;
  QRectF frame;
};

/// Decides where the cells of a collection view lie. Main thread.
class CollectionLayout : public Object {
 public:
  /// The collection view whose layout this is; null before it has one.
  CollectionView* view() const { return view_; }
  /// Makes the view ask for all places again.
  void invalidate();

  /// Called after the data or the view's size have changed, before the view asks for places.
  virtual void prepare() {}
  virtual QSizeF contentSize() const = 0;
  /// All cells and section views that touch the rectangle, in the order of sections and items.
  virtual std::vector<ElementLook> elementsIn(const QRectF& rect) const = 0;
  virtual std::optional<ElementLook> element(ElementKind kind, IndexPath path) const = 0;

 private:
  friend class CollectionView;
  CollectionView* view_ = nullptr;
};

using LayoutPtr = std::shared_ptr<CollectionLayout>;

}  // namespace ui
