#include "app/services/tasks/TaskStartup.h"

#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/services/tasks/upload/ZelvarUploadContext.h"

namespace tasks {

void startTransfers() {
  ZelvarUploadContext::registerWithEngine();
}

ZVServiceManager::Services services() {
  return {ZVUploadManager::sharedInstance(), ZVDownloadManager::sharedInstance(),
          ZVNoteTaskManager::sharedInstance()};
}

}  // namespace tasks
