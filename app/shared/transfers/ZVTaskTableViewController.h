#pragma once

#include "app/services/tasks/records/ZVTaskInfo.h"
#include "app/shared/pager/ZVContainerDataSource.h"
#include "app/shared/screens/TablePage.h"
#include "app/shared/transfers/ZVClientParamERRCodeTip.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/MergingTrigger.h"

namespace transfers {
class SectionHeader;
}

/// The transfer list: what is under way, led by one row for the automatic backup, and what has
/// finished. It is rebuilt from the managers off the main thread, once for a burst of changes. Main
/// thread.
class ZVTaskTableViewController final : public TablePage, public ZVContainerDataSource {
 public:
  ZVTaskTableViewController() : TablePage("任务列表", ui::TableStyle::plain, Qt::white) {}

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;

 private:
  struct Lists {
    /// The oldest first.
    ZVTaskInfoList running;
    /// The newest first.
    ZVTaskInfoList finished;
    bool operator==(const Lists&) const = default;
  };
  enum Section { kRunning = 0, kFinished = 1 };

  int numberOfSections(ui::TableView&) override { return 2; }
  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  std::optional<double> heightForHeaderInSection(ui::TableView&, int section) override;
  ui::ViewPtr viewForHeaderInSection(ui::TableView&, int section) override;
  void didTapRow(ui::IndexPath path) override;
  std::optional<QString> actionTitleForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  void commitDeleteForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  int numberOfItemsInContainerViewController(ZVContainerViewController&) override;
  ListItem previewItemAtIndexPath(ZVContainerViewController&, ui::IndexPath path) override;

  void makeHeaders();
  void registerNotification();
  static Lists fetchLists();
  void show(const Lists& lists);
  void askForCloudFiles(int row);
  void updateHeaders();
  void refreshSummaryRow();
  /// With those that have failed, and those of the backup.
  qsizetype unfinishedCount() const;
  /// Null for the summary row.
  ZVTaskInfoPtr taskAt(ui::IndexPath path) const;
  bool hasRunningRows() const { return showsSummary_ || !lists_.running.empty(); }

  void pauseAndStartAction();
  void moreAction();
  void loadTipBar();
  /// Gives what it has told.
  std::optional<ZVClientERRinfo> closeTipBar();
  void openTipBarAction();

  Lists lists_;
  bool showsSummary_ = false;
  /// What the cloud has of the finished uploads, by task id; null until it has answered.
  QHash<QString, ZelvarFilePtr> cloudFiles_;
  /// What the open preview pages through; tasks that finish meanwhile don't shift it.
  ZVTaskInfoList previewed_;
  /// The task whose row was swiped open; by now another may stand at its index.
  ZVTaskInfoPtr swiped_;
  ui::ViewPtr emptyView_;
  std::shared_ptr<transfers::SectionHeader> runningHeader_;
  std::shared_ptr<transfers::SectionHeader> finishedHeader_;
  std::shared_ptr<ui::Button> pauseAndStarButton_;
  std::shared_ptr<ui::Button> clearnSuccessedButton_;
  std::optional<platform::MergingTrigger> reload_;
  std::optional<platform::MergingTrigger> summaryRefresh_;
  platform::Observer observer_{this};
};
