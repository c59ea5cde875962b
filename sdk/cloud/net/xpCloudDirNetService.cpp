#include "sdk/cloud/net/xpCloudDirNetService.h"

#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/net/xpNetService.h"
#include "sdk/cloud/protocol/directory.pb.h"

namespace {

using cloud::Dirkey;
using cloud::Logger;
using zelvar::DirItem;
using zelvar::FileItem;

constexpr cloud::Command<zelvar::DiskDirFileInfoListMsgReq, zelvar::DiskDirFileInfoListMsgRsp>
    listDirectory{"disk_get", 2222};
constexpr int kDirPageSize = 500;

const std::string logName = "xpCloudDirNetService::sendRecv - ";

// A listing tells some fields only. The others stay absent, whatever the service sends in them:
// what the cache knows of them from elsewhere (place, original) would be overwritten.

std::shared_ptr<const DirItem> added(const DirItem& from, const Dirkey& parent) {
  auto item = std::make_shared<DirItem>(from);
  item->set_parent_dirkey(parent.bytes);
  item->clear_change_status();
  item->clear_icon();
  item->clear_cover_file();
  item->clear_ext_info();
  item->mutable_ext_info()->set_album_flag(from.ext_info().album_flag());
  return item;
}

std::shared_ptr<const DirItem> deleted(const DirItem& from) {
  auto item = std::make_shared<DirItem>();
  item->set_dirkey(from.dirkey());
  item->set_parent_dirkey(from.parent_dirkey());
  return item;
}

std::shared_ptr<const FileItem> added(const FileItem& from, const Dirkey& parent) {
  auto item = std::make_shared<FileItem>(from);
  item->set_parent_dirkey(parent.bytes);
  item->clear_current_size();
  item->clear_change_status();
  item->clear_relay_data();
  item->clear_star_time();
  item->clear_ext_info();
  const zelvar::FileExtInfo& known = from.ext_info();
  zelvar::FileExtInfo& details = *item->mutable_ext_info();
  if (known.has_thumb_url()) details.set_thumb_url(known.thumb_url());
  if (known.has_taken_time()) details.set_taken_time(known.taken_time());
  if (known.has_duration()) details.set_duration(known.duration());
  if (known.has_music_info()) *details.mutable_music_info() = known.music_info();
  return item;
}

std::shared_ptr<const FileItem> deleted(const FileItem& from) {
  auto item = std::make_shared<FileItem>();
  item->set_file_id(from.file_id());
  item->set_parent_dirkey(from.parent_dirkey());
  return item;
}

void logEntry(const char* label, const DirItem& dir) {
  Logger() << logName << label << "_dirkey:" << cloud::keyOf(dir) << std::endl;
}
void logEntry(const char* label, const FileItem& file) {
  Logger() << logName << label << "_file_id:" << file.file_id() << std::endl;
}

/// Splits the entries of a response into those that are there and those that are gone.
template <class Entries, class Item = typename Entries::value_type>
void split(const Entries& entries, const Dirkey& parent, bool logged, cloud::ListOf<Item>& there,
           cloud::ListOf<Item>& gone) {
  std::vector<std::shared_ptr<const Item>> kept;
  std::vector<std::shared_ptr<const Item>> removed;
  for (const Item& entry : entries) {
    const bool isGone = entry.change_status() == 1;
    if (logged) logEntry(isGone ? "delete" : "add", entry);
    isGone ? removed.push_back(deleted(entry)) : kept.push_back(added(entry, parent));
  }
  there = cloud::makeList<Item>(std::move(kept));
  gone = cloud::makeList<Item>(std::move(removed));
}

}  // namespace

void xpCloudDirNetService::sendRecv(const cloud::Login& login, const Dirkey& dirkey,
                                    const std::string& localVersion, bool upward,
                                    cloud::MessageBlock<cloud::DirPage> callback) {
  const int loadType = upward ? 0 : 1;
  auto request = std::make_unique<zelvar::DiskDirFileInfoListMsgReq>();
  request->set_dirkey(dirkey.bytes);
  request->set_load_type(loadType);
  request->set_local_version(localVersion);
  request->set_page_size(kDirPageSize);
  request->set_extra_6(true);
  Logger() << logName << "dirkey:" << dirkey << ",load_type:" << loadType
           << ",local_version:" << localVersion << std::endl;

  xpNetService::sendList(
      listDirectory, std::move(request),
      [dirkey, callback = std::move(callback)](int code, const auto& response) {
        if (code != 0) {
          Logger() << logName << "dirkey:" << dirkey << ",errorcode:" << code << std::endl;
          return callback(code, nullptr);
        }
        const bool logged = Logger().wanted();
        cloud::DirPage page{.version = response->server_version(),
                            .finished = response->finish_flag()};
        split(response->dirs(), dirkey, logged, page.dirsAdded, page.dirsDeleted);
        split(response->files(), dirkey, logged, page.filesAdded, page.filesDeleted);
        Logger() << logName << "dirkey:" << dirkey << ",add_dir_count:" << page.dirsAdded->size()
                 << ",delete_dir_count:" << page.dirsDeleted->size()
                 << ",add_file_count:" << page.filesAdded->size()
                 << ",delete_file_count:" << page.filesDeleted->size() << std::endl;
        callback(0, std::make_shared<const cloud::DirPage>(std::move(page)));
      },
      login);
}
