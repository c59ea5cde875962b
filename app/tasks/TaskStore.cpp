#include "app/tasks/TaskStore.h"

#include "app/common/LogModules.h"
#include "app/tasks/records/ZVDownloadTaskInfo.h"
#include "app/tasks/records/ZVUploadTaskInfo.h"
#include "platform/foundation/Archive.h"
#include "platform/foundation/KeyValueStore.h"
#include "platform/foundation/Log.h"
#include "sdk/cloud/model/ZelvarNote.h"

using platform::Archive;
using platform::KeyValueStore;

namespace {

void write(KeyValueStore* database, const KeyValueStore::Changes& changes) {
  if (database && database->write(changes)) return;
  platform::log(base::LogLevel::error, kModuleTask,
                QString("%1 task records could not be written").arg(changes.size()));
}

}  // namespace

KeyValueStore* TaskStore::database() {
  if (!database_) database_ = KeyValueStore::open(name_);
  return database_.get();
}

ZVTaskInfoList TaskStore::load() {
  ZVTaskInfoList tasks;
  if (!database()) return tasks;
  database_->walk([&](const QByteArray&, const QByteArray& bytes) {
    auto task =
        Archive::readRecord<ZVTaskInfo, ZVUploadTaskInfo, ZVDownloadTaskInfo, ZelvarNote>(bytes);
    if (task) tasks.push_back(std::move(task));
    return true;
  });
  return tasks;
}

void TaskStore::save(const ZVTaskInfoList& tasks) {
  KeyValueStore::Changes changes;
  for (const ZVTaskInfoPtr& task : tasks) {
    const QByteArray key = task->taskId().toUtf8();
    const QByteArray bytes = Archive::write(*task);
    if (!key.isEmpty() && !bytes.isNull()) changes.emplace_back(key, bytes);
  }
  if (!changes.empty()) write(database(), changes);
}

void TaskStore::remove(const ZVTaskInfoList& tasks) {
  KeyValueStore::Changes changes;
  for (const ZVTaskInfoPtr& task : tasks)
    changes.emplace_back(task->taskId().toUtf8(), std::nullopt);
  if (!changes.empty()) write(database(), changes);
}

void TaskStore::destroy() {
  database_.reset();
  KeyValueStore::destroy(name_);
}
