#pragma once

#include "app/shared/screens/TablePage.h"

namespace lock {

/// A settings page of a few rows that stand apart, each in a section of its own. Main thread.
class MenuPage : public TablePage {
 public:
  void viewDidLoad() override;

 protected:
  struct Row {
    QString text;
    std::function<void()> tapped{};
    /// In the place of the arrow.
    ui::ViewPtr accessory{};
  };

  explicit MenuPage(const QString& title);
  /// Asked once, when the view loads.
  virtual std::vector<Row> makeRows() = 0;

 private:
  int numberOfSections(ui::TableView&) override { return static_cast<int>(rows_.size()); }
  int numberOfRowsInSection(ui::TableView&, int) override { return 1; }
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  std::optional<double> heightForHeaderInSection(ui::TableView&, int section) override;
  std::optional<double> heightForFooterInSection(ui::TableView&, int) override { return 0.01; }
  void didTapRow(ui::IndexPath path) override;

  std::vector<Row> rows_;
};

}  // namespace lock
