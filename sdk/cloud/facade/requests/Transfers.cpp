// What is asked before content moves: uploads, downloads, previews, links, other clouds.

#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"
#include "sdk/cloud/protocol/copy.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"

using namespace facade;

namespace {

zelvar::FileItem contentOf(const ZelvarFile& file) {
  zelvar::FileItem item;
  if (!file.name().isNull()) item.set_file_name(utf8(file.name()));
  item.set_file_size(static_cast<int64_t>(file.size()));
  item.set_sha(bytes(file.sha()));
  zelvar::FileExtInfo& media = *item.mutable_ext_info() = mediaOf(file);
  media.set_orig_sha(bytes(file.origSHA()));
  media.set_orig_size(file.origSize());
  return item;
}

/// Writes the response to an upload's or a backup's check into the file.
auto fillingUpload(ZelvarFilePtr file, ZelvarSDK::Block<ZelvarFilePtr> block) {
  return calling(std::move(block), [file](const auto& block, const auto& response, int code) {
    if (code != 0) return block(file, errorOf(code));
    if (response.has_file_id()) file->setFid(toText(response.file_id()));
    setUploadServer(*file, response);
    if constexpr (requires { response.backup_path(); }) {
      file->setBackupPath(toText(response.backup_path()));
    }
    block(file, {});
  });
}

/// For responses that tell nothing.
auto ignoringResponse(ZelvarSDK::StatusBlock block) {
  return [report = status(std::move(block))](const auto&, int code) { report(code); };
}

}  // namespace

void ZelvarSDK::checkUploadFile(const ZelvarFilePtr& file, Block<ZelvarFilePtr> block) {
  zelvar::FileItem item = contentOf(*file);
  item.set_relay_data("");
  item.set_parent_dirkey(bytes(file->pdirkey()));
  core().checkUploadFile(item, fillingUpload(file, std::move(block)));
}

void ZelvarSDK::checkBackupFile(const ZelvarFilePtr& file, bool isAuto,
                                Block<ZelvarFilePtr> block) {
  core().checkBackupFile(contentOf(*file), isAuto, fillingUpload(file, std::move(block)));
}

void ZelvarSDK::checkDownloadFile(const ZelvarFilePtr& file, int64_t type,
                                  Block<ZelvarFilePtr> block) {
  core().checkDownloadFile(static_cast<uint32_t>(type), fileItemOf(*file),
                           converting(std::move(block), [file](const auto& item) {
                             setDownloadAddresses(*file, item);
                             return file;
                           }));
}

void ZelvarSDK::checkDownloadFile(const ZelvarFilePtr& file, Block<ZelvarFilePtr> block) {
  checkDownloadFile(file, 0, std::move(block));
}

void ZelvarSDK::checkDownloadShareFile(const ZelvarFilePtr& file, const QString& shareKey,
                                       Block<QString> block) {
  zelvar::FileItem item = fileItemOf(*file);
  item.set_file_size(static_cast<int64_t>(file->size()));
  core().checkDownloadShareFile(utf8(shareKey), item, converting(std::move(block), toText));
}

void ZelvarSDK::checkPreviewFile(const ZelvarFilePtr& file, Block<QVariantMap> block) {
  core().checkPreviewFile(
      fileItemOf(*file),
      converting(std::move(block), previewServerOf<zelvar::DiskFileDocDownloadAbsMsgRsp>));
}

void ZelvarSDK::checkShareDir(const ZelvarDirList& dirs, const ZelvarFileList& files,
                              Block<QString> block) {
  ZelvarFileList plainFiles;
  std::vector<std::string> noteIds;
  for (const ZelvarFilePtr& file : files) {
    if (dynamic_cast<const ZelvarNote*>(file.get())) {
      noteIds.push_back(utf8(file->fid()));
    } else {
      plainFiles << file;
    }
  }
  core().checkShareFile(itemsOf(dirs, dirItemOf), itemsOf(plainFiles, fileItemOf), noteIds,
                        converting(std::move(block), toText));
}

void ZelvarSDK::saveShareData(const QString& shareKey, const QByteArray& dstDirkey,
                              StatusBlock block) {
  core().saveShareData(utf8(shareKey), {bytes(dstDirkey)}, changing(status(std::move(block))));
}

void ZelvarSDK::copyFromOtherCloud(uint32_t appid, uint64_t fromUin, const QByteArray& fromSrc,
                                   const ZelvarFilePtr& file, const QByteArray& toDir,
                                   StatusBlock block) {
  auto request = std::make_unique<zelvar::DiskFileCopyFromOtherBidMsgReq>();
  request->set_src_uin(fromUin);
  request->set_src_bid(appid);
  request->set_src_key(bytes(fromSrc));
  request->set_file_size(file->size());
  request->set_unused_key("");
  request->set_dst_dirkey(bytes(toDir));
  if (!file->name().isNull()) request->set_file_name(utf8(file->name()));
  if (!file->sha().isNull()) request->set_sha(bytes(file->sha()));
  if (file->width() != 0 || file->height() != 0) {
    request->mutable_ext_info()->set_width(static_cast<uint32_t>(file->width()));
    request->mutable_ext_info()->set_height(static_cast<uint32_t>(file->height()));
  }
  core().copyFromOtherCloud(std::move(request), ignoringResponse(std::move(block)));
}

void ZelvarSDK::copyToOtherCloud(const ZelvarFilePtr& file, uint32_t toAppid, uint64_t toUin,
                                 const QByteArray& toDst, StatusBlock block) {
  auto request = std::make_unique<zelvar::DiskFileCopyToOtherBidMsgReq>();
  request->set_parent_dirkey(bytes(file->pdirkey()));
  request->set_file_id(utf8(file->fid()));
  request->set_dst_appid(toAppid);
  request->set_dst_uin(toUin);
  request->set_dst_key(bytes(toDst));
  request->set_unused_key("");
  if (!file->name().isNull()) request->set_file_name(utf8(file->name()));
  if (!file->sha().isNull()) request->set_sha(bytes(file->sha()));
  if (file->size() != 0) request->set_file_size(file->size());
  core().copyToOtherCloud(std::move(request), ignoringResponse(std::move(block)));
}
