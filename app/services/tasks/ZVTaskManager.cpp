#include "app/services/tasks/ZVTaskManager.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "base/Clock.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Dates.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/patch/runtime/Stubs.h"

namespace {

constexpr double kLoadDelaySeconds = 2;
/// Keeps the order of a batch that is queued within one tick of the clock.
constexpr double kLeastStepSeconds = 1e-6;
constexpr double kFirstHoldSeconds = 2;
constexpr double kLongestHoldSeconds = 60;

bool hasFailed(const ZVTaskInfo& task) {
  return task.status() == ZVTaskStatus::failed;
}

}  // namespace

ZVTaskManager::ZVTaskManager(platform::Queue queue) : queue_(std::move(queue)) {
  observer_.observe(platform::kNetworkFactsChanged,
                    [this](const auto&) { networkStatusChanged(); });
  observer_.observe("QelConnectionStatus", [this](const platform::Notification& note) {
    linkStatusChanged(note.value("kQelStatus") == kQelConnected);
  });
}

void ZVTaskManager::onQueue(platform::Block block) {
  const auto delay = platform::Application::shared()->delayEnd();
  queue_.runHereOrAsync([self = shared_from_this(), delay, block = std::move(block)] { block(); });
}

template <class Read>
auto ZVTaskManager::readOnQueue(const Read& read) const {
  decltype(read()) value{};
  queue_.sync([&] { value = read(); });
  return value;
}

// ---- The user's session.

void ZVTaskManager::willLogin() {
  onQueue([this] {
    beginLogin();
    loadListsLater();
  });
}

void ZVTaskManager::beginLogin() {
  ++login_;
  isSuspend_ = isRetryingWrite_ = false;
}

void ZVTaskManager::loadListsLater() {
  queue_.after(kLoadDelaySeconds, ofThisLogin([this] {
                 if (openLists()) processNextTask();
               }));
}

void ZVTaskManager::willLogout() {
  queue_.sync([this] {
    ++login_;
    isSuspend_ = true;
    closeLists();
    processList_.clear();
    processById_.clear();
    finishList_.clear();
    finishedById_.clear();
    cancelProcessTask();
    holds_.clear();
    setRunningStatus(false);
  });
}

/// What nobody could write again waits in memory, for its own user alone.
void ZVTaskManager::closeLists() {
  const std::shared_ptr<TaskStore> store = std::exchange(taskDB_, nullptr);
  if (!store || durable() != base::Durable::machine) return;
  store->flush();
  if (!store->hasUnwritten()) return;
  refused_.insert(store->name(), store);
  if (refused_.size() == 1) writeRefusedLater();
}

void ZVTaskManager::writeRefusedLater() {
  const auto step = [this] {
    refused_.removeIf([](const auto& each) {
      each.value()->flush();
      return !each.value()->hasUnwritten();
    });
    if (!refused_.isEmpty()) writeRefusedLater();
  };
  queue_.after(kLoadDelaySeconds, guarded([] { return true; }, step));
}

bool ZVTaskManager::openLists() {
  if (isSuspend_) return false;
  if (taskDB_) return true;
  const QString name = taskDBName();
  taskDB_ = refused_.take(name);
  if (!taskDB_) taskDB_ = std::make_shared<TaskStore>(name, durable());
  initListData();
  // Not before the stored ones, which they may go on from, unless the disk still refuses.
  if (taskDB_->hasUnwritten()) addStored(taskDB_->unwrittenTasks());
  retryUnwritten();
  return true;
}

void ZVTaskManager::initListData() {
  std::optional<ZVTaskInfoList> stored = taskDB_->load();
  if (!stored) {
    // New tasks run meanwhile; the stored ones join them when the disk has room again.
    queue_.after(kLoadDelaySeconds, ofThisLogin([this] {
                   initListData();
                   processNextIfIdle();
                 }));
    return;
  }
  addStored(std::move(*stored));
}

void ZVTaskManager::addStored(ZVTaskInfoList stored) {
  for (ZVTaskInfoPtr& task : stored) {
    if (findTask(*task) || finishedById_.contains(task->taskId())) continue;
    if (task->isActive()) task->setStatus(ZVTaskStatus::waiting);
    const bool isFinished = task->status() == ZVTaskStatus::finished;
    (isFinished ? finishedById_ : processById_).insert(task->taskId(), task);
    (isFinished ? finishList_ : processList_).push_back(std::move(task));
  }
  std::ranges::stable_sort(processList_, {}, &ZVTaskInfo::task_ctime);
  std::ranges::stable_sort(finishList_, std::greater(), &ZVTaskInfo::successTimeMs);
  if (!processList_.empty() || !finishList_.empty()) taskListChanged();
  listsLoaded();
}

// ---- Queries.

ZVTaskInfoList ZVTaskManager::processList() const {
  return readOnQueue([this] { return processList_; });
}

ZVTaskInfoList ZVTaskManager::finishList() const {
  return readOnQueue([this] { return finishList_; });
}

void ZVTaskManager::fetchProcessList(std::function<void(ZVTaskInfoList)> block) {
  onQueue([this, block = std::move(block)] {
    ZVTaskInfoList copies;
    std::ranges::transform(processList_, std::back_inserter(copies), &ZVTaskInfo::copy);
    if (block) block(std::move(copies));
  });
}

void ZVTaskManager::fetchProcessListStatus(std::function<void(bool, size_t)> block) {
  onQueue([this, block = std::move(block)] {
    const size_t failed = tasksWhere(hasFailed).size();
    if (block) block(failed != 0, processList_.size() - failed);
  });
}

bool ZVTaskManager::containProcessTask(const ZelvarFile& file) const {
  return readOnQueue([&] {
    return std::ranges::any_of(processList_, [&](const ZVTaskInfoPtr& task) {
      const ZelvarFilePtr held = task->file();
      return held && held->isEqual(file);
    });
  });
}

bool ZVTaskManager::hasRunningTask() const {
  return readOnQueue([this] { return std::ranges::any_of(processList_, &ZVTaskInfo::isActive); });
}

ZVTaskInfoList ZVTaskManager::tasksWhere(const Test& test) const {
  ZVTaskInfoList found;
  std::ranges::copy_if(processList_, std::back_inserter(found),
                       [&](const ZVTaskInfoPtr& task) { return test(*task); });
  return found;
}

ZVTaskInfoPtr ZVTaskManager::internalTask(const ZVTaskInfoPtr& task) const {
  return processById_.value(task->taskId(), task);
}

// ---- What the user does.

void ZVTaskManager::pauseTask(const ZVTaskInfoPtr& given) {
  PATCHABLE(ZVTaskManager::pauseTask, given);
  onQueue([this, given] {
    const ZVTaskInfoPtr task = given ? findTask(*given) : nullptr;
    if (!task) return;
    cancelTask(task);
    task->setStatus(ZVTaskStatus::paused);
    saveDBTask(task);
    processNextTask();
  });
}

void ZVTaskManager::removeTask(const ZVTaskInfoPtr& given) {
  PATCHABLE(ZVTaskManager::removeTask, given);
  onQueue([this, given] {
    const ZVTaskInfoPtr task = given ? forgetTask(given) : nullptr;
    if (!task) return;
    cancelTask(task);
    discardFiles({task});
    taskListChanged();
    processNextTask();
  });
}

void ZVTaskManager::pauseAll() {
  PATCHABLE(ZVTaskManager::pauseAll);
  onQueue([this] {
    if (processList_.empty()) return;
    cancelProcessTask();
    for (const ZVTaskInfoPtr& task : processList_) task->setStatus(ZVTaskStatus::paused);
    saveDBTasks(processList_);
    setRunningStatus(false);
  });
}

void ZVTaskManager::restartAll() {
  PATCHABLE(ZVTaskManager::restartAll);
  onQueue([this] {
    if (processList_.empty()) return;
    // What runs goes on: made to wait, it would be started a second time.
    restart(tasksWhere([](const ZVTaskInfo& task) { return !task.isActive(); }));
    saveDBTasks(processList_);
  });
}

void ZVTaskManager::restartAllFailedTask() {
  PATCHABLE(ZVTaskManager::restartAllFailedTask);
  onQueue([this] { restart(tasksWhere(hasFailed)); });
}

void ZVTaskManager::restart(const ZVTaskInfoList& tasks) {
  for (const ZVTaskInfoPtr& task : tasks) task->setStatus(ZVTaskStatus::waiting);
  holds_.clear();
  processNextTask();
}

void ZVTaskManager::cleanAllTask() {
  PATCHABLE(ZVTaskManager::cleanAllTask);
  onQueue([this] {
    if (!taskDB_) return;
    cancelProcessTask();
    processList_.clear();
    processById_.clear();
    finishList_.clear();
    finishedById_.clear();
    taskDB_->destroy();
    taskListChanged();
    setRunningStatus(false);
  });
}

void ZVTaskManager::cleanFinishTask() {
  PATCHABLE(ZVTaskManager::cleanFinishTask);
  onQueue([this] {
    if (!taskDB_) return;
    const ZVTaskInfoList finished = std::exchange(finishList_, {});
    finishedById_.clear();
    deleteDBTasks(finished);
    taskListChanged();
    discardFiles(finished);
  });
}

void ZVTaskManager::cleanAllFailedTask() {
  PATCHABLE(ZVTaskManager::cleanAllFailedTask);
  onQueue([this] {
    if (!taskDB_) return;
    const ZVTaskInfoList failed = tasksWhere(hasFailed);
    std::erase_if(processList_, [](const ZVTaskInfoPtr& task) { return hasFailed(*task); });
    for (const ZVTaskInfoPtr& task : failed) processById_.remove(task->taskId());
    deleteDBTasks(failed);
    taskListChanged();
    discardFiles(failed);
  });
}

// ---- For subclasses.

void ZVTaskManager::appendTask(const ZVTaskInfoPtr& task) {
  if (const auto finished = finishedById_.take(task->taskId())) std::erase(finishList_, finished);
  const double now =
      static_cast<double>(base::clock().wallMs() - platform::kReferenceDateMs) / 1000;
  const double last = processList_.empty() ? 0 : processList_.back()->task_ctime();
  task->setTask_ctime(std::max(now, last + kLeastStepSeconds));
  processList_.push_back(task);
  processById_.insert(task->taskId(), task);
}

void ZVTaskManager::moveToFront(const ZVTaskInfoPtr& task) {
  const auto at = std::ranges::find(processList_, task);
  if (at != processList_.end()) std::rotate(processList_.begin(), at, at + 1);
}

void ZVTaskManager::holdBack(const ZVTaskInfo& task) {
  const QString id = task.taskId();
  Hold& hold = holds_[id];
  hold = {std::clamp(hold.seconds * 2, kFirstHoldSeconds, kLongestHoldSeconds), ++lastHold_};
  const auto stands = [this, id, number = lastHold_] { return holds_.value(id).number == number; };
  queue_.after(hold.seconds, guarded(stands, [this, id] {
                 holds_[id].number = 0;
                 processNextTask();
               }));
}

bool ZVTaskManager::isHeldBack(const ZVTaskInfo& task) const {
  return holds_.value(task.taskId()).number != 0;
}

bool ZVTaskManager::wasHeldLongest(const ZVTaskInfo& task) const {
  return holds_.value(task.taskId()).seconds >= kLongestHoldSeconds;
}

void ZVTaskManager::finishTask(const ZVTaskInfoPtr& task) {
  forgetHold(*task);
  task->setStatus(ZVTaskStatus::finished);
  std::erase(processList_, task);
  processById_.remove(task->taskId());
  finishList_.push_back(task);
  finishedById_.insert(task->taskId(), task);
  saveDBTask(task);
  taskListChanged();
}

ZVTaskInfoPtr ZVTaskManager::forgetTask(const ZVTaskInfoPtr& task) {
  deleteDBTasks({task});
  return takeOut(*task);
}

ZVTaskInfoPtr ZVTaskManager::takeOut(const ZVTaskInfo& given) {
  if (const ZVTaskInfoPtr task = processById_.take(given.taskId())) {
    std::erase(processList_, task);
    return task;
  }
  const ZVTaskInfoPtr task = finishedById_.take(given.taskId());
  if (task) std::erase(finishList_, task);
  return task;
}

void ZVTaskManager::saveDBTasks(const ZVTaskInfoList& tasks, const ZVTaskInfoList& gone) {
  if (taskDB_) taskDB_->save(tasks, gone);
  retryUnwritten();
}

void ZVTaskManager::deleteDBTasks(const ZVTaskInfoList& tasks) {
  if (taskDB_) taskDB_->remove(tasks);
  retryUnwritten();
}

bool ZVTaskManager::isRefusedByDisk() {
  if (!taskDB_) return false;
  taskDB_->flush();
  return !taskDB_->unwrittenTasks().empty();
}

/// A task that waits for a network causes no further write that its record could go along with.
void ZVTaskManager::retryUnwritten() {
  if (!hasUnwritten() || std::exchange(isRetryingWrite_, true)) return;
  queue_.after(kLoadDelaySeconds, ofThisLogin([this] {
                 isRetryingWrite_ = false;
                 taskDB_->flush();
                 retryUnwritten();
               }));
}

void ZVTaskManager::taskListChanged() {
  ZVNotification::postNotificationName(kCloudTaskListChangedNotification, shared_from_this());
}

void ZVTaskManager::setRunningStatus(bool running) {
  if (runningStatus_.exchange(running) == running) return;
  platform::logInfo(kModuleTask,
                    QString("setRunningStatus:%1 self:%2").arg(int{running}).arg(taskDBName()));
  ZVNotification::postNotificationName(kCloudTaskListRunningStateNotification, shared_from_this());
}
