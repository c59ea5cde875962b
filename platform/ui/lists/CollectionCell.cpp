#include "platform/ui/lists/CollectionCell.h"

#include <QStringList>

#include "platform/ui/motion/Animate.h"

namespace ui {
namespace {

QStringList textsIn(const View& view) {
  if (view.isHidden()) return {};
  QStringList texts;
  if (const QString own = view.shownText(); !own.isEmpty()) texts << own;
  for (const ViewPtr& child : view.children()) texts << textsIn(*child);
  return texts;
}

}  // namespace

CollectionCell::CollectionCell() : content_(add(std::make_shared<View>())) {}

void CollectionCell::setSelected(bool selected, bool animated) {
  if (selected == selected_) return;
  selected_ = selected;
  lookChanged(animated);
}

void CollectionCell::setHighlighted(bool highlighted, bool animated) {
  if (highlighted == highlighted_) return;
  highlighted_ = highlighted;
  lookChanged(animated);
}

void CollectionCell::setSelectedBackground(ViewPtr view) {
  if (selectedBackground_) selectedBackground_->removeFromParent();
  selectedBackground_ = std::move(view);
  if (!selectedBackground_) return;
  selectedBackground_->setFrame(bounds());
  selectedBackground_->setResizing(kFills);
  insert(selectedBackground_, 0);
  selectedBackground_->setAlpha(selected_ || highlighted_ ? 1 : 0);
}

void CollectionCell::lookChanged(bool animated) {
  if (!selectedBackground_) return;
  const double alpha = selected_ || highlighted_ ? 1 : 0;
  if (animated && alpha == 0) {
    animate(0.3, [&] { selectedBackground_->setAlpha(alpha); });
  } else {
    selectedBackground_->setAlpha(alpha);
  }
}

size_t CollectionCell::itemHash() const {
  const QStringList texts = textsIn(*content_);
  return texts.isEmpty() ? 0 : qHash(texts);
}

void CollectionCell::layout() {
  content_->setFrame(bounds());
}

}  // namespace ui
