#include "app/features/lock/MenuPage.h"

#include "app/shared/screens/settings/SettingsCells.h"

namespace lock {

MenuPage::MenuPage(const QString& title)
    : TablePage(title, ui::TableStyle::grouped, colors::formPage) {
  setReachesUnderBars(false);
}

void MenuPage::viewDidLoad() {
  rows_ = makeRows();
  TablePage::viewDidLoad();
}

ui::CellPtr MenuPage::cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) {
  const Row& row = rows_[path.section];
  auto cell = dequeue<ZVSettingTableViewCell>();
  cell->textLabel()->setText(row.text);
  row.accessory ? cell->setAccessoryView(row.accessory) : cell->showArrow();
  return cell;
}

std::optional<double> MenuPage::heightForHeaderInSection(ui::TableView&, int section) {
  return section == 0 ? 29.5 : 26;
}

void MenuPage::didTapRow(ui::IndexPath path) {
  if (const auto& tapped = rows_[path.section].tapped) tapped();
}

}  // namespace lock
