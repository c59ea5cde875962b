#pragma once

#include <functional>

#include "sdk/cloud/net/Items.h"

namespace zelvar {
class DiskFileUploadMsgRsp;
}

/// Before a file goes into a directory of the user's choice: does the service hold its content
/// already, and else, where is it to go. Holds no state; any thread.
class xpCloudUploadBiz {
 public:
  /// The response is valid during the call, and empty with a failure.
  void checkUploadFile(
      const zelvar::FileItem& file,
      std::function<void(const zelvar::DiskFileUploadMsgRsp& response, int code)> block);
};
