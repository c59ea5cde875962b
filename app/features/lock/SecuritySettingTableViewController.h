#pragma once

#include "app/shared/screens/TablePage.h"
#include "platform/foundation/NotificationCenter.h"

/// The list "安全与隐私": whether the screen lock and the separate password are on, and the way to
/// their pages. It confirms what those have done when it comes back into view. Main thread.
class SecuritySettingTableViewController final : public TablePage {
 public:
  SecuritySettingTableViewController() : TablePage("安全与隐私", ui::TableStyle::grouped) {}

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;

 private:
  int numberOfSections(ui::TableView&) override { return sectionCount_; }
  int numberOfRowsInSection(ui::TableView&, int) override { return 1; }
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  std::optional<double> heightForFooterInSection(ui::TableView&, int) override { return 50; }
  ui::ViewPtr viewForFooterInSection(ui::TableView& table, int section) override;
  void didTapRow(ui::IndexPath path) override;

  void didChange(const QString& tip);
  void dealTips();

  int sectionCount_ = 0;
  /// The toast that waits for the next appearance; null for none.
  QString tipsDescription_;
  platform::Observer observer_{this};
};
