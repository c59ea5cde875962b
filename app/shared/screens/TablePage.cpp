#include "app/shared/screens/TablePage.h"

#include "platform/ui/pages/NavigationItem.h"

TablePage::TablePage(const QString& title, ui::TableStyle style, const QColor& background)
    : tableView_(std::make_shared<ui::TableView>(style)) {
  setTitle(title);
  setHidesBottomBarWhenPushed(true);
  navigationItem()->setBackTitle("");
  tableView_->setBackgroundColor(background);
}

void TablePage::viewDidLoad() {
  view()->setBackgroundColor(tableView_->backgroundColor());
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
