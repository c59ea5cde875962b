#pragma once

#include "app/shared/screens/settings/ZVSettingBaseViewController.h"
#include "platform/ui/lists/TableView.h"

namespace settings {

/// A page that one table fills, with the page as its data source and delegate. Main thread.
class TablePage : public ZVSettingBaseViewController,
                  public ui::TableDataSource,
                  public ui::TableDelegate {
 public:
  void viewDidLoad() override;

 protected:
  TablePage(const QString& title, ui::TableStyle style);

  ui::TableView& tableView() const { return *tableView_; }
  template <class Cell>
  std::shared_ptr<Cell> dequeue() const {
    tableView_->registerCell<Cell>(typeid(Cell).name());
    return tableView_->dequeue<Cell>(typeid(Cell).name());
  }

  /// A row was tapped, and is deselected already.
  virtual void didTapRow(ui::IndexPath) {}

 private:
  void didSelectRowAtIndexPath(ui::TableView&, ui::IndexPath path) final;

  const std::shared_ptr<ui::TableView> tableView_;
};

}  // namespace settings
