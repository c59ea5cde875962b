#pragma once

#include "app/shared/screens/TablePage.h"

/// Passes the app's download links on, by mail, text message or QR code. Main thread.
class InviteFriendsTableViewController final : public TablePage {
 public:
  InviteFriendsTableViewController();

 private:
  int numberOfSections(ui::TableView&) override { return 2; }
  int numberOfRowsInSection(ui::TableView&, int section) override;
  std::optional<double> heightForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  void didTapRow(ui::IndexPath path) override;
};
