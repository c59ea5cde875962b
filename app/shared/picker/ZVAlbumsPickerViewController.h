#pragma once

#include "app/services/local/ZVAssetsGroupInfo.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/pages/ViewController.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The phone's albums that are not empty; a tap opens the photo picker on one, which uploads into
/// `selectedDir`. Main thread.
class ZVAlbumsPickerViewController final : public ui::ViewController,
                                           public ui::TableDataSource,
                                           public ui::TableDelegate {
 public:
  explicit ZVAlbumsPickerViewController(ZelvarDirPtr selectedDir)
      : selectedDir_(std::move(selectedDir)) {
    setTitle("相簿");
  }

  void viewDidLoad() override;

 private:
  void loadData();

  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  void didSelectRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;

  const ZelvarDirPtr selectedDir_;
  ZVAssetsGroupInfoList albumsArray_;
  std::shared_ptr<ui::TableView> tableView_;
  platform::Observer observer_{this};
};
