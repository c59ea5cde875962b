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
  double alpha = 1;
  int z = 0;  // headers that stay in view lie above the cells
};

/// Decides where the cells of a collection view lie. Main thread.
class CollectionLayout : public Object {
 public:
  /// The view it works for; null before it is set.
  CollectionView* view() const { return view_; }
  /// Makes the view ask again for everything.
  void invalidate();

  /// Called before any query, after the data or the size have changed.
  virtual void prepare() {}
  virtual QSizeF contentSize() const = 0;
  /// All that touches the rectangle, in order of sections and items.
  virtual std::vector<ElementLook> elementsIn(const QRectF& rect) const = 0;
  virtual std::optional<ElementLook> element(ElementKind kind, IndexPath path) const = 0;

 private:
  friend class CollectionView;
  CollectionView* view_ = nullptr;
};

using LayoutPtr = std::shared_ptr<CollectionLayout>;

}  // namespace ui
