#include "app/features/files/openin/OpenInLeftovers.h"

#include <QSet>

#include "app/common/files/ZVFileManager.h"
#include "app/services/tasks/TaskStore.h"
#include "app/services/tasks/records/ZVUploadTaskInfo.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/Queue.h"

namespace files = platform::files;

namespace {

/// With its folder. The phone's own folder may have moved since a task was stored.
QString nameOf(const QString& copy) {
  return copy.section('/', -2);
}

/// None when a disk refuses to tell, or a lost record may have named any copy.
std::optional<QSet<QString>> namesInUploads() {
  QSet<QString> names;
  for (const QString& name : ZVFileManager::uploadTaskDBNamesOfAllUsers()) {
    TaskStore store(name);
    const std::optional<ZVTaskInfoList> tasks = store.load();
    if (!tasks || store.mayLackTasks()) return std::nullopt;
    for (const ZVTaskInfoPtr& task : *tasks) {
      const auto upload = std::dynamic_pointer_cast<ZVUploadTaskInfo>(task);
      const bool isFile = upload && upload->assetId().isEmpty();
      if (isFile) names << nameOf(upload->url().path());
    }
  }
  return names;
}

}  // namespace

QStringList openin::copiesOfEarlierRuns() {
  QStringList copies;
  const auto addAll = [&](const QString& folder) {
    for (const QString& name : files::list(folder)) copies << folder + '/' + name;
  };
  addAll(platform::documentsFolder() + "/Inbox");
  const QString cache = ZVFileManager::openInCacheDir();
  for (const QString& name : files::list(cache)) {
    if (files::isFolder(cache + '/' + name)) addAll(cache + '/' + name);
  }
  return copies;
}

void openin::removeUnneeded(const QStringList& copies) {
  if (copies.isEmpty()) return;
  platform::Queue::global().async([copies] {
    const std::optional<QSet<QString>> needed = namesInUploads();
    if (!needed) return;
    for (const QString& copy : copies) {
      if (needed->contains(nameOf(copy))) continue;
      files::remove(copy);
      ZVFileManager::removeOpenInCopy(copy);  // its folder
    }
  });
}
