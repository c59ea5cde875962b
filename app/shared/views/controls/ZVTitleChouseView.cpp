#include "app/shared/views/controls/ZVTitleChouseView.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr double kRowHeight = 44;
constexpr double kSlideSeconds = 0.25;

}  // namespace

// --- Rows ---

ZVTCButton::ZVTCButton(ZVTCbjectPtr object)
    : obj(std::move(object)),
      iconImageView_(add(std::make_shared<ui::ImageView>(ui::Image::named("ic_check")))) {
  iconImageView_->setHidden(true);
  setTitle(obj->text);
  setTitleColor(Qt::black);
  setTitleColor(colors::link, ui::ButtonState::selected);
  setTitleColor(colors::lightGrey, ui::ButtonState::disabled);
  setEnabled(obj->enable);
  setSelected(obj->selected);
}

void ZVTCButton::setSelected(bool selected) {
  Button::setSelected(selected);
  iconImageView_->setHidden(!selected);
}

void ZVTCButton::layout() {
  Button::layout();
  const QRectF title = titleLabel()->frame();
  iconImageView_->setCenter({title.right() + 10 + iconImageView_->width() / 2, title.center().y()});
}

// --- The chooser ---

std::shared_ptr<ZVTitleChouseView> ZVTitleChouseView::showInViewController(ui::ViewController& page,
                                                                           Groups dataList) {
  auto view = std::make_shared<ZVTitleChouseView>(page, std::move(dataList));
  view->showInVC(page);
  return view;
}

ZVTitleChouseView::ZVTitleChouseView(ui::ViewController& page, Groups dataList)
    : View(page.view()->bounds()),
      listItems_(std::move(dataList)),
      contentView_(add(std::make_shared<View>())),
      page_(&page) {
  setBackgroundColor(QColor::fromRgbF(0, 0, 0, 0.2f));
  contentView_->setBackgroundColor(Qt::white);
  contentView_->setFrame(QRectF(0, page.topGuideLength(), width(), 0));
  double y = 0;
  for (size_t section = 0; section < listItems_.size(); ++section) {
    const auto& group = listItems_[section];
    for (const ZVTCbjectPtr& object : group) {
      object->section = static_cast<int64_t>(section);
      y = addRow(object, y);
      if (listItems_.size() == 1 && object != group.back()) y = addSeparator(y);
    }
    if (section + 1 < listItems_.size()) y = addSeparator(y);
  }
  contentView_->setFrame(QRectF(0, page.topGuideLength(), width(), y));
}

double ZVTitleChouseView::addRow(const ZVTCbjectPtr& object, double y) {
  const auto button = contentView_->add(std::make_shared<ZVTCButton>(object));
  button->setFrame(QRectF(0, y, width(), kRowHeight));
  button->onTap(
      weakly([this](ui::Control& sender) { itemButtonAction(static_cast<ZVTCButton*>(&sender)); }));
  object->button = button;
  return y + kRowHeight;
}

double ZVTitleChouseView::addSeparator(double y) {
  const double pixel = ui::Screen::main().pixel();
  const auto line = contentView_->add(std::make_shared<View>(QRectF(0, y, width(), pixel)));
  line->setBackgroundColor(colors::hairline);
  return y + pixel;
}

void ZVTitleChouseView::showInVC(ui::ViewController& page) {
  page.view()->add(ui::strong(this));
  ui::withoutAnimation([this] { setRaised(true); });
  ui::animate(kSlideSeconds, [this] { setRaised(false); });
}

/// Raised, the panel hides under the navigation bar.
void ZVTitleChouseView::setRaised(bool raised) {
  contentView_->setTransform(QTransform::fromTranslate(0, raised ? -contentView_->height() : 0));
}

void ZVTitleChouseView::itemButtonAction(ZVTCButton* sender) {
  if (isClosing_) return;
  const auto self = ui::strong(this);
  if (sender && !sender->isSelected()) {
    for (const ZVTCbjectPtr& other : listItems_[static_cast<size_t>(sender->obj->section)]) {
      if (const auto button = other->button.lock()) button->setSelected(false);
    }
    sender->setSelected(true);
  }
  const auto page = page_.lock();
  if (auto* delegate = dynamic_cast<ZVTitleChouseViewDelegate*>(page.get())) {
    delegate->willDismissWithSelectedObject(*this, sender ? sender->obj : nullptr);
  }
  clouse();
}

void ZVTitleChouseView::clouseWithAnimted(bool animated) {
  if (!animated) return removeFromParent();
  if (std::exchange(isClosing_, true)) return;
  ui::animate(
      kSlideSeconds, [this] { setRaised(true); }, weakly([this](bool) { removeFromParent(); }));
}
