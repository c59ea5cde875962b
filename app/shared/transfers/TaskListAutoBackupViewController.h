#pragma once

#include "app/services/backup/engine/ZVBackupAssetItem.h"
#include "app/shared/pager/ZVContainerDataSource.h"
#include "app/shared/screens/TablePage.h"
#include "app/shared/transfers/TaskRows.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"

/// The automatic backup item by item: what the smart filter left out, what waits or has failed, and
/// what is done. Main thread.
class TaskListAutoBackupViewController final : public TablePage, public ZVContainerDataSource {
 public:
  TaskListAutoBackupViewController() : TablePage("自动备份", ui::TableStyle::plain, Qt::white) {}

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;

 private:
  struct Section {
    QString header;
    /// A null item is the row of the filtered photos.
    ZVBackupAssetItemList items;
  };

  int numberOfSections(ui::TableView&) override { return static_cast<int>(sections_.size()); }
  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  std::optional<double> heightForHeaderInSection(ui::TableView&, int) override { return 25; }
  ui::ViewPtr viewForHeaderInSection(ui::TableView&, int section) override;
  void didTapRow(ui::IndexPath path) override;
  int numberOfItemsInContainerViewController(ZVContainerViewController&) override;
  ListItem previewItemAtIndexPath(ZVContainerViewController&, ui::IndexPath path) override;

  /// The photo or video; once that has left the phone, its file in the cloud.
  ListItem shownItemOf(const ZVBackupAssetItem& item) const;
  /// Joins requests that come before the step has run.
  void plan(const std::string& name, double seconds,
            void (TaskListAutoBackupViewController::*step)());
  void processLoadTask();
  void refreshRunningRow();
  void updateEmptyView();

  std::vector<Section> sections_;
  transfers::FilteredCounts filtered_;
  ZVBackupAssetItemList currentPreviewItems_;
  /// The photos and videos in the cloud, by their id.
  QHash<QString, ZelvarFilePtr> cloudFiles_;
  ui::ViewPtr emptyView_;
  platform::DelayedCalls calls_;
  platform::Observer observer_{this};
};
