#pragma once

#include <functional>
#include <memory>
#include <string>

#include "sdk/cloud/net/Items.h"

namespace zelvar {
class DiskFileDocDownloadAbsMsgRsp;
class DiskFileDownloadRspItem;
}  // namespace zelvar

/// Asks where the content of a file is to be fetched, or its preview. Holds no state; any thread.
class xpCloudDownloadBiz {
 public:
  /// The address of a file of the user's own, with the cookie that goes with it. Called back once
  /// for each file of the response; when that lists none, once with an empty item and a failure.
  void checkDownloadFile(
      uint32_t downloadType, const zelvar::FileItem& file,
      std::function<void(const zelvar::DiskFileDownloadRspItem& item, int code)> block);
  /// The address of a file that somebody shares by a link.
  void checkDownloadShareFile(const std::string& shareKey, const zelvar::FileItem& file,
                              std::function<void(const std::string& url, int code)> block);
  /// The server that shows a document or an archive; null with a failure.
  void checkPreviewFile(
      const zelvar::FileItem& file,
      std::function<void(std::shared_ptr<const zelvar::DiskFileDocDownloadAbsMsgRsp> server,
                         int code)>
          block);
};
