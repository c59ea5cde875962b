#include <algorithm>

#include "base/Digest.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "sdk/cloud/protocol/copy.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"
#include "service/account/Items.h"
#include "service/account/Sql.h"
#include "service/account/Transfers.h"

namespace service {
namespace {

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

/// Holds a folder for each phone.
Entry backupFolder(Account& account) {
  return folderNamed(account, account.tree.root(account.user), kBackupFolder);
}

Entry folderOfPhone(Account& account, std::string device) {
  if (device.empty()) device = "手机";
  std::ranges::replace(device, '/', '-');
  return folderNamed(account, backupFolder(account), device);
}

/// Phones make different files of one video when they compress it: only its original tells that
/// they are the same.
std::optional<Entry> sameVideo(Account& account, const zelvar::FileExtInfo& media) {
  if (media.orig_sha().empty()) return std::nullopt;
  std::optional<Entry> found =
      account.tree.findMedia(account.user, media.orig_sha(), media.orig_size());
  if (!found) found = account.tree.findCompressed(account.user, media.orig_sha());
  return found && account.contents.has(*found) ? found : std::nullopt;
}

/// What another phone has sent since this one has read the list, or is sending just now: both then
/// bring the same file. Of the latter only the content, the name and the folder's key are known.
std::optional<Entry> sameBackup(Account& account, const zelvar::DiskPicBackupReq& request) {
  const std::string& sha = request.sha();
  if (const auto known = account.tree.findMedia(account.user, sha, request.file_size()))
    return known;
  if (const auto video = sameVideo(account, request.ext_info())) return video;
  const std::string all = backupFolder(account).key;
  for (const Entry& file : account.uploads.underWay(account.user, sha, request.file_size())) {
    const auto folder = account.tree.find(account.user, file.parentKey);
    if (folder && !folder->bin && folder->parentKey == all) return file;
  }
  return std::nullopt;
}

/// As phones write paths. No recursion: folders may lie deeper in each other than the stack allows.
std::string pathOf(Account& account, std::string dirkey) {
  std::string path;
  for (;;) {
    const Entry folder = account.tree.folder(account.user, dirkey);
    if (folder.parent == 0) break;
    path.insert(0, "/" + folder.name);
    dirkey = folder.parentKey;
  }
  return "Zelvar" + path;
}

void checkBackup(Account& account, const zelvar::DiskPicBackupReq& asked,
                 zelvar::DiskPicBackupRsp& reply) {
  zelvar::DiskPicBackupReq request = asked;
  const std::optional<Entry> known =
      request.auto_backup() ? sameBackup(account, request) : std::nullopt;
  if (known) {
    request.set_file_name(known->name);
    request.set_sha(known->sha);
    request.set_file_size(static_cast<uint64_t>(known->size));
  }
  const Entry folder = known ? account.tree.folder(account.user, known->parentKey)
                             : folderOfPhone(account, request.device_name());
  expectFile(account, folder, request, reply, {}, request.ext_info().SerializeAsString());
  reply.set_backup_path(pathOf(account, folder.key));
}

void checkDownload(const View& account, const zelvar::DiskFileBatchDownloadMsgReq& request,
                   zelvar::DiskFileBatchDownloadMsgRsp& reply) {
  for (const auto& each : request.files()) {
    const Entry file = account.tree.file(account.user, each.file_id());
    zelvar::DiskFileDownloadRspItem& item = *reply.add_files();
    item.set_file_id(file.key);
    fillAddresses(account, file, item);
  }
}

void checkPreview(const View& account, const zelvar::DiskFileDocDownloadAbsMsgReq& request,
                  zelvar::DiskFileDocDownloadAbsMsgRsp& reply) {
  fillPreviewServer(account, account.tree.file(account.user, request.file_id()), reply);
}

// Copies from and to the other areas of the service. They hold nothing but what was copied there.

void copyFromAlbum(Account& account, const zelvar::DiskFileCopyFromOtherBidMsgReq& request,
                   zelvar::DiskFileCopyFromOtherBidMsgRsp&) {
  SQLite::Statement& row =
      query(account.database,
            "SELECT name, sha, size FROM outside WHERE user = ? AND area = ? AND key = ?",
            account.user, request.src_bid(), Blob{request.src_key()});
  if (!row.executeStep()) throw Refusal{Code::noFile};
  Entry file{
      .name = request.file_name().empty() ? row.getColumn(0).getString() : request.file_name(),
      .size = row.getColumn(2).getInt64(),
      .sha = row.getColumn(1).getString(),
      .media = request.ext_info().SerializeAsString()};
  row.reset();
  const Entry folder = account.tree.folder(account.user, request.dst_dirkey());
  if (account.tree.same(account.user, folder, file)) return;
  checkSpace(account, folder, file.size);
  file.name = account.tree.freeName(folder, file.name);
  account.tree.addFile(folder, std::move(file));
}

void copyToAlbum(Account& account, const zelvar::DiskFileCopyToOtherBidMsgReq& request,
                 zelvar::DiskFileCopyToOtherBidMsgRsp&) {
  const Entry file = account.tree.file(account.user, request.file_id());
  // One may give something to another user, but not replace what that one has.
  const bool isTaken =
      number(account.database,
             "SELECT count(*) FROM outside WHERE user = ? AND area = ? AND key = ? AND sha != ?",
             request.dst_uin(), request.dst_appid(), Blob{request.dst_key()}, Blob{file.sha}) > 0;
  if (isTaken && request.dst_uin() != account.user) throw Refusal{Code::notAllowed};
  run(account.database, "INSERT OR REPLACE INTO outside VALUES (?, ?, ?, ?, ?, ?)",
      request.dst_uin(), request.dst_appid(), Blob{request.dst_key()}, file.name, Blob{file.sha},
      file.size);
}

}  // namespace

std::vector<Command> transferCommands() {
  return {
      command(2301, &checkUpload),  command(2402, &checkDownload),
      command(2414, &checkPreview), once(command(2609, &copyFromAlbum)),
      command(2611, &copyToAlbum),  command(2803, &checkBackup),
  };
}

}  // namespace service
