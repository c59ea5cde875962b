#include "app/share/menus/ZVShareActionViewController.h"

#include "app/views/ZVMessageTip.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Theme.h"

namespace {

constexpr double kRowHeight = 110;
constexpr int kMaxItems = 500;

IconStrip::Style stripStyle() {
  return {.itemSize = {64, 95},
          .gap = (IconStrip::stripWidth() - 4 * 64 - 20) / 3,
          .insets = {10, 10, 10, 4},
          .iconFrame = {2, 10, 60, 60},
          .labelFrame = {0, 77, 64, 18},
          .labelColor = {96, 96, 96}};
}

void addBand(ui::View& panel, const QRectF& frame, const QColor& color) {
  const auto band = panel.add(std::make_shared<ui::View>(frame));
  band->setResizing(ui::kFlexibleWidth);
  band->setBackgroundColor(color);
}

}  // namespace

double ZVShareActionViewController::buildPanel(ui::View& panel) {
  std::array<std::vector<IconStrip::Icon>, 2> rows;
  for (const ShareEntranceInfo& info : offeredEntrances()) {
    rows.at(info.leadsToApp() ? 0 : 1).push_back(iconOf(info, info.sheetCode));
  }
  double y = 0;
  for (const auto& icons : rows) {
    panel.add(std::make_shared<IconStrip>(stripStyle(), panel.width(), y, kRowHeight))
        ->setIcons(icons);
    y += kRowHeight;
  }
  addBand(panel, {15, kRowHeight, panel.width() - 30, ui::Screen::main().pixel()},
          ui::Theme::shared().separator);
  addBand(panel, {0, y, panel.width(), 5}, {154, 156, 159});
  return addCancelButton(y + 5, {25, 133, 243})->frame().bottom();
}

void ZVShareActionViewController::didFirstAppear() {
  if (shareItems.size() <= kMaxItems) return;
  ZVMessageTip::tip("最多分享前500个文件");
  shareItems.resize(kMaxItems);
}
