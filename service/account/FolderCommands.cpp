#include "base/Clock.h"
#include "base/Text.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "service/account/Account.h"
#include "service/account/BinTime.h"
#include "service/account/Items.h"

namespace service {
namespace {

void listFolder(const View& account, const zelvar::DiskDirFileInfoListMsgReq& request,
                zelvar::DiskDirFileInfoListMsgRsp& reply) {
  const Entry folder = account.tree.folder(account.user, request.dirkey());
  const int most = request.page_size() ? static_cast<int>(request.page_size()) : 500;
  const Page page =
      account.tree.listFolder(folder, request.load_type() == 1, request.local_version(), most);
  checkLogins(account, request.local_version());
  for (const Entry& entry : page.entries) {
    if (entry.isFolder) {
      fill(entry, *reply.add_dirs());
    } else if (isListed(account, entry)) {
      fill(account, entry, *reply.add_files());
    }
  }
  fillEndOfPage(account, page, folder, reply);
}

void listChangedFolders(const View& account,
                        const zelvar::DiskDirChangedTimeStampGetMsgReq& request,
                        zelvar::DiskDirChangedTimeStampGetMsgRsp& reply) {
  const std::string logins = loginsOf(account);
  const std::string_view known = request.local_version();
  int64_t from = base::toNumber<int64_t>(known.substr(0, known.find(':'))).value_or(0);
  if (!known.ends_with(logins) || !account.tree.knowsChange(account.user, from)) from = 0;
  for (const std::string& key : account.tree.foldersSince(account.user, from)) {
    reply.add_dirs()->set_dirkey(key);
  }
  reply.set_server_version(std::to_string(account.tree.lastChange(account.user)) + logins);
}

void createFolder(Account& account, const zelvar::DiskDirCreateMsgReq& request,
                  zelvar::DiskDirCreateMsgRsp& reply) {
  const std::optional<Entry> parent = account.tree.find(account.user, request.parent_dirkey());
  if (!parent || !parent->isFolder || parent->bin) throw Refusal{Code::noParent};
  const Entry folder = account.tree.makeFolder(*parent, request.dir_name());
  account.feed.add(RecentFeed::Activity::madeFolder, folder);
  reply.set_dirkey(folder.key);
  reply.set_dir_name(folder.name);
  reply.set_create_time(static_cast<uint64_t>(folder.created));
  reply.set_modify_time(static_cast<uint64_t>(folder.modified));
}

void removeItems(Account& account, const zelvar::DiskDirFileBatchDeleteExMsgReq& request,
                 zelvar::DiskDirFileBatchDeleteExMsgRsp&) {
  passBinTime(account, base::clock().wallMs());
  const auto throwAway = [&](const std::string& key, const std::string& parentKey, Code missing) {
    const std::optional<Entry> entry = account.tree.find(account.user, key);
    if (!entry) throw Refusal{missing};
    // An earlier request has thrown it away already, and its response was lost.
    if (entry->bin) return;
    // Another device has moved it since this one looked.
    if (entry->parentKey != parentKey) throw Refusal{missing};
    account.tree.throwAway(*entry);
  };
  for (const auto& each : request.dirs()) {
    throwAway(each.dirkey(), each.parent_dirkey(), Code::noFolder);
  }
  for (const auto& each : request.files()) {
    throwAway(each.file_id(), each.parent_dirkey(), Code::noFile);
  }
}

void moveItems(Account& account, const zelvar::DiskDirFileBatchMoveMsgReq& request,
               zelvar::DiskDirFileBatchMoveMsgRsp&) {
  const Entry to = account.tree.folder(account.user, request.dst_dirkey());
  const auto moveOne = [&](const std::string& key, const std::string& knownName,
                           const std::string& name, Code missing) {
    const std::optional<Entry> entry = account.tree.find(account.user, key);
    if (!entry || entry->bin) throw Refusal{missing};
    // An earlier request has moved it already, and its response was lost.
    if (entry->parent == to.id) return;
    if (entry->parentKey != request.src_dirkey()) throw Refusal{missing};
    // The sender's name for it may be out of date, so only a different one is a new name. A taken
    // one would stop all the others.
    const bool renames = !name.empty() && name != knownName;
    account.tree.move(*entry, to, renames ? name : account.tree.freeName(to, entry->name));
  };
  for (const auto& each : request.dirs()) {
    moveOne(each.dirkey(), each.src_dir_name(), each.dst_dir_name(), Code::noFolder);
  }
  for (const auto& each : request.files()) {
    moveOne(each.file_id(), each.src_file_name(), each.dst_file_name(), Code::noFile);
  }
}

void renameFolder(Account& account, const zelvar::DiskDirAttrModifyMsgReq& request,
                  zelvar::DiskDirAttrModifyMsgRsp&) {
  account.tree.rename(account.tree.folder(account.user, request.dirkey()), request.new_dir_name());
}

void renameFile(Account& account, const zelvar::DiskFileRenameMsgReq& request,
                zelvar::DiskFileRenameMsgRsp&) {
  account.tree.rename(account.tree.file(account.user, request.file_id()), request.new_file_name());
}

void starFiles(Account& account, const zelvar::DiskFileStarSetMsgReq& request,
               zelvar::DiskFileStarSetMsgRsp&) {
  for (const auto& each : request.files()) {
    account.tree.star(account.tree.file(account.user, each.file_id()), request.star());
  }
}

}  // namespace

std::vector<Command> folderCommands() {
  return {
      command(2222, &listFolder),
      command(2223, &listChangedFolders),
      withReserve(DiskReserve::Use::throwAway, command(2509, &removeItems)),
      command(2605, &renameFile),
      once(command(2614, &createFolder)),
      command(2615, &renameFolder),
      command(2618, &moveItems),
      command(2625, &starFiles),
  };
}

}  // namespace service
