#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>

#include "sdk/cloud/albums/xpCloudShareAlbumBiz.h"

namespace zelvar {
class ShareDirFileListMsgRsp;
}

namespace cloud::albums {

/// One load of a folder in an album: the cache, then the changes since the stored version (upward),
/// then what a first load has not fetched yet (downward). Its steps run one after the other, on the
/// cache's worker and on the response thread, and keep it alive.
class FolderSync : public std::enable_shared_from_this<FolderSync> {
 public:
  using Load = xpCloudShareAlbumBiz::FolderLoads::Load;

  /// `listWrites` counts every page that is stored.
  FolderSync(Load load, AlbumId album, std::atomic<uint64_t>& listWrites);

  void fetchFileListFromDatabase();

 private:
  void fetchFileListFromNetwork();
  void loadAnew();
  void requestPage();
  void usePage(const zelvar::ShareDirFileListMsgRsp& page);
  void logCount(std::string_view step) const;

  const Load load_;
  const AlbumId album_;
  std::atomic<uint64_t>& listWrites_;

  FileList files_;  // null when the cache could not be read
  DirList dirs_;
  std::optional<std::string> version_;  // none loads the folder anew
  bool upward_ = false;
  bool hasBegunAnew_ = false;
};

}  // namespace cloud::albums
