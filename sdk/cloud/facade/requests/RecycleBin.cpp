// The recycle bin.

#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"
#include "sdk/cloud/protocol/recycle.pb.h"

using namespace facade;

namespace {

ZelvarRecycleFilePtr recycledFileOf(const zelvar::DiskRecycleListFileRspItem& item) {
  auto file = std::make_shared<ZelvarRecycleFile>();
  file->setFid(toText(item.file_id()));
  file->setName(toText(item.file_name()));
  file->setDtimeInMs(item.delete_time());
  file->setTtlInMs(item.time_left());
  file->setSize(item.file_size());
  file->setSha(toData(item.sha()));
  file->setMd5(toData(item.md5()));
  file->setThumbUrl(toText(item.thumb_url()));
  file->setCookieName(toText(item.cookie_name()));
  file->setCookieValue(toText(item.cookie_value()));
  file->setDuration(item.duration());
  return file;
}

ZelvarRecycleDirPtr recycledDirOf(const zelvar::DiskRecycleListDirRspItem& item) {
  auto dir = std::make_shared<ZelvarRecycleDir>();
  dir->setDirkey(toData(item.dirkey()));
  dir->setName(toText(item.dir_name()));
  dir->setDtimeInMs(item.delete_time());
  dir->setTtlInMs(item.time_left());
  return dir;
}

// Restoring and clearing name their items and report on them alike.

template <class Request>
std::unique_ptr<Request> batchOf(const ZelvarFileList& files, const ZelvarDirList& dirs) {
  auto request = std::make_unique<Request>();
  for (const ZelvarFilePtr& file : files) request->add_files()->set_file_id(utf8(file->fid()));
  for (const ZelvarDirPtr& dir : dirs) request->add_dirs()->set_dirkey(bytes(dir->dirkey()));
  return request;
}

auto itemResults(ZelvarSDK::RecycleBlock block) {
  return converting(std::move(block), [](const auto& response) {
    const auto resultOf = [](const auto& item) {
      return platform::Error{"ZelvarSDK", item.ret_code(), toText(item.ret_msg()), {}};
    };
    QHash<QString, platform::Error> files;
    QHash<QByteArray, platform::Error> dirs;
    for (const auto& item : response.files()) {
      const QString id = toText(item.file_id());
      if (!id.isNull()) files.insert(id, resultOf(item));
    }
    for (const auto& item : response.dirs()) dirs.insert(toData(item.dirkey()), resultOf(item));
    return std::tuple(files, dirs);
  });
}

}  // namespace

void ZelvarSDK::fetchRecycleList(
    uint32_t start, uint32_t count, bool reverseOrder,
    std::function<void(ZelvarRecycleFileList, ZelvarRecycleDirList, bool, Error)> block) {
  auto request = std::make_unique<zelvar::DiskRecycleListMsgReq>();
  request->set_start(start);
  request->set_count(count);
  request->set_extra_3(0);
  request->set_extra_4(2);
  request->set_reverse_order(reverseOrder);
  request->set_extra_6(true);
  const auto pageOf = [](const zelvar::DiskRecycleListMsgRsp& page) {
    return std::tuple(modelsOf(page.files(), recycledFileOf), modelsOf(page.dirs(), recycledDirOf),
                      page.finish_flag());
  };
  core().fetchRecycleList(std::move(request), converting(std::move(block), pageOf));
}

void ZelvarSDK::restoreRecycleFile(const ZelvarFileList& files, const ZelvarDirList& dirs,
                                   RecycleBlock block) {
  core().restoreRecycleItem(batchOf<zelvar::DiskRecycleDirFileBatchRestoreMsgReq>(files, dirs),
                            changing(itemResults(std::move(block))));
}

void ZelvarSDK::clearRecycleFile(const ZelvarFileList& files, const ZelvarDirList& dirs,
                                 RecycleBlock block) {
  core().clearRecycleItem(batchOf<zelvar::DiskRecycleDirFileClearMsgReq>(files, dirs),
                          changing(itemResults(std::move(block))));
}

void ZelvarSDK::fetchRecycleNum(Block<uint64_t, uint64_t, uint64_t, uint64_t> block) {
  core().fetchRecycleNum(converting(std::move(block), [](const auto& counts) {
    return std::tuple(counts.overdue_num_2(), counts.overdue_num_1(), counts.total_num_4(),
                      counts.total_num_5());
  }));
}
