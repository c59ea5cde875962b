#include "platform/ui/lists/TransitionLayout.h"

#include <algorithm>
#include <set>

#include "platform/ui/lists/CollectionView.h"

namespace ui {

TransitionLayout::TransitionLayout(LayoutPtr from, LayoutPtr to, const QRectF& fromBounds,
                                   QPointF toOffset)
    : from_(std::move(from)), to_(std::move(to)), fromBounds_(fromBounds), toOffset_(toOffset) {
  std::set<std::pair<ElementKind, IndexPath>> known;
  for (const ElementLook& look : from_->elementsIn(fromBounds_)) {
    known.emplace(look.kind, look.path);
    elements_.push_back(look);
  }
  for (const ElementLook& look : to_->elementsIn(QRectF(toOffset_, fromBounds_.size()))) {
    if (!known.emplace(look.kind, look.path).second) continue;
    if (const auto old = from_->element(look.kind, look.path)) elements_.push_back(*old);
  }
}

void TransitionLayout::setProgress(double progress) {
  progress_ = std::clamp(progress, 0.0, 1.0);
  invalidate();
}

std::vector<ElementLook> TransitionLayout::elementsIn(const QRectF&) const {
  std::vector<ElementLook> looks;
  for (const ElementLook& old : elements_) {
    if (const auto look = element(old.kind, old.path)) looks.push_back(*look);
  }
  return looks;
}

/// The old offset stays in force, so the new places are moved by what will change of it.
std::optional<ElementLook> TransitionLayout::element(ElementKind kind, IndexPath path) const {
  const auto from = from_->element(kind, path);
  const auto to = to_->element(kind, path);
  if (!from || !to) return from ? from : to;
  const QRectF end = to->frame.translated(fromBounds_.topLeft() - toOffset_);
  const auto mix = [this](double a, double b) { return a + (b - a) * progress_; };
  ElementLook look = *from;
  look.frame =
      QRectF(mix(from->frame.x(), end.x()), mix(from->frame.y(), end.y()),
             mix(from->frame.width(), end.width()), mix(from->frame.height(), end.height()));
  return look;
}

}  // namespace ui
