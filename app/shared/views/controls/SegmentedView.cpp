#include "app/shared/views/controls/SegmentedView.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

using ui::Button;

namespace {

constexpr double kIndicatorMargin = 9;  // by which the bar is shorter than its title's room

}  // namespace

SegmentedView::SegmentedView(const QRectF& frame)
    : ScrollView(frame),
      hairline_(add(std::make_shared<View>())),
      indicator_(add(std::make_shared<View>())),
      tFont_(ui::systemFont(14)),
      textColor_(colors::caption),
      selectedTextColor_(colors::link) {
  setBackgroundColor(Qt::white);
  setShowsIndicators(false);
  hairline_->setBackgroundColor(colors::hairline);
  indicator_->setBackgroundColor(selectedTextColor_);
  for (const auto& line : {hairline_, indicator_}) line->setTakesTouches(false);
}

Button* SegmentedView::button(int index) const {
  const bool exists = index >= 0 && index < static_cast<int>(buttons_.size());
  return exists ? buttons_[static_cast<size_t>(index)].get() : nullptr;
}

void SegmentedView::setSectionTitles(const QStringList& titles) {
  for (const auto& button : buttons_) button->removeFromParent();
  buttons_.clear();
  sectionTitles_ = titles;
  for (int i = 0; i < titles.size(); ++i) {
    auto button = std::make_shared<Button>(titles[i]);
    button->setFont(tFont_);
    button->onTap(weakly([this, i](ui::Control&) { cellPress(i); }));
    insertBelow(button, hairline_.get());
    buttons_.push_back(std::move(button));
  }
  colorTitles();
  setNeedsLayout();
  layoutNow();
}

void SegmentedView::layout() {
  const double pixel = ui::Screen::main().pixel();
  if (!buttons_.empty()) {
    const auto count = static_cast<double>(buttons_.size());
    const double each = (width() - inset().left() - inset().right()) / count;
    for (size_t i = 0; i < buttons_.size(); ++i) {
      buttons_[i]->setFrame(
          QRectF(static_cast<double>(i) * each, 0, each, height() - indicatorHeight_));
    }
    setContentSize({count * each, height()});
  }
  hairline_->setFrame(QRectF(0, height() - pixel, std::max(width(), contentSize().width()), pixel));
  indicator_->setFrame(frameForSectionIndicator());
}

QRectF SegmentedView::frameForSectionIndicator() const {
  const Button* selected = button(selectedIndex_);
  if (!selected) return {};
  const QRectF frame = selected->frame();
  return {frame.x() + kIndicatorMargin, height() - indicatorHeight_,
          frame.width() - 2 * kIndicatorMargin, indicatorHeight_};
}

// --- Selection ---

void SegmentedView::cellPress(int index) {
  if (index != selectedIndex_) setSelectedIndex(index, true);
}

void SegmentedView::setSelectedIndex(int index, bool animated) {
  const int before = std::exchange(selectedIndex_, index);
  colorTitles();
  showNeighbourOf(before);
  if (!animated) {
    ui::withoutAnimation([this] { indicator_->setFrame(frameForSectionIndicator()); });
    return tell();
  }
  ui::animate(
      0.15, [this] { indicator_->setFrame(frameForSectionIndicator()); },
      weakly([this](bool finished) {
        if (finished) tell();
      }));
}

void SegmentedView::tell() {
  const auto action = action_;
  if (action && parent()) action(*this);
}

/// Of the titles further on in the direction of the change, so that the user sees what follows.
void SegmentedView::showNeighbourOf(int before) {
  if (selectedIndex_ == before) return;
  const int step = selectedIndex_ < before ? -1 : 1;
  Button* shown = button(selectedIndex_ + 2 * step);
  if (!shown) shown = button(selectedIndex_ + step);
  if (!shown) shown = button(selectedIndex_);
  if (!shown) return;
  calls_.cancel("scroll");
  calls_.later("scroll", 0.25, [this, shown = ui::Weak<Button>(shown)] {
    if (const auto button = shown.lock()) scrollToRect(button->frame(), true);
  });
}

// --- Look ---

void SegmentedView::colorTitles() {
  for (const auto& each : buttons_) {
    const bool isSelected = each.get() == button(selectedIndex_);
    each->setTitleColor(isSelected ? selectedTextColor_ : textColor_);
  }
}

void SegmentedView::setTFont(const QFont& font) {
  tFont_ = font;
  for (const auto& button : buttons_) button->setFont(font);
}
void SegmentedView::setText_color(const QColor& color) {
  textColor_ = color;
  colorTitles();
}
void SegmentedView::setSelectedTextColor(const QColor& color) {
  selectedTextColor_ = color;
  colorTitles();
}
void SegmentedView::setSelectionIndicatorColor(const QColor& color) {
  indicator_->setBackgroundColor(color);
}
