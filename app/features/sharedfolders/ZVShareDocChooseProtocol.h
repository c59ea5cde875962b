#pragma once

#include "app/features/sharedfolders/FolderRequests.h"
#include "app/services/local/ZVAssetInfo.h"
#include "app/services/tasks/records/ZVUploadTaskInfo.h"

/// Gets what the user has chosen for a shared folder, and dismisses the chooser once that is taken.
/// Main thread.
class ZVShareDocChooseProtocol {
 public:
  virtual ~ZVShareDocChooseProtocol() = default;
  /// Both may be empty. The quality is that of videos among the local files.
  virtual void shareWithFiles(const sharedfolders::OwnItems& items,
                              const ZVAssetInfoList& localFiles, ZVUploadQuality quality) = 0;
};
