// Which task may use which network, and the user's consent to a cellular one.

#include "app/common/device/CloudNetworkUtils.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/tasks/CellularQuestion.h"
#include "app/services/tasks/ZVTaskManager.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/patch/runtime/Stubs.h"

using platform::NetworkFacts;
using platform::Queue;

namespace {

/// Without a login every task would fail, one after the other, until the user has signed in again.
bool mayUse(NetworkFacts::Status network, const ZVTaskInfo& task) {
  if (!ZVLoginManager::sharedInstance()->hasSession()) return false;
  return network == NetworkFacts::wifi ||
         (network == NetworkFacts::cellular && task.forceTransfer());
}

bool needsConsent(const ZVTaskInfo& task) {
  return (task.status() == ZVTaskStatus::waiting || task.isActive()) && !task.forceTransfer();
}

}  // namespace

ZVTaskInfoPtr ZVTaskManager::firstAvaibleTask() const {
  const ZVTaskInfoList found = firstAvaibleTasks(1);
  return found.empty() ? nullptr : found.front();
}

ZVTaskInfoList ZVTaskManager::firstAvaibleTasks(size_t most) const {
  ZVTaskInfoList found;
  if (isSuspend_) return found;
  const NetworkFacts::Status network = NetworkFacts::current().status;
  for (const ZVTaskInfoPtr& task : processList_) {
    if (found.size() == most) break;
    const bool isWaiting = task->status() == ZVTaskStatus::waiting;
    if (isWaiting && mayUse(network, *task) && !isHeldBack(*task)) found.push_back(task);
  }
  return found;
}

bool ZVTaskManager::isTaskAvaible(const ZVTaskInfoPtr& task) const {
  return task && !isSuspend_ && task->status() != ZVTaskStatus::paused &&
         task->status() != ZVTaskStatus::failed && mayUse(NetworkFacts::current().status, *task);
}

void ZVTaskManager::networkStatusChanged() {
  const NetworkFacts::Status status = NetworkFacts::current().status;
  const bool isNew = std::exchange(currentStatus_, status) != status;
  onQueue([this, status, isNew] {
    if (isNew && status == NetworkFacts::none) networkNotReachable();
    if (isNew && status == NetworkFacts::cellular) networkTo3G();
    // Also after the same status: the queue may have stopped in a gap too short to be seen here.
    holds_.clear();
    processNextIfIdle();
  });
}

void ZVTaskManager::linkStatusChanged(bool isConnected) {
  if (std::exchange(isLinkConnected_, isConnected) == isConnected || !isConnected) return;
  onQueue([this] { serviceIsBack(); });
}

void ZVTaskManager::serviceIsBack() {
  holds_.clear();
  processNextIfIdle();
}

void ZVTaskManager::networkNotReachable() {
  cancelProcessTask();
  for (const ZVTaskInfoPtr& task : tasksWhere(&ZVTaskInfo::isActive)) {
    task->setStatus(ZVTaskStatus::waiting);
  }
}

void ZVTaskManager::networkTo3G() {
  for (const ZVTaskInfoPtr& task : tasksWhere(&ZVTaskInfo::isActive)) {
    if (task->forceTransfer()) continue;
    cancelTask(task);
    task->setStatus(ZVTaskStatus::waiting);
  }
}

void ZVTaskManager::processNextIfIdle() {
  if (!hasRunningTask()) processNextTask();
}

void ZVTaskManager::startTaskConfirm(const ZVTaskInfoPtr& given) {
  PATCHABLE(ZVTaskManager::startTaskConfirm, given);
  if (!given) return;
  onQueue([this, given] {
    if (internalTask(given)->forceTransfer() || !CloudNetworkUtils::is3G()) return startTask(given);
    const auto agreed = ofThisLogin([this, given] {
      internalTask(given)->setForceTransfer(true);
      startTask(given);
    });
    Queue::main().async([agreed] { askForCellular(agreed); });
  });
}

void ZVTaskManager::confirmForceTranfer() {
  PATCHABLE(ZVTaskManager::confirmForceTranfer);
  onQueue([this] {
    if (tasksWhere(needsConsent).empty()) return;
    const auto agreed = ofThisLogin([this] { processForceTransfer(); });
    Queue::main().async([agreed] { askForCellular(agreed); });
  });
}

void ZVTaskManager::processForceTransfer() {
  for (const ZVTaskInfoPtr& task : tasksWhere(needsConsent)) task->setForceTransfer(true);
  processNextIfIdle();
}
