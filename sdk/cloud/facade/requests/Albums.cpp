// Shared albums as a whole, and their members.

#include "sdk/cloud/facade/requests/AlbumAdapters.h"

using namespace facade;

namespace {

void create(std::unique_ptr<zelvar::ShareDirDirCreateMsgReq> request,
            ZelvarSDK::Block<ZelvarDirPtr> block, const QString& requestName = {}) {
  const auto made = [](const auto& response) { return dirWithShareAlbumDir(response.dir()); };
  core().createShareAlbum(std::move(request), changing(converting(std::move(block), made)),
                          utf8(requestName));
}

}  // namespace

void ZelvarSDK::inviteShareAlbum(const ZelvarDirPtr& album, uint64_t ownerUin,
                                 Block<QString> block) {
  core().inviteShareAlbum(dirItemOf(*album), ownerUin, converting(std::move(block), toText));
}

void ZelvarSDK::joinShareAlbum(const QByteArray& dirkey, StatusBlock block) {
  core().joinShareAlbum({bytes(dirkey)}, changing(status(std::move(block))));
}

void ZelvarSDK::leaveShareAlbum(const QByteArray& dirkey, StatusBlock block) {
  kickoffShareAlbum(dirkey, 0, std::move(block));
}

void ZelvarSDK::kickoffShareAlbum(const QByteArray& dirkey, uint64_t uin, StatusBlock block) {
  core().leaveShareAlbum({bytes(dirkey)}, uin, changing(status(std::move(block))));
}

void ZelvarSDK::createShareAlbum(const QString& name, const QString& desc, int64_t type,
                                 Block<ZelvarDirPtr> block, const QString& requestName) {
  auto request = std::make_unique<zelvar::ShareDirDirCreateMsgReq>();
  request->set_dir_name(utf8(name));
  if (!desc.isEmpty()) request->set_description(utf8(desc));
  request->set_album_type(static_cast<uint32_t>(type));
  create(std::move(request), std::move(block), requestName);
}

void ZelvarSDK::createShareAlbumDir(const QString& name, const QByteArray& dirkey,
                                    uint64_t ownerUin, const QByteArray& rootDirkey,
                                    Block<ZelvarDirPtr> block) {
  auto request = albumRequest<zelvar::ShareDirDirCreateMsgReq>(ownerUin, rootDirkey);
  request->set_dir_name(utf8(name));
  request->set_parent_dirkey(bytes(dirkey));
  create(std::move(request), std::move(block));
}

void ZelvarSDK::modifyShareAlbum(const QByteArray& dirkey, const QString& name, const QString& desc,
                                 StatusBlock block) {
  auto request = std::make_unique<zelvar::ShareDirDirModifyMsgReq>();
  request->set_dirkey(bytes(dirkey));
  if (!name.isEmpty()) request->set_dir_name(utf8(name));
  if (!desc.isEmpty()) request->set_description(utf8(desc));
  core().modifyShareAlbum(std::move(request), changing(status(std::move(block))));
}

void ZelvarSDK::deleteShareAlbum(const ZelvarDirPtr& album, uint64_t ownerUin,
                                 const QByteArray& rootDirkey, StatusBlock block) {
  auto request = albumRequest<zelvar::ShareDirDirDeleteMsgReq>(ownerUin, rootDirkey);
  request->set_dirkey(bytes(album->dirkey()));
  request->set_parent_dirkey(bytes(album->pdirkey()));
  core().deleteShareAlbum(std::move(request), changing(status(std::move(block))));
}

void ZelvarSDK::fetchShareAlbumList(SyncBlock<ZelvarDirList> block) {
  core().fetchShareAlbumList(
      calling(std::move(block), [](const auto& block, const auto& albums, bool finished, int code) {
        block(modelsOf(albums, dirWithShareAlbumDir), finished, errorOf(code));
      }));
}

void ZelvarSDK::fetchShareAlbumRedDot(Block<ZelvarDirList> block) {
  core().fetchShareAlbumRedDot(list(std::move(block), dirWithShareAlbumDir));
}

void ZelvarSDK::fetchShareAlbum(const QByteArray& dirkey, uint64_t, const QByteArray&,
                                SyncBlock<ZelvarDirPtr> block) {
  const auto report = [dirkey](const auto& block, const auto& album, bool finished, int code) {
    if (code != 0) return block(nullptr, finished, errorOf(code));
    const ZelvarDirPtr dir = dirWithShareAlbumDir(*album);
    dir->setDirkey(dirkey);
    block(dir, finished, {});
  };
  core().fetchShareAlbum({bytes(dirkey)}, calling(std::move(block), report));
}
