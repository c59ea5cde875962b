#include "app/features/settings/TablePage.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/pages/NavigationItem.h"

namespace settings {

TablePage::TablePage(const QString& title, ui::TableStyle style)
    : tableView_(std::make_shared<ui::TableView>(style)) {
  setTitle(title);
  tableView_->setBackgroundColor(colors::settingsPage);
}

void TablePage::viewDidLoad() {
  ZVSettingBaseViewController::viewDidLoad();
  navigationItem()->setBackTitle("");
  tableView_->setFrame(view()->bounds());
  tableView_->setResizing(ui::kFills);
  tableView_->setDataSource(this);
  tableView_->setDelegate(this);
  view()->add(tableView_);
}

void TablePage::didSelectRowAtIndexPath(ui::TableView&, ui::IndexPath path) {
  tableView_->deselect(true);
  didTapRow(path);
}

}  // namespace settings
