#include "platform/ui/lists/TableCell.h"

#include <algorithm>

#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Pictures.h"
#include "platform/ui/view/Theme.h"

namespace ui {

TableCell::TableCell(TableCellStyle style)
    : style_(style),
      text_(contentView()->add(std::make_shared<Label>())),
      detail_(contentView()->add(std::make_shared<Label>())),
      image_(contentView()->add(std::make_shared<ImageView>())) {
  setBackgroundColor(Qt::white);
  setClips(true);
  text_->setFont(systemFont(16));
  text_->setTextColor(Theme::text);
  detail_->setFont(systemFont(style == TableCellStyle::value ? 15 : 12));
  detail_->setTextColor(Theme::secondaryText);
  setShowsSelection(true);
}

void TableCell::setShowsSelection(bool shows) {
  if (!shows) return setSelectedBackground(nullptr);
  auto grey = std::make_shared<View>();
  grey->setBackgroundColor(Theme::pressed);
  setSelectedBackground(grey);
}

void TableCell::setAccessory(Accessory accessory) {
  if (accessory == Accessory::none) return setAccessoryView(nullptr);
  const bool arrow = accessory == Accessory::arrow;
  setAccessoryView(std::make_shared<ImageView>(arrow ? icon("chevron-right", 18, Theme::outline)
                                                     : icon("check", 20, tintColor(), 2.4)));
}

void TableCell::setAccessoryView(ViewPtr view) {
  if (accessory_) accessory_->removeFromParent();
  accessory_ = std::move(view);
  if (accessory_) contentView()->add(accessory_);
  setNeedsLayout();
}

void TableCell::layout() {
  const double left = deleteMark_ && !deleteMark_->isHidden() ? 38 : 0;
  contentView()->setFrame(QRectF(left - actionWidth_, 0, width() - left, height()));
  if (deleteMark_) deleteMark_->setFrame(QRectF(-actionWidth_, 0, 44, height()));
  if (action_)
    action_->setFrame(QRectF(width() - actionWidth_, 0, std::max(actionWidth_, 74.0), height()));

  const QRectF area = contentView()->bounds();
  double x = 15;
  double right = area.right() - 15;
  if (accessory_) {
    const QSizeF size =
        accessory_->size().isEmpty() ? accessory_->sizeThatFits({}) : accessory_->size();
    accessory_->setFrame(
        QRectF(QPointF(right - size.width(), (area.height() - size.height()) / 2), size));
    right -= size.width() + 8;
  }
  if (image_->image()) {
    const QSizeF size =
        image_->image().size().boundedTo(QSizeF(area.height() - 8, area.height() - 8));
    image_->setFrame(QRectF(QPointF(x, (area.height() - size.height()) / 2), size));
    x += size.width() + 12;
  }
  const QSizeF text = text_->sizeThatFits({});
  const QSizeF detail = detail_->sizeThatFits({});
  if (style_ == TableCellStyle::value) {
    const double room = std::max(right - x, 0.0);
    const double width = std::min(text.width(), std::max(room - 60, room * 0.6));
    const double rest = std::max(room - width - 10, 0.0);
    const double shown = std::min(detail.width(), rest);
    text_->setFrame(QRectF(x, 0, width, area.height()));
    detail_->setFrame(QRectF(right - shown, 0, shown, area.height()));
    return;
  }
  const bool two = style_ == TableCellStyle::subtitle && !detail_->text().isEmpty();
  const double gap = 2;
  const double height = text.height() + (two ? detail.height() + gap : 0);
  const double top = (area.height() - height) / 2;
  text_->setFrame(QRectF(x, top, std::max(right - x, 0.0), text.height()));
  detail_->setHidden(!two);
  detail_->setFrame(
      QRectF(x, top + text.height() + gap, std::max(right - x, 0.0), detail.height()));
}

void TableCell::paint(QPainter& painter, const QRectF& rect) {
  const auto* table = dynamic_cast<const TableView*>(parent());
  if (separatorInset_ < 0 || (table && !table->showsSeparators())) return;
  const IndexPath path = indexPath();
  const bool endsSection = table && path.item + 1 == table->numberOfItems(path.section);
  const double y = rect.bottom() - 0.5;
  drawHairline(painter, {endsSection ? 0 : separatorInset_, y}, {rect.right(), y},
               Theme::separator);
}

void TableCell::setAction(const QString& title, std::function<void()> run) {
  if (action_) action_->removeFromParent();
  action_ = std::make_shared<Button>(title, [run = std::move(run)](Control&) { run(); });
  action_->setTitleColor(Qt::white);
  action_->setBackgroundColor(Theme::destructive);
  insert(action_, 0);
  setNeedsLayout();
}

void TableCell::showAction(double width, bool animated) {
  const auto change = [&] {
    actionWidth_ = width;
    setNeedsLayout();
    layoutNow();
  };
  animated ? animate(0.25, change) : change();
}

void TableCell::showDeleteMark(bool shows, std::function<void()> tapped, bool animated) {
  if (!shows && !deleteMark_) return;
  if (!deleteMark_) {
    deleteMark_ = add(std::make_shared<Button>(icon("circle-x", 22, Theme::destructive)));
  }
  deleteMark_->offAll();
  deleteMark_->onTap([tapped = std::move(tapped)](Control&) { tapped(); });
  const auto change = [&] {
    deleteMark_->setHidden(!shows);
    setNeedsLayout();
    layoutNow();
  };
  animated ? animate(0.25, change) : change();
}

}  // namespace ui
