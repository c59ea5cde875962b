#pragma once

#include "app/shared/views/Colors.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/pages/ViewController.h"

/// A page that one table fills, with the page as its data source and delegate. Main thread.
class TablePage : public ui::ViewController, public ui::TableDataSource, public ui::TableDelegate {
 public:
  void viewDidLoad() override;

 protected:
  explicit TablePage(const QString& title, ui::TableStyle style = ui::TableStyle::plain,
                     const QColor& background = colors::settingsPage);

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
