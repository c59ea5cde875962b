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

/// Those of the copies that no upload needs; none when a disk refuses to tell.
QStringList unneeded(QStringList copies) {
  for (const QString& name : ZVFileManager::uploadTaskDBNamesOfAllUsers()) {
    TaskStore store(name);
    const std::optional<ZVTaskInfoList> tasks = store.load();
    if (!tasks) return {};
    QSet<QString> names;
    for (const ZVTaskInfoPtr& task : *tasks) {
      const auto upload = std::dynamic_pointer_cast<ZVUploadTaskInfo>(task);
      const bool isFile = upload && upload->assetId().isEmpty();
      if (isFile) names << nameOf(upload->url().path());
    }
    copies.removeIf([&](const QString& copy) {
      // A record that is lost may have named it.
      return names.contains(nameOf(copy)) || store.mayLackTasks(files::created(copy));
    });
  }
  return copies;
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
    for (const QString& copy : unneeded(copies)) {
      files::remove(copy);
      ZVFileManager::removeOpenInCopy(copy);  // its folder
    }
  });
}
