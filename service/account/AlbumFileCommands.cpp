// The folders and files in shared albums.

#include <set>

#include "base/Clock.h"
#include "base/RandomSource.h"
#include "sdk/cloud/protocol/albumfile.pb.h"
#include "service/account/AlbumChanges.h"
#include "service/account/AlbumItems.h"
#include "service/account/Items.h"
#include "service/account/Transfers.h"

namespace service {
namespace {

constexpr int kEntriesInPage = 500;
constexpr int kDirItem = 1;

std::string postedMedia(const zelvar::FileExtInfo& from, uint64_t author, const std::string& post) {
  zelvar::FileExtInfo media = withoutPlace(from);
  media.set_uploader_uin(author);
  media.set_feed_id(post);
  return media.SerializeAsString();
}

void listAlbumFolder(Account& account, const zelvar::ShareDirFileListMsgReq& request,
                     zelvar::ShareDirFileListMsgRsp& reply) {
  const AlbumEntry folder = account.albums.folder(account.user, request.dirkey());
  const Page page = account.tree.listFolder(folder.entry, request.load_type() == 1,
                                            request.local_version(), kEntriesInPage);
  checkLogins(account, request.local_version());
  for (const Entry& entry : page.entries) {
    if (entry.isFolder) {
      fillEntry(account, folder.album, entry, *reply.add_dirs());
    } else {
      fillEntry(account, folder.album, entry, *reply.add_files());
    }
  }
  fillEndOfPage(account, page, folder.entry, reply);
  account.albums.markSeen(folder.album, account.user);
}

void showAlbumFile(const View& account, const zelvar::ShareDirFileMsgReq& request,
                   zelvar::ShareDirFileMsgRsp& reply) {
  const auto [album, file] = account.albums.file(account.user, request.file_id());
  fillEntry(account, album, file, *reply.mutable_file());
  fillReactions(account, file.key, reply);
}

void albumFileDetails(const View& account, const zelvar::ShareDirFileDetailMsgReq& request,
                      zelvar::ShareDirFileDetailMsgRsp& reply) {
  for (const auto& each : request.files()) {
    fill(account, account.albums.file(account.user, each.file_id()).entry, *reply.add_details());
  }
}

// Transfers.

void addUploadedFile(Account& account, const zelvar::ShareDirFileUploadMsgReq& request,
                     zelvar::ShareDirFileUploadMsgRsp& reply) {
  const auto [album, folder] = account.albums.folder(account.user, request.parent_dirkey());
  const zelvar::ShareDirBatch& batch = request.batch();
  const std::string post = account.albumFeed.preparePost(
      album, account.user, batch.batch_id().empty() ? base::random().uuid() : batch.batch_id(),
      batch.description());
  expectFile(account, folder, request, reply, {},
             postedMedia(request.ext_info(), account.user, post));
  const std::optional<Entry> file = account.tree.find(album.id, reply.file_id());
  reply.set_file_name(file ? file->name : request.file_name());
}

void downloadFromAlbum(const View& account, const zelvar::ShareDirFileBatchDownloadMsgReq& request,
                       zelvar::ShareDirFileBatchDownloadMsgRsp& reply) {
  for (const auto& each : request.files()) {
    fillAddresses(account, account.albums.file(account.user, each.file_id()).entry,
                  *reply.add_files());
  }
}

void previewAlbumFiles(const View& account, const zelvar::ShareDirFileAbsMsgReq& request,
                       zelvar::ShareDirFileAbsMsgRsp& reply) {
  fillPreviewServer(account, account.albums.file(account.user, request.file_id()).entry, reply);
}

// Changes.

/// The entries that a batch names, each once. Those that are gone are left out.
template <class Request>
std::vector<Entry> entriesOf(Account& account, const Entry& folder, const Request& request) {
  std::vector<Entry> entries;
  std::set<std::string> seen;
  const auto add = [&](const std::string& key) {
    const std::optional<Entry> entry = account.tree.find(folder.user, key);
    if (entry && !entry->bin && seen.insert(key).second) entries.push_back(*entry);
  };
  for (const auto& each : request.dirs()) add(each.dirkey());
  for (const auto& each : request.files()) add(each.file_id());
  return entries;
}

/// The same for a move or a copy, which must not report success for what is gone.
template <class Request>
std::vector<Entry> allEntriesOf(Account& account, const Entry& folder, const Request& request) {
  std::vector<Entry> entries = entriesOf(account, folder, request);
  if (std::ssize(entries) != request.dirs_size() + request.files_size()) {
    throw Refusal{Code::noFile};
  }
  return entries;
}

/// Refuses an entry that another member has moved since the client looked.
void checkParent(const Entry& entry, const Entry& folder) {
  if (entry.parent != folder.id) throw Refusal{entry.isFolder ? Code::noFolder : Code::noFile};
}

void removeAlbumItems(Account& account, const zelvar::ShareDirDirFileBatchDeleteMsgReq& request,
                      zelvar::ShareDirDirFileBatchDeleteMsgRsp&) {
  const auto [album, folder] = account.albums.folder(account.user, request.parent_dirkey());
  const std::vector<Entry> entries = entriesOf(account, folder, request);
  for (const Entry& entry : entries) checkParent(entry, folder);
  deleteInAlbum(account, album, entries);
}

void renameAlbumFile(Account& account, const zelvar::ShareDirFileModifyMsgReq& request,
                     zelvar::ShareDirFileModifyMsgRsp&) {
  renameInAlbum(account,
                request.item_type() == kDirItem
                    ? account.albums.folder(account.user, request.dirkey())
                    : account.albums.file(account.user, request.file_id()),
                request.new_name());
}

void moveInAlbum(Account& account, const zelvar::ShareDirDirFileBatchMoveMsgReq& request,
                 zelvar::ShareDirDirFileBatchMoveMsgRsp&) {
  const auto [album, from] = account.albums.folder(account.user, request.src_dirkey());
  const Entry to = account.tree.folder(album.id, request.dst_dirkey());
  for (const Entry& entry : allEntriesOf(account, from, request)) {
    if (entry.parent == to.id) continue;  // moved before: that response was lost
    checkParent(entry, from);
    account.tree.move(entry, to, entry.name);
  }
  account.albums.noteChange(album);
}

/// Copies with everything below; a taken name gets a number. `changeMedia` makes the details of a
/// copy from those of its file.
template <class MakeFolder, class ChangeMedia, class Added>
void copy(Account& account, std::vector<Entry> entries, const Entry& to,
          const MakeFolder& makeFolder, const ChangeMedia& changeMedia, const Added& added) {
  // One time for all: clients list the newest first, which would tear the copies apart.
  const int64_t now = base::clock().wallMs();
  const auto addFiles = [&](std::vector<Entry> files, const Entry& parent) {
    for (Entry& file : files) {
      file = {.name = std::move(file.name),
              .size = file.size,
              .sha = std::move(file.sha),
              .md5 = std::move(file.md5),
              .created = now,
              .media = changeMedia(mediaOf(file))};
    }
    account.tree.addFiles(parent, files);
    for (const Entry& file : files) added(file);
  };
  account.tree.copyEach(account.user, std::move(entries), to, roomIn(account, to),
                        {.folder = makeFolder, .files = addFiles});
}

void copyIntoAlbum(Account& account, const zelvar::ShareDirDirFileCopyFromZelvarMsgReq& request,
                   zelvar::ShareDirDirFileCopyFromZelvarMsgRsp&) {
  const AlbumEntry to = account.albums.folder(account.user, request.dst_dirkey());
  const std::string post =
      account.albumFeed.preparePost(to.album, account.user, base::random().uuid(), "");
  copy(
      account, allEntriesOf(account, account.tree.root(account.user), request), to.entry,
      [&](const Entry& folder, const Entry& parent) {
        return makeAlbumFolder(account, to.album, parent, folder.name);
      },
      [&](const zelvar::FileExtInfo& media) { return postedMedia(media, account.user, post); },
      [&](const Entry& file) { account.albumFeed.addFile(to.album, account.user, post, file); });
  account.albumFeed.reportFiles(to.album, account.user, post);
}

void copyOutOfAlbum(Account& account, const zelvar::ShareDirDirFileCopyToZelvarMsgReq& request,
                    zelvar::ShareDirDirFileCopyToZelvarMsgRsp&) {
  const Entry from = account.albums.folder(account.user, request.src_dirkey()).entry;
  copy(
      account, allEntriesOf(account, from, request),
      account.tree.folder(account.user, request.dst_dirkey()),
      [&](const Entry& folder, const Entry& parent) {
        return account.tree.makeFolder(parent, folder.name);
      },
      [](const zelvar::FileExtInfo& media) { return withoutPlace(media).SerializeAsString(); },
      [](const Entry&) {});
}

}  // namespace

std::vector<Command> albumFileCommands() {
  return {command(245220, &addUploadedFile),
          withReserve(DiskReserve::Use::erase, command(245221, &removeAlbumItems)),
          seldomChange(command(245222, &listAlbumFolder)),
          command(245223, &showAlbumFile),
          command(245227, &downloadFromAlbum),
          command(245228, &renameAlbumFile),
          command(245229, &moveInAlbum),
          once(command(245230, &copyIntoAlbum)),
          once(command(245231, &copyOutOfAlbum)),
          command(245232, &previewAlbumFiles),
          command(245236, &albumFileDetails)};
}

}  // namespace service
