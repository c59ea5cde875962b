#pragma once

#include <QHash>

#include "app/services/account/ZVServiceManager.h"
#include "app/services/tasks/TaskStore.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Queue.h"

/// A queue of stored tasks of the signed-in user, and the rules by which they may use the network.
/// Subclasses do the transfers.
///
/// Any thread. All state lives on the manager's serial queue: operations are queued there, or run
/// inline when called on it; queries wait for it. A copy of a record stands for the record itself.
/// kCloudTaskListChangedNotification and kCloudTaskListRunningStateNotification carry the manager:
/// `notification.object.as<ZVTaskManager>()`.
class ZVTaskManager : public ZVServiceProtocol, public std::enable_shared_from_this<ZVTaskManager> {
 public:
  /// The lists are loaded two seconds later, or as soon as a task is started.
  void willLogin() override;
  void willLogout() override;

  /// Queues a new task, or lets a paused or failed one wait again. Dropped while nobody is signed
  /// in.
  virtual void startTask(const ZVTaskInfoPtr& task) = 0;
  /// Like startTask(), but on a cellular network only when the user agrees.
  void startTaskConfirm(const ZVTaskInfoPtr& task);
  /// Asks once whether all tasks that wait may use the cellular network.
  void confirmForceTranfer();
  void pauseTask(const ZVTaskInfoPtr& task);
  void removeTask(const ZVTaskInfoPtr& task);

  void pauseAll();
  void restartAll();
  void restartAllFailedTask();
  void cleanAllTask();
  void cleanFinishTask();
  void cleanAllFailedTask();

  /// The live records that are not finished, in the order in which they run.
  ZVTaskInfoList processList() const;
  /// As loaded the newest first, then those that have finished since.
  ZVTaskInfoList finishList() const;
  // Both blocks are called on the manager's queue. The app does not use them yet.
  void fetchProcessList(std::function<void(ZVTaskInfoList copies)> block);
  /// The count is of the tasks that have not failed.
  void fetchProcessListStatus(std::function<void(bool hasFailed, size_t count)> block);
  bool containProcessTask(const ZelvarFile& file) const;
  bool hasRunningTask() const;
  /// The last look for a next task has found one.
  bool runningStatus() const { return runningStatus_; }
  /// Neither paused nor failed, and allowed on this network.
  bool isTaskAvaible(const ZVTaskInfoPtr& task) const;

  const platform::Queue& taskQueue() const { return queue_; }

 protected:
  explicit ZVTaskManager(platform::Queue queue);

  // ---- Everything below belongs on the queue.

  virtual QString taskDBName() const = 0;
  /// What the stored tasks have to survive. Those that outlive the machine outlive a logout also
  /// when the disk has refused them.
  virtual base::Durable durable() const { return base::Durable::process; }
  virtual void processNextTask() = 0;
  // These two stop transfers. The status is the caller's to set, and nothing more may come of them.
  virtual void cancelProcessTask() = 0;
  virtual void cancelTask(const ZVTaskInfoPtr& task) = 0;
  /// The user has taken these tasks out of the lists: their files may go.
  virtual void discardFiles(const ZVTaskInfoList&) {}
  /// Keeps a waiting task from its turn.
  virtual bool isHeldBack(const ZVTaskInfo& task) const;
  /// The stored tasks have joined the lists.
  virtual void listsLoaded() {}
  /// Requests reach the service again: what has waited for it goes on.
  virtual void serviceIsBack();

  /// Makes sure of the lists before a task is queued. False while nobody is signed in.
  bool openLists();
  /// The two halves of willLogin().
  void beginLogin();
  void loadListsLater();

  /// The unfinished record that the given one stands for; null when there is none.
  ZVTaskInfoPtr findTask(const ZVTaskInfo& task) const { return findTask(task.taskId()); }
  ZVTaskInfoPtr findTask(const QString& taskId) const { return processById_.value(taskId); }
  ZVTaskInfoPtr internalTask(const ZVTaskInfoPtr& task) const;
  using Test = std::function<bool(const ZVTaskInfo&)>;
  /// Of those that are not finished.
  ZVTaskInfoList tasksWhere(const Test& test) const;
  bool isInFinishList(const ZVTaskInfoPtr& task) const {
    return finishedById_.value(task->taskId()) == task;
  }
  /// This record, or another of the same id.
  bool isListed(const ZVTaskInfo& task) const {
    return processById_.contains(task.taskId()) || finishedById_.contains(task.taskId());
  }
  ZVTaskInfoPtr firstAvaibleTask() const;
  /// At most so many, in the order in which they run.
  ZVTaskInfoList firstAvaibleTasks(size_t most) const;
  /// Stamps a new task and puts it at the end. An equal finished one gives way.
  void appendTask(const ZVTaskInfoPtr& task);
  void moveToFront(const ZVTaskInfoPtr& task);
  /// Its connection has broken: it waits before its next turn, twice as long each time (exponential
  /// backoff), unless the network changes, the link is back or the user asks for another try.
  void holdBack(const ZVTaskInfo& task);
  bool wasHeldLongest(const ZVTaskInfo& task) const;
  /// Asked for anew, or done.
  void forgetHold(const ZVTaskInfo& task) { holds_.remove(task.taskId()); }
  /// Moves a task to the finish list, stores it and says so.
  void finishTask(const ZVTaskInfoPtr& task);
  // Both return the live record, if there was one.
  /// Out of the lists.
  ZVTaskInfoPtr takeOut(const ZVTaskInfo& task);
  /// Out of the lists and the database.
  ZVTaskInfoPtr forgetTask(const ZVTaskInfoPtr& task);

  void saveDBTask(const ZVTaskInfoPtr& task) { saveDBTasks({task}); }
  /// In one step, in place of those that are gone.
  void saveDBTasks(const ZVTaskInfoList& tasks, const ZVTaskInfoList& gone = {});
  /// The disk has refused a record, which lives in memory until there is room.
  bool hasUnwritten() const { return taskDB_ && taskDB_->hasUnwritten(); }
  /// The same for one of a task that has not ended. Tries once more before it says so.
  bool isRefusedByDisk();
  void taskListChanged();
  void setRunningStatus(bool running);

  /// Inline when on the queue. The manager lives as long as the block.
  void onQueue(platform::Block block);
  /// A callback for any thread that queues the step, and drops it unless `stands()` by then.
  template <class Stands, class Step>
  auto guarded(Stands stands, Step step);
  /// Dropped after a logout.
  template <class Step>
  auto ofThisLogin(Step step);

 private:
  struct Hold {
    double seconds = 0;
    /// 0 once they have passed.
    uint64_t number = 0;
  };

  void closeLists();
  void writeRefusedLater();
  void initListData();
  void addStored(ZVTaskInfoList stored);
  void deleteDBTasks(const ZVTaskInfoList& tasks);
  void retryUnwritten();
  void restart(const ZVTaskInfoList& tasks);
  template <class Read>
  auto readOnQueue(const Read& read) const;

  void networkStatusChanged();
  void linkStatusChanged(bool isConnected);
  void networkNotReachable();
  void networkTo3G();
  void processForceTransfer();
  void processNextIfIdle();

  const platform::Queue queue_;
  std::atomic<bool> isSuspend_ = true;
  std::atomic<bool> runningStatus_ = false;
  /// Changes with each login and logout.
  uint64_t login_ = 0;
  /// There while the lists are loaded.
  std::shared_ptr<TaskStore> taskDB_;
  /// By name: those of users who have signed out, until the disk takes their records.
  QHash<QString, std::shared_ptr<TaskStore>> refused_;
  bool isRetryingWrite_ = false;
  ZVTaskInfoList processList_;
  QHash<QString, ZVTaskInfoPtr> processById_;
  ZVTaskInfoList finishList_;
  QHash<QString, ZVTaskInfoPtr> finishedById_;
  /// By task id.
  QHash<QString, Hold> holds_;
  uint64_t lastHold_ = 0;
  // On main.
  int currentStatus_ = -1;
  bool isLinkConnected_ = false;
  platform::Observer observer_{this};
};

template <class Stands, class Step>
auto ZVTaskManager::guarded(Stands stands, Step step) {
  return platform::answerOn(queue_, weak_from_this(), stands, step);
}

template <class Step>
auto ZVTaskManager::ofThisLogin(Step step) {
  return guarded([this, login = login_] { return login == login_; }, std::move(step));
}
