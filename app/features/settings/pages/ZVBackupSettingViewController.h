#pragma once

#include "app/features/settings/rows/ZVSettingListCell.h"
#include "app/features/settings/rows/ZVSettingSectionItem.h"
#include "app/shared/screens/TablePage.h"
#include "platform/foundation/queues/Timer.h"

/// What the automatic backup takes, and when. Each choice is stored at once. Main thread.
class ZVBackupSettingViewController final : public TablePage, public ZVSettingListCellDelegate {
 public:
  ZVBackupSettingViewController();

  void viewDidLoad() override;

 private:
  /// Reads the settings, and dims the rows that have no effect with them.
  void buildRows();
  ZVBackupSettingItem& itemAt(ui::IndexPath path) const;

  void settingListCellDidPressed(ZVSettingListCell& cell) override;
  int numberOfSections(ui::TableView&) override;
  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  ui::ViewPtr viewForHeaderInSection(ui::TableView&, int section) override;
  std::optional<double> heightForHeaderInSection(ui::TableView&, int) override;

  std::vector<ZVSettingSectionItem> settingSectionItems_;
  platform::Timer reloadTimer_;
};
