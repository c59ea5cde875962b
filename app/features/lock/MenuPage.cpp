#include "app/features/lock/MenuPage.h"

#include "app/shared/screens/settings/SettingsCells.h"
#include "platform/ui/pages/NavigationItem.h"

namespace lock {
namespace {

constexpr auto kCell = "SepratePasswordTableViewNormalCellIndentifier";

}  // namespace

MenuPage::MenuPage(const QString& title) {
  setTitle(title);
  setReachesUnderBars(false);
  navigationItem()->setBackTitle("");
}

void MenuPage::viewDidLoad() {
  ZVSettingBaseViewController::viewDidLoad();
  rows_ = makeRows();
  const auto table = addGroupedTable(*this);
  table->registerCell<ZVSettingTableViewCell>(kCell);
  table->setDataSource(this);
  table->setDelegate(this);
}

ui::CellPtr MenuPage::cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  const Row& row = rows_[path.section];
  auto cell = table.dequeue<ZVSettingTableViewCell>(kCell);
  cell->textLabel()->setText(row.text);
  row.accessory ? cell->setAccessoryView(row.accessory) : cell->showArrow();
  return cell;
}

std::optional<double> MenuPage::heightForHeaderInSection(ui::TableView&, int section) {
  return section == 0 ? 29.5 : 26;
}

void MenuPage::didSelectRowAtIndexPath(ui::TableView&, ui::IndexPath path) {
  if (const auto& tapped = rows_[path.section].tapped) tapped();
}

}  // namespace lock
