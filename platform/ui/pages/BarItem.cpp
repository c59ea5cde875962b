#include "platform/ui/pages/BarItem.h"

#include <algorithm>

#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

namespace ui {

std::shared_ptr<BarItem> BarItem::text(const QString& title, Action action) {
  auto item = std::make_shared<BarItem>();
  item->title_ = title;
  item->action_ = std::move(action);
  return item;
}
std::shared_ptr<BarItem> BarItem::image(const Image& image, Action action) {
  auto item = std::make_shared<BarItem>();
  item->image_ = image;
  item->action_ = std::move(action);
  return item;
}
std::shared_ptr<BarItem> BarItem::custom(ViewPtr view) {
  auto item = std::make_shared<BarItem>();
  item->custom_ = std::move(view);
  return item;
}
std::shared_ptr<BarItem> BarItem::fixedSpace(double width) {
  auto item = std::make_shared<BarItem>();
  item->space_ = true;
  item->width_ = width;
  return item;
}
std::shared_ptr<BarItem> BarItem::flexibleSpace() {
  auto item = std::make_shared<BarItem>();
  item->space_ = item->flexible_ = true;
  return item;
}

void BarItem::setEnabled(bool enabled) {
  enabled_ = enabled;
  if (auto* control = dynamic_cast<Control*>(custom_.get())) control->setEnabled(enabled);
  refresh();
}

bool BarItem::isSelected() const {
  const auto* control = dynamic_cast<const Control*>(custom_.get());
  return control ? control->isSelected() : selected_;
}

void BarItem::setSelected(bool selected) {
  selected_ = selected;
  if (auto* control = dynamic_cast<Control*>(custom_.get())) control->setSelected(selected);
  refresh();
}

ViewPtr BarItem::view() {
  if (custom_ || space_) return custom_;
  if (!button_) {
    button_ = std::make_shared<Button>();
    button_->onTap(weakly([this](Control&) {
      if (const auto action = action_) action(*this);
    }));
    refresh();
  }
  return button_;
}

/// Pictures take the colour of the bar.
void BarItem::refresh() {
  if (!button_) return;
  button_->setFont(bold_ ? mediumFont(16) : systemFont(16));
  button_->setTitle(title_);
  if (!selectedTitle_.isNull()) button_->setTitle(selectedTitle_, ButtonState::selected);
  button_->imageView()->setTemplate(true);
  button_->setImage(image_);
  button_->setEnabled(enabled_);
  button_->setSelected(selected_);
  button_->setHitInsets(QMarginsF(-8, -8, -8, -8));
  if (tint_.isValid()) button_->setTintColor(tint_);
  // Navigation bars lay out from one further up.
  View* const row = button_->parent();
  if (row) row->setNeedsLayout();
  if (row && row->parent()) row->parent()->setNeedsLayout();
}

double BarItem::naturalWidth() {
  if (width_ != 0 || space_) return width_;
  if (custom_) return custom_->width() > 0 ? custom_->width() : custom_->sizeThatFits({}).width();
  return view()->sizeThatFits({}).width();
}

// --- Rows of items ---

double arrangeItems(const BarItems& items, const QRectF& area, double gap, bool fromRight) {
  double used = 0;
  int flexible = 0;
  for (const auto& item : items) {
    used += item->naturalWidth() + (item->isSpace() ? 0 : gap);
    flexible += item->isFlexible();
  }
  const double spare = std::max(area.width() - used + gap, 0.0);
  double x = fromRight ? area.right() : area.left();
  for (const auto& item : items) {
    const double width = item->isFlexible() ? spare / flexible : item->naturalWidth();
    if (fromRight) x -= width;
    if (const ViewPtr view = item->view()) {
      const bool custom = item->customView() != nullptr;
      const double height =
          custom && view->height() > 0 ? std::min(view->height(), area.height()) : area.height();
      view->setFrame(QRectF(x, area.center().y() - height / 2, width, height));
    }
    if (!fromRight) x += width;
    if (!item->isSpace()) x += fromRight ? -gap : gap;
  }
  return x;
}

}  // namespace ui
