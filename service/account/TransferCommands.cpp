#include <algorithm>

#include "base/Digest.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "sdk/cloud/protocol/copy.pb.h"
#include "sdk/cloud/protocol/share.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"
#include "service/account/AlbumChanges.h"
#include "service/account/Sql.h"
#include "service/account/Transfers.h"

namespace service {
namespace {

constexpr int kInvitation = 1;
constexpr const char* kBackupFolder = "照片备份";

void checkUpload(Account& account, const zelvar::DiskFileUploadMsgReq& request,
                 zelvar::DiskFileUploadMsgRsp& reply) {
  const Entry folder = account.tree.folder(account.user, request.parent_dirkey());
  expectFile(account, folder, request, reply, request.md5(),
             request.ext_info().SerializeAsString());
}

Entry folderNamed(Account& account, const Entry& parent, const std::string& name) {
  const auto found = account.tree.child(parent, name);
  if (found && found->isFolder) return *found;
  return account.tree.makeFolder(parent, account.tree.freeName(parent, name));
}

void checkBackup(Account& account, const zelvar::DiskPicBackupReq& request,
                 zelvar::DiskPicBackupRsp& reply) {
  std::string device = request.device_name().empty() ? "手机" : request.device_name();
  std::ranges::replace(device, '/', '-');
  const Entry all = folderNamed(account, account.tree.root(account.user), kBackupFolder);
  const Entry folder = folderNamed(account, all, device);
  expectFile(account, folder, request, reply, {}, request.ext_info().SerializeAsString());
  reply.set_backup_path("/" + all.name + "/" + folder.name);
}

void checkDownload(Account& account, const zelvar::DiskFileBatchDownloadMsgReq& request,
                   zelvar::DiskFileBatchDownloadMsgRsp& reply) {
  for (const auto& each : request.files()) {
    const Entry file = account.tree.file(account.user, each.file_id());
    zelvar::DiskFileDownloadRspItem& item = *reply.add_files();
    item.set_file_id(file.key);
    fillAddresses(account, file, item);
  }
}

void checkPreview(Account& account, const zelvar::DiskFileDocDownloadAbsMsgReq& request,
                  zelvar::DiskFileDocDownloadAbsMsgRsp& reply) {
  fillPreviewServer(account, account.tree.file(account.user, request.file_id()), reply);
}

// Links that a user gives to others.

/// The entries of a link that are still there.
std::vector<Entry> sharedEntries(Account& account, const std::string& key) {
  SQLite::Statement& rows =
      query(account.database, "SELECT user, entry FROM shared WHERE link = ?", key);
  std::vector<std::pair<uint64_t, std::string>> keys;
  while (rows.executeStep()) {
    keys.emplace_back(rows.getColumn(0).getInt64(), rows.getColumn(1).getString());
  }
  rows.reset();
  std::vector<Entry> entries;
  for (const auto& [owner, entry] : keys) {
    const auto found = account.tree.find(owner, entry);
    if (found && !found->bin) entries.push_back(*found);
  }
  if (entries.empty()) throw Refusal{Code::noFile};
  return entries;
}

void share(Account& account, const zelvar::ZelvarShareAddV2MsgReq& request,
           zelvar::ZelvarShareAddV2MsgRsp& reply) {
  if (request.share_type() == kInvitation) {
    if (request.dirs_size() != 1) throw Refusal{Code::badRequest};
    return reply.set_share_link(inviteToAlbum(account, request.dirs(0).dirkey()));
  }
  const std::string key = base::toHex(base::random().bytes(12));
  const auto add = [&](const Entry& entry) {
    run(account.database, "INSERT INTO shared VALUES (?, ?, ?)", key, account.user,
        Bytes{entry.key});
  };
  if (request.dirs().empty() && request.files().empty()) throw Refusal{Code::badRequest};
  for (const auto& each : request.dirs()) add(account.tree.folder(account.user, each.dirkey()));
  for (const auto& each : request.files()) add(account.tree.file(account.user, each.file_id()));
  const ContentAddress& address = account.links.address();
  reply.set_share_link("http://" + address.host + ":" + std::to_string(address.downloadPort) +
                       "/share/" + key);
}

void saveShared(Account& account, const zelvar::ZelvarShareSaveDataMsgReq& request,
                zelvar::ZelvarShareSaveDataMsgRsp&) {
  const Entry to = account.tree.folder(account.user, request.dst_dirkey());
  for (const Entry& entry : sharedEntries(account, request.share_key())) {
    account.tree.copy(entry, to);
  }
}

void downloadShared(Account& account, const zelvar::ZelvarSharePartDownloadMsgReq& request,
                    zelvar::ZelvarSharePartDownloadMsgRsp& reply) {
  if (request.files().empty()) throw Refusal{Code::badRequest};
  for (const Entry& entry : sharedEntries(account, request.share_key())) {
    const auto file = account.tree.find(entry.user, request.files(0).file_id());
    if (!file || file->isFolder || file->bin || !account.tree.isInside(*file, entry.id)) continue;
    reply.set_download_url(account.links.open(file->sha, file->size, file->name));
    return;
  }
  throw Refusal{Code::noFile};
}

// Copies from and to the other areas of the service. They hold nothing but what was copied there.

void copyIn(Account& account, const zelvar::DiskFileCopyFromOtherBidMsgReq& request,
            zelvar::DiskFileCopyFromOtherBidMsgRsp&) {
  SQLite::Statement& row =
      query(account.database,
            "SELECT name, sha, size FROM outside WHERE user = ? AND area = ? AND key = ?",
            account.user, request.src_bid(), Bytes{request.src_key()});
  if (!row.executeStep()) throw Refusal{Code::noFile};
  Entry file{
      .name = request.file_name().empty() ? row.getColumn(0).getString() : request.file_name(),
      .size = row.getColumn(2).getInt64(),
      .sha = row.getColumn(1).getString(),
      .media = request.ext_info().SerializeAsString()};
  row.reset();
  const Entry folder = account.tree.folder(account.user, request.dst_dirkey());
  file.name = account.tree.freeName(folder, file.name);
  account.tree.addFile(folder, std::move(file));
}

void copyOut(Account& account, const zelvar::DiskFileCopyToOtherBidMsgReq& request,
             zelvar::DiskFileCopyToOtherBidMsgRsp&) {
  const Entry file = account.tree.file(account.user, request.file_id());
  run(account.database, "INSERT OR REPLACE INTO outside VALUES (?, ?, ?, ?, ?, ?)",
      request.dst_uin(), request.dst_appid(), Bytes{request.dst_key()}, file.name, Bytes{file.sha},
      file.size);
}

}  // namespace

std::vector<Command> transferCommands() {
  return {
      command(2301, &checkUpload), command(2402, &checkDownload),   command(2414, &checkPreview),
      command(2609, &copyIn),      command(2611, &copyOut),         command(2803, &checkBackup),
      command(12005, &saveShared), command(12023, &downloadShared), command(12100, &share),
  };
}

}  // namespace service
