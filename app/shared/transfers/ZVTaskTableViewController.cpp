#include "app/shared/transfers/ZVTaskTableViewController.h"

#include <ranges>

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/services/account/TrustedLinks.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/transfers/ErrorTipBar.h"
#include "app/shared/transfers/SectionHeader.h"
#include "app/shared/transfers/TaskActions.h"
#include "app/shared/transfers/TaskListAutoBackupViewController.h"
#include "app/shared/transfers/TaskRows.h"
#include "app/shared/transfers/ZVTaskTableViewCell.h"
#include "app/shared/transfers/taskListBarWebViewController.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/Question.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

using BackupStatus = ZVAlbumBackupManager::Status;
using Merge = platform::MergingTrigger::Merge;

constexpr int kAskedTogether = 100;
constexpr double kRowHeight = 55;
constexpr double kHeaderHeight = 40;
constexpr double kEmptyViewCenter = 245;
const std::string kTaskCell = "cell_1";

/// An action on many tasks that the user confirms first.
struct BulkAction {
  const char* question;
  const char* logLine;
  int statistic;
  void (*run)();
  const char* done;
  bool startsTasks = false;
};
constexpr BulkAction kClearFinished{"确定清空已完成的任务", "清空已完成的上传下载任务", 34011,
                                    transfers::clearFinished, "完成任务已清空"};
constexpr BulkAction kRetryFailed{"确定重试已失败的任务", "重试失败的上传下载任务", 34012,
                                  transfers::retryFailed, "失败任务已开始重试",     true};
constexpr BulkAction kClearFailed{"确定清空已失败的任务", "清空失败的上传下载任务", 34013,
                                  transfers::clearFailed, "失败任务已清空"};

/// On a cellular network the user is asked before tasks start, and a toast would cover the
/// question.
void tellDone(const char* text, bool startsTasks) {
  if (!startsTasks || !CloudNetworkUtils::is3G()) ZVMessageTip::success(text);
}

void confirm(const BulkAction& action) {
  platform::logDebug(kModuleUI, action.logLine);
  reportTouch(action.statistic);
  ui::Question{.message = action.question}.ask([action] {
    action.run();
    tellDone(action.done, action.startsTasks);
  });
}

std::shared_ptr<ui::Button> headerButton(const QString& title, ui::Control::Handler tapped) {
  const auto button = std::make_shared<ui::Button>(title, std::move(tapped));
  button->setFont(ui::systemFont(13));
  button->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  button->setContentInsets({0, 0, 15, 0});
  button->setTitleColor(colors::link);
  button->setTitleColor(colors::detail, ui::ButtonState::highlighted);
  return button;
}

/// Each key is read once: the records are live, and may change during the sort.
template <class Key>
void sortBy(ZVTaskInfoList& tasks, Key key) {
  std::vector<std::pair<double, ZVTaskInfoPtr>> keyed;
  for (ZVTaskInfoPtr& task : tasks) keyed.emplace_back(key(*task), std::move(task));
  std::ranges::stable_sort(keyed, {}, [](const auto& entry) { return entry.first; });
  for (size_t i = 0; i < tasks.size(); ++i) tasks[i] = std::move(keyed[i].second);
}

bool hasFailed(const ZVTaskInfoPtr& task) {
  return task->status() == ZVTaskStatus::failed;
}

bool isStopped(const ZVTaskInfoPtr& task) {
  return task->status() == ZVTaskStatus::paused || hasFailed(task);
}

}  // namespace

void ZVTaskTableViewController::viewDidLoad() {
  TablePage::viewDidLoad();
  reportTouch(34008);
  navigationItem()->setRightItem(ui::BarItem::image(
      ui::Image::named("navbar_ic_more_cd.png"), weakly([this](ui::BarItem&) { moreAction(); })));
  tableView().setRowHeight(kRowHeight);
  tableView().registerCell<ZVTaskTableViewCell>(kTaskCell);
  emptyView_ = tableView().add(ZVEmptyView::initWithEmptyImage(
      ui::Image::named("img_boost_emptyfolder.png"), "没有传输任务", {}));
  emptyView_->setCenter({view()->width() / 2, kEmptyViewCenter});
  emptyView_->setResizing(ui::kFlexibleWidth);
  emptyView_->setHidden(true);
  makeHeaders();

  const auto install = platform::onMain(weakly([this](const Lists& lists) { show(lists); }));
  reload_.emplace(platform::Queue("TaskReloadDataQueue"), Merge::bitOr,
                  [install](uint64_t) { install(fetchLists()); });
  summaryRefresh_.emplace(platform::Queue::main(), Merge::add,
                          weakly([this](uint64_t) { refreshSummaryRow(); }));
  registerNotification();
  ZVClientParamERRCodeTip::sharedInstance()->loadErrorInfo();
  loadTipBar();
}

void ZVTaskTableViewController::viewWillAppear(bool) {
  reload_->merge();
}

void ZVTaskTableViewController::makeHeaders() {
  pauseAndStarButton_ =
      headerButton("暂停", weakly([this](ui::Control&) { pauseAndStartAction(); }));
  pauseAndStarButton_->setTitle("继续", ui::ButtonState::selected);
  pauseAndStarButton_->setTitle("继续", ui::ButtonState::selectedHighlighted);
  runningHeader_ = std::make_shared<transfers::SectionHeader>();
  runningHeader_->setButton(pauseAndStarButton_);
  clearnSuccessedButton_ = headerButton("清空", [](ui::Control&) { confirm(kClearFinished); });
  finishedHeader_ = std::make_shared<transfers::SectionHeader>();
  finishedHeader_->setButton(clearnSuccessedButton_);
}

void ZVTaskTableViewController::registerNotification() {
  for (const QString& name :
       {kCloudTaskListChangedNotification, kCloudTaskStatusChangedNotification,
        ZVAlbumBackupStatusDidChangedNotification}) {
    observer_.observe(name, [this](const platform::Notification&) { reload_->merge(); });
  }
  for (const QString& name :
       {ZVAlbumBackupDidStartedNotification, ZVAlbumBackupDidFinishedNotification,
        ZVAlbumBackupDidChangedNotification, ZVAlbumBackupDidFailedNotification,
        kCloudNetworkStatusChange}) {
    observer_.observe(name, [this](const platform::Notification&) { summaryRefresh_->merge(); });
  }
  observer_.observe(kCloudTaskStatusChangedNotification,
                    [this](const platform::Notification& note) {
                      if (ZVClientParamERRCodeTip::sharedInstance()->checkTask(note)) loadTipBar();
                    });
}

ZVTaskTableViewController::Lists ZVTaskTableViewController::fetchLists() {
  Lists lists;
  const std::shared_ptr<ZVTaskManager> managers[] = {ZVUploadManager::sharedInstance(),
                                                     ZVDownloadManager::sharedInstance()};
  for (const auto& manager : managers) {
    // In one turn of its queue, or a task that finishes in between would be listed twice.
    manager->taskQueue().sync([&] {
      std::ranges::move(manager->processList(), std::back_inserter(lists.running));
      std::ranges::move(manager->finishList(), std::back_inserter(lists.finished));
    });
  }
  sortBy(lists.running, [](const ZVTaskInfo& task) { return task.task_ctime(); });
  sortBy(lists.finished,
         [](const ZVTaskInfo& task) { return -static_cast<double>(task.successTimeMs()); });
  return lists;
}

void ZVTaskTableViewController::show(const Lists& lists) {
  // A reload would close a row that is swiped open, before the user has found its button.
  if (tableView().hasOpenAction()) {
    platform::Queue::main().after(0.5, weakly([this] { reload_->merge(); }));
    return;
  }
  // The cells follow their tasks by themselves.
  const bool showsSummary = ZVAlbumBackupManager::enableAutoBackup();
  if (lists != lists_ || showsSummary != showsSummary_) {
    lists_ = lists;
    showsSummary_ = showsSummary;
    tableView().reload();
    if (!tableView().headerView()) loadTipBar();
  }
  if (unfinishedCount() == 0) closeTipBar();  // what it tells about has been sent after all
  emptyView_->setHidden(hasRunningRows() || !lists_.finished.empty());
  refreshSummaryRow();
}

/// The cloud numbers a file whose name its folder has already, and puts it into the root when that
/// folder has gone meanwhile, and does not say so by itself.
/// Thousands may have finished, so only a shown row asks, along with those around it.
void ZVTaskTableViewController::askForCloudFiles(int row) {
  const int first = row / kAskedTogether * kAskedTogether;
  QMultiHash<QString, ZVUploadTaskInfoPtr> uploads;
  ZelvarFileList files;
  for (const ZVTaskInfoPtr& task :
       lists_.finished | std::views::drop(first) | std::views::take(kAskedTogether)) {
    const ZelvarFilePtr file = task->file();
    const auto upload = std::dynamic_pointer_cast<ZVUploadTaskInfo>(task);
    if (!file || !upload || cloudFiles_.contains(task->taskId())) continue;
    cloudFiles_.insert(task->taskId(), nullptr);
    uploads.insert(file->fid(), upload);
    files << file;
  }
  if (files.isEmpty()) return;
  const auto answered = [this, uploads](const ZelvarFileList& found, const platform::Error& error) {
    if (error) {
      for (const ZVUploadTaskInfoPtr& task : uploads) cloudFiles_.remove(task->taskId());
      return;
    }
    const ZelvarDirPtr root = rootZelvarDir();
    for (const ZelvarFilePtr& file : found) {
      for (const ZVUploadTaskInfoPtr& task : uploads.values(file->fid())) {
        // The cloud leaves it out until it has read a long film.
        if (file->sha().isEmpty()) file->setSha(task->file()->sha());
        cloudFiles_.insert(task->taskId(), file);
        QString path = task->dirPath();
        if (path.isNull()) path = file->pdirName();  // the cache had not heard of the folder
        if (root && file->pdirkey() == root->dirkey()) path = root->name();
        if (task->fileName() == file->name() && task->dirPath() == path) continue;
        task->setFileName(file->name());
        task->setDirPath(path);
        task->postProgress();  // its cell shows it anew
      }
    }
  };
  base::shared<ZelvarSDK>()->fetchFileInfo(files, platform::onMain(weakly(answered)));
}

qsizetype ZVTaskTableViewController::unfinishedCount() const {
  const qsizetype tasks = std::ssize(lists_.running);
  if (!showsSummary_) return tasks;
  const auto& backup = ZVAlbumBackupManager::sharedInstance();
  return tasks + backup->backupAssetItems().size() + backup->failedAssetItems().size();
}

void ZVTaskTableViewController::updateHeaders() {
  const BackupStatus status = ZVAlbumBackupManager::sharedInstance()->getStatus();
  const bool isAutoBackupStop =
      !showsSummary_ || status == BackupStatus::paused || status == BackupStatus::finished;
  pauseAndStarButton_->setSelected(isAutoBackupStop &&
                                   std::ranges::all_of(lists_.running, isStopped));

  const qsizetype running = unfinishedCount();
  // A paused backup with nothing queued is continued by its own row.
  pauseAndStarButton_->setHidden(running == 0);
  runningHeader_->setText(running > 0                     ? QString("进行中(%1)").arg(running)
                          : transfers::isBackupComplete() ? "自动备份已完成"
                                                          : "等待备份中...");
  const size_t finished = lists_.finished.size();
  clearnSuccessedButton_->setHidden(finished == 0);
  finishedHeader_->setText(finished > 0 ? QString("已完成(%1)").arg(finished) : "已完成");
}

void ZVTaskTableViewController::refreshSummaryRow() {
  updateHeaders();
  const auto cell =
      std::dynamic_pointer_cast<ZVTaskTableViewCell>(tableView().cellAt({kRunning, 0}));
  if (showsSummary_ && cell) cell->showBackupSummary();
}

ZVTaskInfoPtr ZVTaskTableViewController::taskAt(ui::IndexPath path) const {
  const bool isRunning = path.section == kRunning;
  const ZVTaskInfoList& tasks = isRunning ? lists_.running : lists_.finished;
  const int index = path.item - (isRunning && showsSummary_);
  return index >= 0 && index < std::ssize(tasks) ? tasks[index] : nullptr;
}

int ZVTaskTableViewController::numberOfRowsInSection(ui::TableView&, int section) {
  return static_cast<int>(section == kRunning ? lists_.running.size() + showsSummary_
                                              : lists_.finished.size());
}

ui::CellPtr ZVTaskTableViewController::cellForRowAtIndexPath(ui::TableView& table,
                                                             ui::IndexPath path) {
  const auto cell = table.dequeue<ZVTaskTableViewCell>(kTaskCell);
  if (const ZVTaskInfoPtr task = taskAt(path)) {
    cell->setCurrentCellItem(task);
    cell->accessoryButtonAction = weakly([this, task] { transfers::toggle(task, *this); });
    if (path.section == kFinished) askForCloudFiles(path.item);
  } else {
    cell->showBackupSummary();
    cell->accessoryButtonAction = transfers::toggleBackup;
  }
  return cell;
}

std::optional<double> ZVTaskTableViewController::heightForHeaderInSection(ui::TableView&,
                                                                          int section) {
  return hasRunningRows() || (section == kFinished && !lists_.finished.empty()) ? kHeaderHeight : 0;
}

ui::ViewPtr ZVTaskTableViewController::viewForHeaderInSection(ui::TableView&, int section) {
  return section == kRunning ? runningHeader_ : finishedHeader_;
}

void ZVTaskTableViewController::didTapRow(ui::IndexPath path) {
  const ZVTaskInfoPtr task = taskAt(path);
  reportTouch(task ? 34016 : 34014);
  if (!task)
    return navigationController()->push(std::make_shared<TaskListAutoBackupViewController>(), true);
  if (path.section == kRunning) return transfers::toggle(task, *this);
  previewed_ = lists_.finished;
  const auto container = std::make_shared<ZVContainerViewController>();
  container->setDataSource(this);
  container->setCurrentPreviewItemIndex(path.item);
  container->setDefaultStyle(0);
  navigationController()->push(container, true);
}

std::optional<QString> ZVTaskTableViewController::actionTitleForRowAtIndexPath(ui::TableView&,
                                                                               ui::IndexPath path) {
  swiped_ = taskAt(path);
  if (!swiped_) return std::nullopt;
  return path.section == kRunning ? "删除任务" : "删除记录";
}

void ZVTaskTableViewController::commitDeleteForRowAtIndexPath(ui::TableView& table, ui::IndexPath) {
  table.closeAction(true);
  if (swiped_) transfers::remove(std::exchange(swiped_, nullptr));
}

int ZVTaskTableViewController::numberOfItemsInContainerViewController(ZVContainerViewController&) {
  return static_cast<int>(previewed_.size());
}

ListItem ZVTaskTableViewController::previewItemAtIndexPath(ZVContainerViewController&,
                                                           ui::IndexPath path) {
  if (path.item >= std::ssize(previewed_)) return {};
  const auto upload = std::dynamic_pointer_cast<ZVUploadTaskInfo>(previewed_[path.item]);
  if (!upload) return previewed_[path.item]->file();
  const ZVAssetInfoPtr asset = transfers::onPhone(upload->assetInfo());
  if (asset && asset->type() == ZVAssetInfo::Type::image) return asset;
  const ZelvarFilePtr ofCloud = cloudFiles_.value(upload->taskId());
  const ZelvarFilePtr known = ofCloud ? ofCloud : upload->file();
  const ZelvarFilePtr file = known ? copyOf(*known) : std::make_shared<ZelvarFile>();
  file->setName(upload->fileName());
  // A photo is found by its digest: another one may have its name by now.
  if (upload->assetId().isEmpty()) file->setFilePath(upload->url().path());
  return file;
}

void ZVTaskTableViewController::pauseAndStartAction() {
  const bool starts = pauseAndStarButton_->isSelected();
  platform::logDebug(kModuleUI,
                     starts ? "启动全部未完成的上传下载任务" : "暂停全部未完成的上传下载任务");
  reportTouch(starts ? 34010 : 34009);
  starts ? transfers::startAll() : transfers::pauseAll();
  pauseAndStarButton_->setSelected(!starts);
  tellDone(starts ? "任务已启动" : "任务已暂停", starts);
}

void ZVTaskTableViewController::moreAction() {
  const bool hasFailedTask = std::ranges::any_of(lists_.running, hasFailed) ||
                             !ZVAlbumBackupManager::sharedInstance()->failedAssetItems().isEmpty();
  const auto sheet = ui::Alert::make({}, {}, ui::AlertStyle::sheet);
  for (const auto& [title, action] :
       {std::pair("重试失败项", kRetryFailed), std::pair("清除失败项", kClearFailed)}) {
    const int index =
        sheet->addButton(title, ui::AlertButton::normal, [action = action] { confirm(action); });
    sheet->setButtonEnabled(index, hasFailedTask);
  }
  sheet->addCancel("取消");
  sheet->show(this);
}

void ZVTaskTableViewController::loadTipBar() {
  const auto& tip = ZVClientParamERRCodeTip::sharedInstance()->currentERRinfo;
  if (!tip) return;
  tableView().setHeaderView(std::make_shared<transfers::ErrorTipBar>(
      *tip, view()->width(), weakly([this] { openTipBarAction(); }),
      weakly([this] { tableView().setHeaderView(nullptr); })));
}

std::optional<ZVClientERRinfo> ZVTaskTableViewController::closeTipBar() {
  if (tableView().headerView()) tableView().setHeaderView(nullptr);
  return std::exchange(ZVClientParamERRCodeTip::sharedInstance()->currentERRinfo, std::nullopt);
}

void ZVTaskTableViewController::openTipBarAction() {
  const auto tip = closeTipBar();
  if (!tip) return;
  const auto page = std::make_shared<taskListBarWebViewController>();
  page->setLoadedURL(account::withUserStateIfTrusted(platform::Url(tip->jumpURL)));
  navigationController()->push(page, true);
}
