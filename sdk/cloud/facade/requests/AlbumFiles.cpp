// The folders and files in shared albums: listing, changes, copies and transfers.

#include "sdk/cloud/facade/requests/AlbumAdapters.h"
#include "sdk/cloud/protocol/albumfile.pb.h"

using namespace facade;

void ZelvarSDK::fetchShareAlbumFileList(const QByteArray& dirkey, uint64_t ownerUin,
                                        const QByteArray& rootDirkey,
                                        SyncBlock<ZelvarFileList, ZelvarDirList> block) {
  const auto report = [dirkey](const auto& block, const cloud::FileList& fileItems,
                               const cloud::DirList& dirItems, bool finished, int code) {
    const ZelvarFileList files = filesOf(fileItems);
    const ZelvarDirList dirs = modelsOf(dirItems, dirWithDirItem);
    for (const ZelvarFilePtr& file : files) {
      file->setPdirkey(dirkey);
      file->setIsShare(true);
    }
    for (const ZelvarDirPtr& dir : dirs) dir->setPdirkey(dirkey);
    block(files, dirs, finished, errorOf(code));
  };
  core().fetchShareAlbumFileList({bytes(dirkey)}, albumId(ownerUin, rootDirkey),
                                 calling(std::move(block), report));
}

void ZelvarSDK::fetchShareAlbumFile(const QString& fileID, const QByteArray& dirkey,
                                    uint64_t ownerUin, const QByteArray& rootDirkey,
                                    SyncBlock<ZelvarFilePtr, bool> block) {
  const auto report = [](const auto& block, const cloud::FilePtr& item, const auto& response,
                         bool finished, int code) {
    if (code != 0) return block(nullptr, false, finished, errorOf(code));
    const ZelvarFilePtr file = fileWithFileItem(*item);
    if (response) {
      file->setLikeList(modelsOf(response->likes(), userWithShareAlbumUser));
      file->setCommentList(modelsOf(response->comments(), commentWithShareAlbumComment));
      file->setIsShare(true);
    }
    block(file, response && response->comment_flag(), finished, {});
  };
  core().fetchShareAlbumFile({utf8(fileID)}, {bytes(dirkey)}, albumId(ownerUin, rootDirkey),
                             calling(std::move(block), report));
}

void ZelvarSDK::fetchShareAlbumEXIFInfo(const QString& fileID, const QByteArray& dirkey,
                                        uint64_t ownerUin, const QByteArray& rootDirkey,
                                        Block<ZelvarEXIFList> block) {
  const auto convert = [](const auto& response) {
    return modelsOf(response.details(), exifWithItem);
  };
  core().fetchShareAlbumFileEXIF({utf8(fileID)}, {bytes(dirkey)}, albumId(ownerUin, rootDirkey),
                                 converting(std::move(block), convert));
}

// Changes.

void ZelvarSDK::deleteShareAlbumDir(const ZelvarDirList& dirs, const ZelvarFileList& files,
                                    const QByteArray& dirkey, uint64_t ownerUin,
                                    const QByteArray& rootDirkey, StatusBlock block) {
  core().deleteShareAlbumDirFile(itemsOf(dirs, dirItemOf), itemsOf(files, fileItemOf),
                                 {bytes(dirkey)}, albumId(ownerUin, rootDirkey),
                                 changing(status(std::move(block))));
}

void ZelvarSDK::moveShareAlbumDir(const ZelvarDirList& dirs, const ZelvarFileList& files,
                                  const QByteArray& fromDir, const QByteArray& toDir,
                                  uint64_t ownerUin, const QByteArray& rootDirkey,
                                  StatusBlock block) {
  core().moveShareAlbumDirFile(itemsOf(dirs, dirItemOf), itemsOf(files, fileItemOf),
                               {bytes(fromDir)}, {bytes(toDir)}, albumId(ownerUin, rootDirkey),
                               changing(status(std::move(block))));
}

void ZelvarSDK::modifyShareAlbumDir(const ZelvarDirPtr& dir, const ZelvarDirPtr& toDir,
                                    uint64_t ownerUin, const QByteArray& rootDirkey,
                                    StatusBlock block) {
  core().modifyShareAlbumDir(dirItemOf(*dir), utf8(toDir->name()), albumId(ownerUin, rootDirkey),
                             changing(status(std::move(block))));
}

void ZelvarSDK::renameShareDirFile(const ZelvarFilePtr& file, const ZelvarFilePtr& toFile,
                                   uint64_t ownerUin, const QByteArray& rootDirkey,
                                   StatusBlock block) {
  core().modifyShareAlbumFile(fileItemOf(*file), utf8(toFile->name()),
                              albumId(ownerUin, rootDirkey), changing(status(std::move(block))));
}

void ZelvarSDK::renameShareDirDir(const ZelvarDirPtr& dir, const ZelvarDirPtr& toDir,
                                  uint64_t ownerUin, const QByteArray& rootDirkey,
                                  StatusBlock block) {
  core().modifyShareDirDir(dirItemOf(*dir), utf8(toDir->name()), albumId(ownerUin, rootDirkey),
                           changing(status(std::move(block))));
}

// Copies and transfers.

void ZelvarSDK::copyShareAlbumDirFileToZelvar(const ZelvarDirList& dirs,
                                              const ZelvarFileList& files,
                                              const QByteArray& fromDir, const QByteArray& toDir,
                                              uint64_t ownerUin, const QByteArray& rootDirkey,
                                              StatusBlock block) {
  core().copyShareAlbumDirFileToZelvar(
      itemsOf(dirs, dirItemOf), itemsOf(files, fileItemOf), {bytes(fromDir)}, {bytes(toDir)},
      albumId(ownerUin, rootDirkey), changing(status(std::move(block))));
}

void ZelvarSDK::copyShareAlbumDirFileFromZelvar(const ZelvarDirList& dirs,
                                                const ZelvarFileList& files,
                                                const QByteArray& fromDir, const QByteArray& toDir,
                                                uint64_t ownerUin, const QByteArray& rootDirkey,
                                                StatusBlock block) {
  core().copyShareAlbumDirFileFromZelvar(
      itemsOf(dirs, dirItemOf), itemsOf(files, fileItemOf), {bytes(fromDir)}, {bytes(toDir)},
      albumId(ownerUin, rootDirkey), changing(status(std::move(block))));
}

void ZelvarSDK::uploadShareAlbumFile(const ZelvarFilePtr& file, const QString& batch,
                                     const QString& descText, int64_t total, int64_t index,
                                     uint64_t ownerUin, const QByteArray& rootDirkey,
                                     Block<ZelvarFilePtr> block) {
  auto request = albumRequest<zelvar::ShareDirFileUploadMsgReq>(ownerUin, rootDirkey);
  request->set_parent_dirkey(bytes(file->pdirkey()));
  if (!file->name().isNull()) request->set_file_name(utf8(file->name()));
  request->set_sha(bytes(file->sha()));
  request->set_file_size(file->size());
  zelvar::FileExtInfo& media = *request->mutable_ext_info() = mediaOf(*file);
  media.set_width(static_cast<uint32_t>(file->width()));
  media.set_height(static_cast<uint32_t>(file->height()));
  zelvar::ShareDirBatch& place = *request->mutable_batch();
  place.set_batch_id(utf8(batch));
  place.set_total(static_cast<uint32_t>(total));
  place.set_index(static_cast<uint32_t>(index));
  if (!descText.isEmpty()) place.set_description(utf8(descText));

  const auto fill = [file](const auto& block, const auto& response, int code) {
    if (code == 0) {
      file->setFid(toText(response.file_id()));
      file->setName(toText(response.file_name()));
      setUploadServer(*file, response);
    }
    block(file, errorOf(code));
  };
  core().uploadShareAlbumFile(std::move(request), calling(std::move(block), fill));
}

void ZelvarSDK::downloadShareAlbumFile(const ZelvarFilePtr& file, uint64_t ownerUin,
                                       const QByteArray& rootDirkey, int64_t downloadType,
                                       Block<ZelvarFilePtr> block) {
  auto request = albumRequest<zelvar::ShareDirFileBatchDownloadMsgReq>(ownerUin, rootDirkey);
  request->set_download_type(static_cast<uint32_t>(downloadType));
  zelvar::ShareDirSimpleFileItem& item = *request->add_files();
  item.set_file_id(utf8(file->fid()));
  item.set_file_name(utf8(file->name()));
  item.set_parent_dirkey(bytes(file->pdirkey()));

  const auto fill = [file](const auto& block, const auto& response, int code) {
    // A success without an address would leave the transfer waiting for ever.
    if (response.files().empty()) return fail(block, code != 0 ? code : cloud::responseNotRead);
    for (const auto& addresses : response.files()) {
      setDownloadAddresses(*file, addresses);
      block(file, {});
    }
  };
  core().downloadShareAlbumFile(std::move(request), calling(std::move(block), fill));
}

void ZelvarSDK::previewShareAlbumFile(const ZelvarFilePtr& file, uint64_t ownerUin,
                                      const QByteArray& rootDirkey, Block<QVariantMap> block) {
  auto request = albumRequest<zelvar::ShareDirFileAbsMsgReq>(ownerUin, rootDirkey);
  request->set_parent_dirkey(bytes(file->pdirkey()));
  request->set_file_id(utf8(file->fid()));
  core().previewShareAlbumFile(
      std::move(request),
      converting(std::move(block), previewServerOf<zelvar::ShareDirFileAbsMsgRsp>));
}
