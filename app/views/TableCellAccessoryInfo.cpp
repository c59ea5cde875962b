#include "app/views/TableCellAccessoryInfo.h"

#include <algorithm>

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"

namespace {

constexpr int kTag = 871121;

}  // namespace

std::shared_ptr<ui::Label> accessoryInfoView(ui::TableCell& cell) {
  if (auto* label = dynamic_cast<ui::Label*>(cell.contentView()->findTag(kTag))) {
    return ui::strong(label);
  }
  const auto label = cell.contentView()->add(
      std::make_shared<ui::Label>(QString(), cell.detailLabel()->font(), ui::rgb(0xB7BFCB)));
  label->setTag(kTag);
  label->setResizing(ui::kFlexibleLeft | ui::kFlexibleTop | ui::kFlexibleBottom);
  return label;
}

void setAccessoryInfo(ui::TableCell& cell, const QString& text, double leftMargin) {
  const auto label = accessoryInfoView(cell);
  const QSizeF needed = ui::measure(text, label->font(), cell.width(), 1);
  const double width = std::min(needed.width() + 5, cell.width() - leftMargin);
  const ui::View& content = *cell.contentView();
  label->setFrame(QRectF(content.width() - width - 10, (content.height() - needed.height()) / 2,
                         width, needed.height()));
  label->setText(text);
}
