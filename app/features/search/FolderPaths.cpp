#include "app/features/search/FolderPaths.h"

#include "app/common/items/CloudItems.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/model/ZelvarFile.h"

void FolderPaths::lookUp(const ZelvarFilePtr& file, Found found) {
  const QByteArray folder = file->pdirkey();
  if (paths_.contains(folder)) return found(paths_.value(folder));
  waiting_[folder].push_back(std::move(found));
  if (waiting_[folder].size() > 1) return;

  const auto answer = platform::onMain(weakly([this, folder](const QString& path) {
    paths_.insert(folder, path);
    for (const Found& each : waiting_.take(folder)) each(path);
  }));
  queue_.async([answer, file] { answer(fullPath(*file)); });
}
