#include <set>
#include <tuple>

#include "sdk/cloud/protocol/share.pb.h"
#include "sdk/cloud/protocol/transfer.pb.h"
#include "service/account/AlbumChanges.h"
#include "service/account/Notes.h"
#include "service/account/Shares.h"
#include "service/account/Sql.h"
#include "service/account/Transfers.h"

namespace service {
namespace {

constexpr int kInvitation = 1;

void share(Account& account, const zelvar::ZelvarShareAddV2MsgReq& request,
           zelvar::ZelvarShareAddV2MsgRsp& reply) {
  if (request.share_type() == kInvitation) {
    if (request.dirs_size() != 1) throw Refusal{Code::badRequest};
    return reply.set_share_link(inviteToAlbum(account, request.dirs(0).dirkey()));
  }
  // A request may name a thing any number of times.
  std::set<std::string> seen;
  const auto isNew = [&](const std::string& id) { return seen.insert(id).second; };
  std::vector<std::string> entries;
  for (const auto& dir : request.dirs()) {
    if (!isNew(dir.dirkey())) continue;
    entries.push_back(account.tree.folder(account.user, dir.dirkey()).key);
  }
  for (const auto& file : request.files()) {
    if (!isNew(file.file_id())) continue;
    entries.push_back(account.tree.file(account.user, file.file_id()).key);
  }
  std::vector<std::string> notes;
  for (const std::string& id : request.note_ids()) {
    if (isNew(id)) notes.push_back(findNote(account, id).basic_info().note_id());
  }
  reply.set_share_link(account.links.share(Share::create(account, entries, notes)));
}

/// Those that the user does not have yet: an earlier request may have brought them, and its answer
/// was lost.
std::vector<zelvar::NoteItem> newTo(const View& account, std::vector<zelvar::NoteItem> notes) {
  const auto textOf = [](const zelvar::NoteItem& note) {
    return std::tuple(note.basic_info().title(), note.html_text().SerializeAsString(),
                      note.article().SerializeAsString());
  };
  if (notes.empty()) return notes;
  std::set<std::string> titles;
  for (const zelvar::NoteItem& note : notes) titles.insert(note.basic_info().title());
  std::set<std::tuple<std::string, std::string, std::string>> known;
  eachRow(query(account.database, "SELECT message FROM note WHERE user = ? AND deleted = 0",
                account.user),
          [&](Row row) {
            const zelvar::NoteItem note = storedNote(account, row.text());
            if (titles.contains(note.basic_info().title())) known.insert(textOf(note));
          });
  std::erase_if(notes, [&](const auto& note) { return known.contains(textOf(note)); });
  return notes;
}

void saveShared(Account& account, const zelvar::ZelvarShareSaveDataMsgReq& request,
                zelvar::ZelvarShareSaveDataMsgRsp&) {
  const Share share(account, request.share_key());
  std::vector<zelvar::NoteItem> notes = newTo(account, share.notes());
  const Entry to = account.tree.folder(account.user, request.dst_dirkey());
  account.tree.copy(share.entries(), to, roomIn(account, to));
  for (zelvar::NoteItem& note : notes) addNote(account, note);
}

void downloadShared(const View& account, const zelvar::ZelvarSharePartDownloadMsgReq& request,
                    zelvar::ZelvarSharePartDownloadMsgRsp& reply) {
  if (request.files().empty()) throw Refusal{Code::badRequest};
  const Share share(account, request.share_key());
  const Entry file = share.entry(request.files(0).file_id());
  if (file.isFolder) throw Refusal{Code::noFile};
  reply.set_download_url(share.addressOf(file));
}

}  // namespace

std::vector<Command> shareCommands() {
  return {once(command(12005, &saveShared)), command(12023, &downloadShared),
          once(command(12100, &share))};
}

}  // namespace service
