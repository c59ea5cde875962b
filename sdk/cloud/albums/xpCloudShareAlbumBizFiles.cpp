// The folders and files in albums: loads, changes and transfers.

#include "sdk/cloud/albums/AlbumRequests.h"
#include "sdk/cloud/albums/FolderSync.h"
#include "sdk/cloud/protocol/albumfile.pb.h"
#include "sdk/cloud/protocol/place.pb.h"

namespace {

using cloud::AlbumId;
using cloud::Command;
using cloud::Dirkey;
using cloud::DirList;
using cloud::FileId;
using cloud::FileList;
using cloud::ResponseBlock;
using cloud::ResultBlock;
using namespace cloud::albums;
using namespace zelvar;

constexpr auto kUpload = command<ShareDirFileUploadMsgReq, ShareDirFileUploadMsgRsp>(245220);
constexpr auto kDeleteFiles =
    command<ShareDirDirFileBatchDeleteMsgReq, ShareDirDirFileBatchDeleteMsgRsp>(245221);
constexpr auto kFile = command<ShareDirFileMsgReq, ShareDirFileMsgRsp>(245223);
constexpr auto kDownload =
    command<ShareDirFileBatchDownloadMsgReq, ShareDirFileBatchDownloadMsgRsp>(245227);
constexpr auto kRename = command<ShareDirFileModifyMsgReq, ShareDirFileModifyMsgRsp>(245228);
constexpr auto kMove =
    command<ShareDirDirFileBatchMoveMsgReq, ShareDirDirFileBatchMoveMsgRsp>(245229);
constexpr auto kCopyIn =
    command<ShareDirDirFileCopyFromZelvarMsgReq, ShareDirDirFileCopyFromZelvarMsgRsp>(245230);
constexpr auto kCopyOut =
    command<ShareDirDirFileCopyToZelvarMsgReq, ShareDirDirFileCopyToZelvarMsgRsp>(245231);
constexpr auto kPreview = command<ShareDirFileAbsMsgReq, ShareDirFileAbsMsgRsp>(245232);
constexpr Command<ShareDirFileDetailMsgReq, ShareDirFileDetailMsgRsp> kDetails{"common", 245236};
constexpr Command<GetPoiInfoByLongLatMsgReq, GetPoiInfoByLongLatMsgRsp> kPlaces{"map_proxy",
                                                                                243600};

enum ItemType { kFileItem = 0, kDirItem = 1 };

/// A move or a copy; the entries keep their names.
template <class Request, class Response>
void sendBatch(const Command<Request, Response>& batch, const DirList& dirs, const FileList& files,
               const Dirkey& source, const Dirkey& destination, const AlbumId& album,
               ResultBlock block) {
  auto request = album.request<Request>();
  request->set_unused_src_key("");
  request->set_src_dirkey(source.bytes);
  request->set_unused_dst_key("");
  request->set_dst_dirkey(destination.bytes);
  for (const cloud::DirPtr& dir : *dirs) {
    BatchOpDirRename& entry = *request->add_dirs();
    entry.set_dirkey(dir->dirkey());
    entry.set_src_dir_name(dir->dir_name());
    entry.set_dst_dir_name(dir->dir_name());
  }
  for (const cloud::FilePtr& file : *files) {
    BatchOpFileRename& entry = *request->add_files();
    entry.set_file_id(file->file_id());
    entry.set_src_file_name(file->file_name());
    entry.set_dst_file_name(file->file_name());
  }
  cloud::sendForCode(batch, std::move(request), std::move(block));
}

}  // namespace

void xpCloudShareAlbumBiz::fetchShareAlbumDir(const Dirkey& dirkey,
                                              std::function<void(cloud::DirPtr, int)> block) {
  cache().fetchShareDir(cloud::currentLogin(), dirkey, std::move(block));
}

void xpCloudShareAlbumBiz::fetchShareAlbumFileList(const Dirkey& dirkey, const AlbumId& album,
                                                   FolderLoads::Block block) {
  if (const auto load = folderLoads_.join(dirkey, std::move(block))) {
    std::make_shared<FolderSync>(*load, album)->loadFromCache();
  }
}

void xpCloudShareAlbumBiz::fetchShareAlbumFile(const FileId& id, const Dirkey& parent,
                                               const AlbumId& album, FileLoads::Block block) {
  const auto load = fileLoads_.join(id, std::move(block));
  if (!load) return;
  cache().fetchFile(load->login, id, [=, this](const auto& file, const auto& response, int code) {
    if (code == 0 && file) {
      logStep("fetchFileFromDatabase") << "fileID:" << id << std::endl;
      load->deliver(file, response, false, 0);
    }
    fetchFileFromNetwork(*load, parent, album);
  });
}

void xpCloudShareAlbumBiz::fetchFileFromNetwork(const FileLoads::Load& load, const Dirkey& parent,
                                                const AlbumId& album) {
  const auto log = [load] {
    logStep("fetchFileFromNetwork") << "fileID:" << load.key << std::endl;
  };
  log();
  auto request = album.request<ShareDirFileMsgReq>();
  request->set_file_id(load.key.text);
  request->set_parent_dirkey(parent.bytes);
  const auto onResponse = [=](int code, const auto& response) {
    if (code != 0) return load.finish(nullptr, nullptr, true, code);
    const cloud::FilePtr file(response, &response->file());
    cache().updateFile(load.login, response);
    log();
    load.finish(file, response, true, 0);
  };
  xpNetService::sendList(kFile, std::move(request), onResponse, load.login);
}

void xpCloudShareAlbumBiz::fetchShareAlbumFileEXIF(const FileId& id, const Dirkey& parent,
                                                   const AlbumId& album,
                                                   ResponseBlock<ShareDirFileDetailMsgRsp> block) {
  auto request = album.request<ShareDirFileDetailMsgReq>();
  ShareDirSimpleFileItem& file = *request->add_files();
  file.set_file_id(id.text);
  file.set_parent_dirkey(parent.bytes);
  cloud::sendForResponse(kDetails, std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::fetchShareAlbumPOI(std::unique_ptr<GetPoiInfoByLongLatMsgReq> request,
                                              ResponseBlock<GetPoiInfoByLongLatMsgRsp> block) {
  cloud::sendForResponse(kPlaces, std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::deleteShareAlbumDirFile(const DirList& dirs, const FileList& files,
                                                   const Dirkey& parent, const AlbumId& album,
                                                   ResultBlock block) {
  auto request = album.request<ShareDirDirFileBatchDeleteMsgReq>();
  request->set_parent_dirkey(parent.bytes);
  for (const cloud::FilePtr& file : *files) {
    FileItem& entry = *request->add_files();
    entry.set_file_id(file->file_id());
    entry.set_file_name(file->file_name());
  }
  for (const cloud::DirPtr& dir : *dirs) {
    DirItem& entry = *request->add_dirs();
    entry.set_dirkey(dir->dirkey());
    entry.set_dir_name(dir->dir_name());
  }
  cloud::sendAndApply(kDeleteFiles, std::move(request), std::move(block),
                      [=](const cloud::Login& login, const auto&) {
                        for (const auto& file : *files)
                          cache().deleteFile(login, {file->file_id()});
                        for (const auto& dir : *dirs) cache().deleteDir(login, cloud::keyOf(*dir));
                      });
}

void xpCloudShareAlbumBiz::moveShareAlbumDirFile(const DirList& dirs, const FileList& files,
                                                 const Dirkey& source, const Dirkey& destination,
                                                 const AlbumId& album, ResultBlock block) {
  sendBatch(kMove, dirs, files, source, destination, album, std::move(block));
}

void xpCloudShareAlbumBiz::copyShareAlbumDirFileToZelvar(const DirList& dirs, const FileList& files,
                                                         const Dirkey& source,
                                                         const Dirkey& destination,
                                                         const AlbumId& album, ResultBlock block) {
  sendBatch(kCopyOut, dirs, files, source, destination, album, std::move(block));
}

void xpCloudShareAlbumBiz::copyShareAlbumDirFileFromZelvar(
    const DirList& dirs, const FileList& files, const Dirkey& source, const Dirkey& destination,
    const AlbumId& album, ResultBlock block) {
  sendBatch(kCopyIn, dirs, files, source, destination, album, std::move(block));
}

void xpCloudShareAlbumBiz::modifyShareAlbumDir(const DirItem& dir, const std::string& newName,
                                               const AlbumId& album, ResultBlock block) {
  auto request = album.request<ShareDirDirModifyMsgReq>();
  request->set_dirkey(dir.dirkey());
  request->set_dir_name(newName);
  modifyShareAlbum(std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::modifyShareAlbumFile(const FileItem& file, const std::string& newName,
                                                const AlbumId& album, ResultBlock block) {
  auto request = album.request<ShareDirFileModifyMsgReq>();
  request->set_item_type(kFileItem);
  request->set_unused_key("");
  request->set_parent_dirkey(file.parent_dirkey());
  request->set_file_id(file.file_id());
  request->set_old_name(file.file_name());
  request->set_new_name(newName);
  cloud::sendForCode(kRename, std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::modifyShareDirDir(const DirItem& dir, const std::string& newName,
                                             const AlbumId& album, ResultBlock block) {
  auto request = album.request<ShareDirFileModifyMsgReq>();
  request->set_item_type(kDirItem);
  request->set_parent_dirkey(dir.parent_dirkey());
  request->set_dirkey(dir.dirkey());
  request->set_old_name(dir.dir_name());
  request->set_new_name(newName);
  cloud::sendForCode(kRename, std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::uploadShareAlbumFile(std::unique_ptr<ShareDirFileUploadMsgReq> request,
                                                ResponseBlock<ShareDirFileUploadMsgRsp> block) {
  cloud::sendForResponse(kUpload, std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::downloadShareAlbumFile(
    std::unique_ptr<ShareDirFileBatchDownloadMsgReq> request,
    ResponseBlock<ShareDirFileBatchDownloadMsgRsp> block) {
  cloud::sendForResponse(kDownload, std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::previewShareAlbumFile(std::unique_ptr<ShareDirFileAbsMsgReq> request,
                                                 ResponseBlock<ShareDirFileAbsMsgRsp> block) {
  cloud::sendForResponse(kPreview, std::move(request), std::move(block));
}
