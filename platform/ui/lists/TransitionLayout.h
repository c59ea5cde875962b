#pragma once

#include "platform/ui/lists/CollectionLayout.h"

namespace ui {

/// Half-way between two layouts: what can be seen in either moves from one place to the other.
class TransitionLayout : public CollectionLayout {
 public:
  TransitionLayout(LayoutPtr from, LayoutPtr to, const QRectF& fromBounds, QPointF toOffset);

  const LayoutPtr& from() const { return from_; }
  const LayoutPtr& to() const { return to_; }
  double progress() const { return progress_; }
  void setProgress(double progress);
  QPointF toOffset() const { return toOffset_; }

  QSizeF contentSize() const override { return from_->contentSize(); }
  std::vector<ElementLook> elementsIn(const QRectF& rect) const override;
  std::optional<ElementLook> element(ElementKind kind, IndexPath path) const override;

 private:
  LayoutPtr from_;
  LayoutPtr to_;
  QRectF fromBounds_;
  QPointF toOffset_;
  std::vector<ElementLook> elements_;  // where they are in the old layout
  double progress_ = 0;
};

}  // namespace ui
