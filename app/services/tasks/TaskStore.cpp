#include "app/services/tasks/TaskStore.h"

#include "app/common/LogModules.h"
#include "app/services/tasks/records/ZVDownloadTaskInfo.h"
#include "app/services/tasks/records/ZVUploadTaskInfo.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/cloud/model/ZelvarNote.h"

using platform::Archive;
using platform::KeyValueStore;

namespace {

/// Null for what is no record.
ZVTaskInfoPtr taskIn(const QByteArray& bytes) {
  return Archive::readRecord<ZVTaskInfo, ZVUploadTaskInfo, ZVDownloadTaskInfo, ZelvarNote>(bytes);
}

}  // namespace

KeyValueStore* TaskStore::database() {
  if (!database_) database_ = KeyValueStore::open(name_);
  return database_.get();
}

std::optional<ZVTaskInfoList> TaskStore::load() {
  flush();
  if (!database()) return std::nullopt;
  ZVTaskInfoList tasks = unwrittenTasks();
  const bool isRead = database_->walk([&](const QByteArray& key, const QByteArray& bytes) {
    auto task = unwritten_.contains(key) ? nullptr : taskIn(bytes);
    if (task) tasks.push_back(std::move(task));
    return true;
  });
  return isRead ? std::optional(std::move(tasks)) : std::nullopt;
}

ZVTaskInfoList TaskStore::unwrittenTasks() const {
  ZVTaskInfoList tasks;
  for (const std::optional<QByteArray>& bytes : unwritten_) {
    if (auto task = bytes ? taskIn(*bytes) : nullptr) tasks.push_back(std::move(task));
  }
  return tasks;
}

void TaskStore::save(const ZVTaskInfoList& tasks, const ZVTaskInfoList& gone) {
  for (const ZVTaskInfoPtr& task : gone) unwritten_.insert(task->taskId().toUtf8(), std::nullopt);
  for (const ZVTaskInfoPtr& task : tasks) {
    const QByteArray key = task->taskId().toUtf8();
    const QByteArray bytes = Archive::write(*task);
    if (!key.isEmpty() && !bytes.isNull()) unwritten_.insert(key, bytes);
  }
  flush();
}

void TaskStore::flush() {
  if (unwritten_.isEmpty()) return;
  const KeyValueStore::Changes changes(unwritten_.keyValueBegin(), unwritten_.keyValueEnd());
  if (database() && database_->write(changes, durable_)) return unwritten_.clear();
  if (isAllGone()) {
    database_.reset();
    if (KeyValueStore::destroy(name_)) return unwritten_.clear();
  }
  platform::logError(kModuleTask,
                     QString("%1 task records could not be written").arg(changes.size()));
}

/// A full disk takes no deletion, but it lets go of files. Tasks that are done would run again.
bool TaskStore::isAllGone() const {
  if (!database_ || !std::ranges::all_of(unwritten_, std::logical_not())) return false;
  bool isGone = true;
  const bool isRead = database_->walk(
      [&](const QByteArray& key, const QByteArray&) { return isGone = unwritten_.contains(key); });
  return isRead && isGone;
}

void TaskStore::destroy() {
  unwritten_.clear();
  database_.reset();
  KeyValueStore::destroy(name_);
}
