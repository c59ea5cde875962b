#include "app/shared/share/menus/ZVShareActionViewController.h"

#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Theme.h"

namespace {

constexpr double kShareRowHeight = 110;
constexpr int kMaxItems = 500;

IconStrip::Style stripStyle() {
  return {.itemSize = {64, 95},
          .gap = (IconStrip::stripWidth() - 4 * 64 - 20) / 3,
          .insets = {10, 10, 10, 4},
          .iconFrame = {2, 10, 60, 60},
          .labelFrame = {0, 77, 64, 18},
          .labelColor = {96, 96, 96}};
}

void addLine(ui::View& panel, double y, double indent) {
  const auto line = panel.add(std::make_shared<ui::View>(
      QRectF(indent, y, panel.width() - 2 * indent, ui::Screen::main().pixel())));
  line->setResizing(ui::kFlexibleWidth);
  line->setBackgroundColor(ui::Theme::separator);
}

}  // namespace

double ZVShareActionViewController::buildPanel(ui::View& panel) {
  std::array<std::vector<IconStrip::Icon>, 2> rows;
  for (const ShareEntranceInfo& info : offeredEntrances()) {
    rows.at(info.leadsToApp() ? 0 : 1).push_back(iconOf(info, info.sheetCode));
  }
  double y = 0;
  for (const auto& icons : rows) {
    if (icons.empty()) continue;
    if (y > 0) addLine(panel, y, 15);
    panel.add(std::make_shared<IconStrip>(stripStyle(), panel.width(), y, kShareRowHeight))
        ->setIcons(icons);
    y += kShareRowHeight;
  }
  const auto cancel = addCancelButton(y, {25, 133, 243});
  cancel->setBackgroundColor(Qt::white);
  addLine(panel, y, 0);
  return cancel->frame().bottom();
}

void ZVShareActionViewController::didFirstAppear() {
  if (shareItems.size() <= kMaxItems) return;
  ZVMessageTip::tip("最多分享前500个文件");
  shareItems.resize(kMaxItems);
}
