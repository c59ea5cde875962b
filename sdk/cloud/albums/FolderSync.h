#pragma once

#include "sdk/cloud/albums/xpCloudShareAlbumBiz.h"
#include "sdk/cloud/cache/ListSync.h"

namespace zelvar {
class ShareDirFileListMsgRsp;
}

namespace cloud::albums {

/// One load of a folder in an album: from the cache, then from the service.
class FolderSync final : public ListSync<zelvar::ShareDirFileListMsgRsp> {
 public:
  using Load = xpCloudShareAlbumBiz::FolderLoads::Load;

  FolderSync(Load load, AlbumId album) : load_(std::move(load)), album_(std::move(album)) {}

  void loadFromCache();

 private:
  void begin(bool anew) override;
  void request(const ListPlace& place) override;
  PageEnd endOf(const zelvar::ShareDirFileListMsgRsp& page) const override;
  bool use(const std::shared_ptr<const zelvar::ShareDirFileListMsgRsp>& page,
           const Step& step) override;
  void fail(int code) override;

  void loadAnew();
  void deliver();
  void logCount(std::string_view step) const;

  const Load load_;
  const AlbumId album_;

  FileList files_;  // null when the cache could not be read
  DirList dirs_;
  size_t shown_ = 0;  // entries at the last delivery
  size_t added_ = 0;  // since then
};

}  // namespace cloud::albums
