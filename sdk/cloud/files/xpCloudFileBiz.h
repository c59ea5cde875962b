#pragma once

#include <functional>
#include <memory>
#include <string>

#include "sdk/cloud/cache/xpCloudFileDBService.h"
#include "sdk/cloud/net/PerLogin.h"

namespace zelvar {
class DiskFileBatchQueryMsgRsp;
class LibPicVideoInfoListGetMsgRsp;
}  // namespace zelvar

/// The user's files by category, wherever they lie: 1 documents, 2 pictures, 3 audio, 4 video,
/// 5 others, 24 pictures and videos. From the cache first, then from the service. Any thread.
class xpCloudFileBiz {
 public:
  using Dirkey = cloud::Dirkey;
  using CategoryBlock = cloud::CategoryBlock;

  struct Held {
    uint32_t count = 0;
    /// So many are known to be the first of the cache. The others are sent again.
    uint32_t certain = 0;
  };

  // Other lists take files of this one out of the cache, too. So a caller that goes on with what it
  // holds passes `keep`, which comes before the last delivery.

  /// One page behind the files that the caller holds. A refresh shows the first page and then
  /// follows the service's changes.
  void fetchFileList(int category, bool refresh, Held held, CategoryBlock block,
                     cloud::KeepBlock keep = {});
  /// The whole category behind the files that the caller holds: all that is cached, then whatever
  /// the service has changed or not sent yet.
  void fetchFileListRecursively(int category, uint32_t held, CategoryBlock block,
                                cloud::KeepBlock keep = {});
  /// Always from the service.
  void fetchStarFileList(CategoryBlock block);

  /// From the cache; null when it is not there.
  void fetchFile(const cloud::FileId& id, const Dirkey& parent,
                 std::function<void(cloud::FilePtr file, int code)> block);
  void searchFileFromDB(const std::string& keyword, uint32_t limit,
                        xpCloudFileDBService::FilesBlock block);

  /// Time and size of every picture and video that is new since the last call of this user, page by
  /// page, so that the phone's photos are known again. Fails with kVersionLost when the service has
  /// lost some of what it told before; the next call then begins with the first page.
  void fetchPicVideoInfo(
      std::function<void(std::shared_ptr<const zelvar::LibPicVideoInfoListGetMsgRsp>, int code)>
          block);
  static constexpr int kVersionLost = cloud::kVersionLost;
  /// What the service knows of the files now.
  void fetchFileInfo(
      const cloud::FileList& files,
      std::function<void(std::shared_ptr<const zelvar::DiskFileBatchQueryMsgRsp>, int code)> block);

  void reset() { beginsAnew_.reset(); }

 private:
  /// Of the times. Not stored: until the next call, the service has to tell of its loss again.
  cloud::PerLogin<bool> beginsAnew_;
};
