#include "app/shared/views/controls/TableCellAccessoryInfo.h"

#include "app/shared/views/Colors.h"

namespace {

constexpr int kTag = 871121;
constexpr double kRightMargin = 10;

}  // namespace

std::shared_ptr<ui::Label> accessoryInfoView(ui::TableCell& cell) {
  if (auto* label = dynamic_cast<ui::Label*>(cell.contentView()->findTag(kTag))) {
    return ui::strong(label);
  }
  const auto label = cell.contentView()->add(
      std::make_shared<ui::Label>(QString(), cell.detailLabel()->font(), colors::faint));
  label->setTag(kTag);
  label->setAlignment(Qt::AlignRight);
  label->setResizing(ui::kFills);
  return label;
}

void setAccessoryInfo(ui::TableCell& cell, const QString& text, double leftMargin) {
  const auto label = accessoryInfoView(cell);
  // A cell that is set up may have no size yet: the label grows with it.
  label->setFrame(cell.contentView()->bounds().adjusted(leftMargin, 0, -kRightMargin, 0));
  label->setText(text);
}
