#include "app/features/settings/debug/DebugPage.h"

#include "app/shared/screens/settings/SettingsCells.h"
#include "platform/ui/pages/NavigationController.h"

namespace settings {

void DebugPage::reload() {
  entries_ = menus();
  tableView().reload();
}

void DebugPage::goBack() {
  if (ui::NavigationController* const stack = navigationController()) stack->pop(true);
}

int DebugPage::numberOfRowsInSection(ui::TableView&, int) {
  return static_cast<int>(entries_.size());
}

ui::CellPtr DebugPage::cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) {
  const Entry& entry = entries_[path.item];
  const auto cell = dequeue<SettingsBaseTableViewCell>();
  cell->textLabel()->setText(entry.title);
  cell->textLabel()->setTruncation(ui::Truncation::start);  // paths differ at their ends
  cell->setAccessory(entry.isChecked ? ui::Accessory::check : ui::Accessory::none);
  return cell;
}

void DebugPage::didTapRow(ui::IndexPath path) {
  if (const auto action = entries_[path.item].action) action();
  reload();
}

}  // namespace settings
