#pragma once

#include "app/features/sharedfolders/FormViewController.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Follows the page that has created a shared folder, and offers to invite friends. The folder's
/// own page then takes the place of both. Main thread.
class ZVInviteFriendsViewController final : public FormViewController {
 public:
  explicit ZVInviteFriendsViewController(ZelvarDirPtr rootDir)
      : FormViewController("新建共享目录"), rootDir_(std::move(rootDir)) {}

  void viewDidLoad() override;
  bool mayGoBack() override { return false; }

 private:
  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  void didTapRow(ui::IndexPath path) override;
  void finish();

  const ZelvarDirPtr rootDir_;
};
