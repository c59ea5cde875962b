#include "app/tasks/TaskStartup.h"

#include "app/tasks/download/ZVDownloadManager.h"
#include "app/tasks/notes/ZVNoteTaskManager.h"
#include "app/tasks/upload/ZVUploadManager.h"
#include "app/tasks/upload/ZelvarUploadContext.h"

namespace tasks {

void startTransfers() {
  ZelvarUploadContext::registerWithEngine();
}

ZVServiceManager::Services services() {
  return {ZVUploadManager::sharedInstance(), ZVDownloadManager::sharedInstance(),
          ZVNoteTaskManager::sharedInstance()};
}

}  // namespace tasks
