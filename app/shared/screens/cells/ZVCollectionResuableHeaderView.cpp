#include "app/shared/screens/cells/ZVCollectionResuableHeaderView.h"

#include <algorithm>

#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ViewAnimation.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr double kMarkWidth = 34;
constexpr double kLineHeight = 24;

}  // namespace

ZVCollectionResuableHeaderView::ZVCollectionResuableHeaderView()
    : checkedButton_(
          contentView()->add(std::make_shared<ui::Button>(ui::Image::named("checkbox_off.png")))),
      textLabel_(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(15), Qt::black))) {
  setBackgroundColor(Qt::white);
  setClips(true);
  checkedButton_->setImage(ui::Image::named("checkbox_on.png"), ui::ButtonState::selected);
  checkedButton_->setAlignment(Qt::AlignRight);
  checkedButton_->setClips(true);
  checkedButton_->setHitInsets({0, -kLineHeight, 0, -kLineHeight});
  checkedButton_->onTap([this](ui::Control&) { sectionCheckBoxClick(); });
}

void ZVCollectionResuableHeaderView::setCurrentHeaderItem(const ListHeader& item) {
  currentHeaderItem_ = item;
  if (const auto* title = std::get_if<QString>(&item)) textLabel_->setText(*title);
}

void ZVCollectionResuableHeaderView::setEditing(bool editing, bool animated,
                                                ui::Finished completion) {
  editing_ = editing;
  if (editing) checkedButton_->setSelected(isSelected());
  setNeedsLayout();
  if (animated) {
    return ui::animate(
        0.25, [this] { layoutNow(); }, std::move(completion));
  }
  if (completion) completion(false);
}

void ZVCollectionResuableHeaderView::setSelected(bool selected, bool animated) {
  CollectionCell::setSelected(selected, animated);
  if (editing_) checkedButton_->setSelected(selected);
}

void ZVCollectionResuableHeaderView::nod() {
  animationWithType(*checkedButton_->imageView(), 2);
}

void ZVCollectionResuableHeaderView::sectionCheckBoxClick() {
  const auto self = ui::strong(this);
  if (const auto delegate = delegate_.lock()) {
    delegate->didSelectedWithSectionIndex(*this, sectionIndex(), !isSelected());
  }
}

void ZVCollectionResuableHeaderView::setShowSeparatorLine(bool shows) {
  if (!separatorLine_) {
    separatorLine_ = contentView()->add(std::make_shared<ui::View>());
    separatorLine_->setBackgroundColor(colors::listLine);
    setNeedsLayout();
  }
  separatorLine_->setHidden(!shows);
}

void ZVCollectionResuableHeaderView::prepareForReuse() {
  CollectionCell::prepareForReuse();
  textLabel_->setText(QString());
}

void ZVCollectionResuableHeaderView::layout() {
  CollectionCell::layout();
  const double markWidth = editing_ ? kMarkWidth : 0;
  checkedButton_->setFrame(
      QRectF(0, height() - checkedButtonBottomSpace_ - kLineHeight, markWidth, kLineHeight));
  const double left = markWidth + (editing_ ? 5 : 10);
  textLabel_->setFrame(
      QRectF(left, (height() - kLineHeight) / 2, std::max(width() - left, 0.0), kLineHeight));
  if (!separatorLine_) return;
  const double line = ui::Screen::main().pixel();
  separatorLine_->setFrame(QRectF(0, height() - line, width(), line));
}
