#pragma once

#include "app/features/settings/rows/ZVSettingSectionItem.h"
#include "app/shared/screens/TablePage.h"
#include "platform/foundation/NotificationCenter.h"

/// The list of settings: rows that open a page, and those that clear the cache, reset the app or
/// sign out after a confirmation. Main thread.
class SettingsTableViewController final : public TablePage {
 public:
  SettingsTableViewController();

  void viewDidLoad() override;

 private:
  int numberOfSections(ui::TableView&) override;
  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  void didTapRow(ui::IndexPath path) override;

  const ZVSettingItem& itemAt(ui::IndexPath path) const;

  const std::vector<ZVSettingSectionItem> sectionItems_;
  platform::Observer observer_{this};
};
