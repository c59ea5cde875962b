#pragma once

#include <functional>

#include "sdk/cloud/net/Items.h"

namespace zelvar {
class DiskPicBackupRsp;
}

/// Before the backup of a picture or video: does the service hold its content already, and else,
/// where is it to go. Holds no state; any thread.
class xpCloudBackupBiz {
 public:
  /// The response is valid during the call, and empty with a failure.
  void checkBackupFile(
      const zelvar::FileItem& file, bool automatic,
      std::function<void(const zelvar::DiskPicBackupRsp& response, int code)> block);
};
