#pragma once

#include "app/services/local/ZVAssetsGroupInfo.h"
#include "app/shared/screens/TablePage.h"
#include "platform/foundation/NotificationCenter.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The phone's albums that are not empty; a tap opens the photo picker on one, which uploads into
/// `selectedDir`. Main thread.
class ZVAlbumsPickerViewController final : public TablePage {
 public:
  explicit ZVAlbumsPickerViewController(ZelvarDirPtr selectedDir);

  void viewDidLoad() override;

 private:
  void loadData();

  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  void didTapRow(ui::IndexPath path) override;

  const ZelvarDirPtr selectedDir_;
  ZVAssetsGroupInfoList albumsArray_;
  platform::Observer observer_{this};
};
