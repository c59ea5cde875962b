// What a person does with the entries of a directory, and what is asked about them.

#include "base/Clock.h"
#include "base/Process.h"
#include "sdk/cloud/files/xpCloudDirBiz.h"
#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/net/Requests.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/library.pb.h"

namespace {

using cloud::Command;
using cloud::Dirkey;
using cloud::Logger;
using namespace zelvar;

constexpr Command<DiskDirCreateMsgReq, DiskDirCreateMsgRsp> kCreateCommand{"disk_manage", 2614};
constexpr Command<DiskDirFileBatchDeleteExMsgReq, DiskDirFileBatchDeleteExMsgRsp> kDeleteCommand{
    "disk_delete", 2509};
constexpr Command<DiskDirFileBatchMoveMsgReq, DiskDirFileBatchMoveMsgRsp> kMoveCommand{
    "disk_manage", 2618};
constexpr Command<DiskDirAttrModifyMsgReq, DiskDirAttrModifyMsgRsp> kRenameDirCommand{"disk_manage",
                                                                                      2615};
constexpr Command<DiskFileRenameMsgReq, DiskFileRenameMsgRsp> kRenameFileCommand{"disk_manage",
                                                                                 2605};
constexpr Command<DiskFileStarSetMsgReq, DiskFileStarSetMsgRsp> kStarCommand{"disk_manage", 2625};
constexpr Command<LibBatchQueryGroupStarMsgReq, LibBatchQueryGroupStarMsgRsp> kStarInfoCommand{
    "lib3_get", 26251};
constexpr Command<FileDetailPictureMsgReq, FileDetailPictureMsgRsp> kDetailsCommand{"common",
                                                                                    245810};

/// No more than the stars: the caller's files may have a name and a place that are long gone.
cloud::FileList starsOf(const cloud::FileList& files, bool star) {
  std::vector<cloud::FilePtr> stars;
  for (const auto& file : *files) {
    auto item = std::make_shared<FileItem>();
    item->set_file_id(file->file_id());
    item->set_star_flag(star);
    stars.push_back(std::move(item));
  }
  return cloud::makeList<FileItem>(std::move(stars));
}

}  // namespace

void xpCloudDirBiz::createDir(const Dirkey& parent, const std::string& name, DirBlock block) {
  auto request = std::make_unique<DiskDirCreateMsgReq>();
  request->set_unused_key("");
  request->set_parent_dirkey(parent.bytes);
  request->set_dir_name(name);
  Logger() << "xpCloudDirBiz::createDir - "
           << "dirkey:" << parent << ",file_name:" << name << std::endl;
  xpNetService::sendRecv(kCreateCommand, std::move(request),
                         [block = std::move(block)](int code, const auto& response) {
                           if (code != 0) return block(nullptr, code);
                           Logger() << "xpCloudDirBiz::createDir - "
                                    << "dirkey:" << Dirkey{response->dirkey()} << std::endl;
                           auto dir = std::make_shared<DirItem>();
                           dir->set_dirkey(response->dirkey());
                           dir->set_dir_name(response->dir_name());
                           dir->set_create_time(static_cast<int64_t>(response->create_time()));
                           dir->set_modify_time(static_cast<int64_t>(response->modify_time()));
                           block(dir, 0);
                         });
}

void xpCloudDirBiz::deleteDirFile(const cloud::DirList& dirs, const cloud::FileList& files,
                                  ResultBlock block) {
  auto request = std::make_unique<DiskDirFileBatchDeleteExMsgReq>();
  for (const auto& dir : *dirs) {
    DiskSimpleDirItem& entry = *request->add_dirs();
    entry.set_dirkey(dir->dirkey());
    entry.set_dir_name(dir->dir_name());
    entry.set_parent_dirkey(dir->parent_dirkey());
  }
  for (const auto& file : *files) {
    DiskSimpleFileItem& entry = *request->add_files();
    entry.set_file_id(file->file_id());
    entry.set_file_name(file->file_name());
    entry.set_parent_dirkey(file->parent_dirkey());
  }
  cloud::sendAndApply(kDeleteCommand, std::move(request), std::move(block),
                      [=, this](const cloud::Login& login, const auto&) {
                        const Lock lock(mutex_);
                        ++ownChanges_;
                        cloud::fileCache().deleteCloudDirFileList(login, {dirs, files});
                        if (login_ == login) memory_.remove({dirs, files});
                      });
}

void xpCloudDirBiz::moveDirFile(const cloud::DirList& dirs, const cloud::FileList& files,
                                const Dirkey& source, const Dirkey& destination,
                                ResultBlock block) {
  auto request = std::make_unique<DiskDirFileBatchMoveMsgReq>();
  request->set_unused_src_key("");
  request->set_src_dirkey(source.bytes);
  request->set_unused_dst_key("");
  request->set_dst_dirkey(destination.bytes);
  for (const auto& dir : *dirs) {
    BatchOpDirRename& entry = *request->add_dirs();
    entry.set_dirkey(dir->dirkey());
    entry.set_src_dir_name(dir->dir_name());
    entry.set_dst_dir_name(dir->dir_name());
  }
  for (const auto& file : *files) {
    BatchOpFileRename& entry = *request->add_files();
    entry.set_file_id(file->file_id());
    entry.set_src_file_name(file->file_name());
    entry.set_dst_file_name(file->file_name());
  }
  cloud::sendAndApply(
      kMoveCommand, std::move(request), std::move(block),
      [=, this](const cloud::Login& login, const auto&) {
        const Lock lock(mutex_);
        ++ownChanges_;
        cloud::fileCache().moveCloudDirFileList(login, source, destination, {dirs, files});
        if (login_ == login) memory_.move(source, destination, {dirs, files});
      });
}

void xpCloudDirBiz::modifyDir(const cloud::DirPtr& from, const cloud::DirPtr& to,
                              ResultBlock block) {
  auto request = std::make_unique<DiskDirAttrModifyMsgReq>();
  request->set_unused_key("");
  request->set_parent_dirkey(from->parent_dirkey());
  request->set_dirkey(from->dirkey());
  request->set_new_dir_name(to->dir_name());
  request->set_old_dir_name(from->dir_name());
  Logger() << "xpCloudDirBiz::modifyDir - "
           << "dirkey:" << cloud::keyOf(*from) << ",from:" << from->dir_name()
           << ",to:" << to->dir_name() << std::endl;
  cloud::sendForCode(kRenameDirCommand, std::move(request), std::move(block));
}

void xpCloudDirBiz::modifyFile(const cloud::FilePtr& from, const cloud::FilePtr& to,
                               ResultBlock block) {
  auto request = std::make_unique<DiskFileRenameMsgReq>();
  request->set_unused_key("");
  request->set_parent_dirkey(from->parent_dirkey());
  request->set_file_id(from->file_id());
  request->set_new_file_name(to->file_name());
  request->set_old_file_name(from->file_name());
  Logger() << "xpCloudDirBiz::modifyFile - "
           << "fileid:" << from->file_id() << ",from:" << from->file_name()
           << ",to:" << to->file_name() << std::endl;
  cloud::sendAndApply(kRenameFileCommand, std::move(request), std::move(block),
                      [=](const cloud::Login& login, const auto&) {
                        auto renamed = std::make_shared<FileItem>();
                        renamed->set_file_id(from->file_id());
                        renamed->set_file_name(to->file_name());
                        renamed->set_modify_time(base::clock().wallMs());
                        cloud::fileCache().updateCloudFileList(login,
                                                               cloud::makeList<FileItem>({renamed}),
                                                               cloud::makeList<FileItem>({from}));
                      });
}

void xpCloudDirBiz::starFile(const cloud::FileList& files, bool star, ResultBlock block) {
  auto request = std::make_unique<DiskFileStarSetMsgReq>();
  for (const auto& file : *files) {
    DiskModFileInfo& entry = *request->add_files();
    entry.set_parent_dirkey(file->parent_dirkey());
    entry.set_file_id(file->file_id());
    entry.set_file_name(file->file_name());
  }
  request->set_star(star);
  Logger() << "xpCloudDirBiz::starFile - "
           << "starStatus:" << star << ",fileCount:" << files->size() << std::endl;
  cloud::sendAndApply(kStarCommand, std::move(request), std::move(block),
                      [=, this](const cloud::Login& login, const auto&) {
                        const Lock lock(mutex_);
                        cloud::fileCache().updateCloudFileList(login, starsOf(files, star), files);
                        if (login_ == login) memory_.star(files, star);
                      });
}

void xpCloudDirBiz::fetchStarInfo(const cloud::FileList& files,
                                  xpCloudFileDBService::FilesBlock block) {
  auto request = std::make_unique<LibBatchQueryGroupStarMsgReq>();
  request->set_query_type(2);
  for (const auto& file : *files) {
    LibSimpleFileItem& entry = *request->add_files();
    entry.set_parent_dirkey(file->parent_dirkey());
    entry.set_file_id(file->file_id());
    entry.set_file_name(file->file_name());
  }
  xpNetService::sendRecv(kStarInfoCommand, std::move(request),
                         [block = std::move(block)](int code, const auto& response) {
                           if (code != 0) return block(nullptr, code);
                           block(cloud::listIn(response, response->files()), 0);
                         });
}

void xpCloudDirBiz::fetchEXIFInfo(
    const cloud::FileList& files,
    std::function<void(cloud::ListOf<PictureDetailItem> details, int code)> block) {
  auto request = std::make_unique<FileDetailPictureMsgReq>();
  for (const auto& file : *files) {
    FileItem& entry = *request->add_files();
    entry.set_file_id(file->file_id());
    entry.set_parent_dirkey(file->parent_dirkey());
    if (file->has_ext_info()) {
      entry.mutable_ext_info()->set_event_id(file->ext_info().event_id());
    }
  }
  xpNetService::sendRecv(kDetailsCommand, std::move(request),
                         [block = std::move(block)](int code, const auto& response) {
                           if (code != 0) return block(nullptr, code);
                           block(cloud::listIn(response, response->details()), 0);
                         });
}
