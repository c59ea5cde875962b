#include <algorithm>

#include "base/Clock.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "sdk/cloud/protocol/NoteEdits.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "service/account/Notes.h"
#include "service/account/RepeatedRequests.h"
#include "service/account/Sql.h"

namespace service {
namespace {

constexpr int kMostNotesInPage = 500;
/// In one note; phones stop at five.
constexpr int kMostPictures = 100;
/// Lists come with the notes' texts, and clients accept no response of 1 MB.
constexpr size_t kMostTextInPage = 512 << 10;

/// The change time also tells versions apart, so that no two may share it.
uint64_t laterThan(uint64_t before) {
  const auto now = static_cast<uint64_t>(base::clock().wallMs());
  return now == before ? now + 1 : now;
}

/// The edit as a request gives it; empty when its name has not the right form.
zelvar::NoteEdit checked(const zelvar::NoteEdit& edit) {
  return isName(edit.edit_id()) ? edit : zelvar::NoteEdit();
}

/// Whether a device has seen the text that it replaces or deletes. It knows that by its change time
/// or, when the response to a save was lost, by the edit. One that tells neither is not asked.
bool knowsText(const zelvar::ItemBasicInfo& info, uint64_t time, const zelvar::NoteEdit& edit) {
  const bool tellsNothing = time == 0 && edit.edit_id().empty();
  return tellsNothing || time == info.modify_time() || goesOnFrom(info.edit(), edit);
}

/// What a request to add and one to change have in common.
template <class Request>
void take(const Request& request, zelvar::NoteItem& note) {
  zelvar::ItemBasicInfo& info = *note.mutable_basic_info();
  info.set_note_type(request.note_type());
  info.set_title(request.title());
  info.set_summary(request.summary());
  info.set_md5(request.md5());
  info.set_thumb_url(request.thumb_url());
  info.set_modify_time(laterThan(info.modify_time()));
  *info.mutable_edit() = checked(request.edit());
  if (request.has_article()) *note.mutable_article() = request.article();
  if (request.has_html_text()) *note.mutable_html_text() = request.html_text();
}

template <class Request>
bool hasTextOf(const zelvar::NoteItem& note, const Request& request) {
  const auto remark = [](const auto& each) { return each.article().comment().html_content(); };
  const auto body = [](const auto& each) { return each.html_text().html_content(); };
  return request.title() == note.basic_info().title() &&
         (!request.has_html_text() || body(request) == body(note)) &&
         (!request.has_article() || remark(request) == remark(note));
}

/// As a conflict copy, a new note whose name tells it from the one that takes its place.
void keepBeside(Account& account, zelvar::NoteItem note) {
  constexpr std::string_view kMark = "（另一设备的版本）";
  std::string& title = *note.mutable_basic_info()->mutable_title();
  if (!title.ends_with(kMark)) title += kMark;
  addNote(account, note);
}

/// A text that the device has not seen stays too. Gives the change time of the request's text: none
/// when that was overtaken on its way by one that goes on from it.
template <class Request>
uint64_t replaceText(Account& account, zelvar::NoteItem& note, const Request& request,
                     bool isSeen) {
  const zelvar::ItemBasicInfo& info = note.basic_info();
  if (goesOnFrom(request.edit(), info.edit())) {
    return goesOnFrom(info.edit(), request.edit()) ? info.modify_time() : 0;
  }
  if (!isSeen && !hasTextOf(note, request)) keepBeside(account, note);
  take(request, note);
  account.contents.expectRoom(note.ByteSizeLong());
  keepNote(account, note);
  account.feed.addNote(account.user, RecentFeed::Activity::changedNote, info.note_id());
  return info.modify_time();
}

/// Adds the note under the id that the device has chosen, so that a repeated request adds nothing.
/// It may bring a later text than the first one, and then also brings back a note that was deleted
/// meanwhile.
void addNote(Account& account, const zelvar::NoteAddMsgReq& request, zelvar::NoteAddMsgRsp& reply) {
  const std::string id = isName(request.note_id()) ? request.note_id() : base::random().uuid();
  reply.set_note_id(id);
  zelvar::NoteItem note;
  uint64_t time = 0;
  if (const auto earlier = lookUpNote(account, id)) {
    note = *earlier;
    time =
        replaceText(account, note, request, goesOnFrom(note.basic_info().edit(), request.edit()));
  } else {
    take(request, note);
    if (!goesOnFrom(request.edit(), lastEditOfDeleted(account, id))) {
      addNote(account, note, id);
      time = note.basic_info().modify_time();
    }
  }
  const zelvar::ItemBasicInfo& info = note.basic_info();
  reply.set_create_time(info.create_time());
  reply.set_modify_time(time);
  reply.set_title(info.title());
  reply.set_summary(info.summary());
  reply.set_thumb_url(info.thumb_url());
  reply.set_note_type(info.note_type());
}

void removeNote(Account& account, const zelvar::NoteDeleteMsgReq& request,
                zelvar::NoteDeleteMsgRsp& reply) {
  for (int i = 0; i < request.note_ids_size(); ++i) {
    const std::string& id = request.note_ids(i);
    auto& result = *reply.add_results();
    result.set_note_id(id);
    result.set_ret_code(0);
    const uint64_t known = i < request.modify_times_size() ? request.modify_times(i) : 0;
    const auto edit = i < request.edits_size() ? checked(request.edits(i)) : zelvar::NoteEdit();
    const std::optional<zelvar::NoteItem> note = lookUpNote(account, id);
    if (note && !knowsText(note->basic_info(), known, edit)) {
      result.set_ret_code(static_cast<int>(Code::noteChanged));
      continue;
    }
    zelvar::NoteItem gone;
    gone.mutable_basic_info()->set_note_id(id);
    gone.mutable_basic_info()->set_deleted(1);
    // What its editor sends once more does not bring it back.
    const auto last = note ? note->basic_info().edit() : lastEditOfDeleted(account, id);
    const bool isOfOther = !last.edit_id().empty() && !goesOnFrom(last, edit);
    *gone.mutable_basic_info()->mutable_edit() = isOfOther ? last : edit;
    keepNote(account, gone);
    // A later text does not open the links to this one.
    run(account.database, "DELETE FROM shared_note WHERE user = ? AND note = ?", account.user, id);
    rememberLostText(account, id, known);
  }
}

void modifyNote(Account& account, const zelvar::NoteModifyMsgReq& request,
                zelvar::NoteModifyMsgRsp& reply) {
  zelvar::NoteItem note = findNote(account, request.note_id());
  const uint64_t known = request.modify_time();
  const bool isSeen = knowsText(note.basic_info(), known, request.edit());
  reply.set_version(replaceText(account, note, request, isSeen));
  rememberLostText(account, request.note_id(), known);
}

void noteDetail(const View& account, const zelvar::NoteDetailMsgReq& request,
                zelvar::NoteDetailMsgRsp& reply) {
  *reply.mutable_note() = findNote(account, request.note_id());
}

void expectPictures(Account& account, const zelvar::NotePreUploadMsgReq& request,
                    zelvar::NotePreUploadMsgRsp& reply) {
  if (request.pics_size() > kMostPictures) throw Refusal{Code::badRequest};
  *reply.mutable_pics() = request.pics();
  for (zelvar::PicMsg& picture : *reply.mutable_pics()) expectNotePicture(account, picture);
}

void starNote(Account& account, const zelvar::NoteStarMsgReq& request, zelvar::NoteStarMsgRsp&) {
  zelvar::NoteItem note = findNote(account, request.note_id());
  note.mutable_basic_info()->set_star(request.star());
  note.mutable_basic_info()->set_star_time(static_cast<uint64_t>(base::clock().wallMs()));
  keepNote(account, note);
}

/// Each device brings what it knows, which may be an earlier text than another has brought already,
/// also when somebody has changed or deleted that one since.
void takeBackNote(Account& account, const zelvar::NoteReturnMsgReq& request,
                  zelvar::NoteReturnMsgRsp&) {
  zelvar::NoteItem note = request.note();
  const std::string id = note.basic_info().note_id();
  const uint64_t time = note.basic_info().modify_time();
  const auto newest = static_cast<uint64_t>(
      number(account.database,
             "SELECT ifnull(max(time), 0) FROM past_text WHERE user = ? AND note = ? AND lost",
             account.user, id));
  if (time <= newest || !rememberLostText(account, id, time)) return;
  // Changes since the loss have higher numbers than all that the device has heard of.
  const bool isChanged =
      number(account.database, "SELECT count(*) FROM note WHERE user = ? AND id = ? AND change > ?",
             account.user, id, ListVersion::ofChanges(request.local_version(), 0).change) != 0;
  const std::optional<zelvar::NoteItem> current = lookUpNote(account, id);
  const bool isNewText = isChanged && current && current->basic_info().modify_time() != newest;
  if (isNewText) return keepBeside(account, std::move(note));
  account.contents.expectRoom(note.ByteSizeLong());
  keepNote(account, note);
}

void listNotes(const View& account, const zelvar::NoteInfoListGetMsgReq& request,
               zelvar::NoteInfoListGetMsgRsp& reply) {
  const int64_t newest = account.tree.lastChange(account.user);
  const ListVersion known = ListVersion::ofChanges(request.local_version(), newest);
  // Earlier versions have put a larger number there, and have counted the notes by themselves.
  const bool isCounted = known.place <= known.change;
  // The device brings back what it has, and then asks for all notes anew.
  if (isCounted && !account.tree.knowsChange(account.user, known.change)) {
    throw Refusal{Code::versionLost};
  }
  const int64_t from = std::min(known.change, known.place);
  const int limit = std::clamp(request.page_size(), 1, kMostNotesInPage);
  SQLite::Statement& rows = query(account.database,
                                  "SELECT message, change FROM note WHERE user = ? AND change > ? "
                                  "ORDER BY change LIMIT ?",
                                  account.user, from, limit + 1);
  int64_t reached = from;
  bool isFinished = true;
  size_t bytes = 0;
  while (rows.executeStep()) {
    const std::string message = rows.getColumn(0).getString();
    bytes += message.size();
    const bool isFull = reply.notes_size() == limit || bytes > kMostTextInPage;
    if (isFull && reply.notes_size() > 0) {
      isFinished = false;
      break;
    }
    *reply.add_notes() = storedNote(account, message);
    reached = rows.getColumn(1).getInt64();
  }
  rows.reset();
  reply.set_finish_flag(isFinished);
  reply.set_server_version(isFinished ? std::to_string(newest)
                                      : ListVersion{newest, reached}.text());
}

void listStarredNotes(const View& account, const zelvar::NoteStarListGetMsgReq&,
                      zelvar::NoteStarListGetMsgRsp& reply) {
  size_t bytes = 0;
  eachRow(query(account.database,
                "SELECT message FROM note WHERE user = ? AND starred > 0 "
                "AND deleted = 0 ORDER BY starred DESC",
                account.user),
          [&](Row row) {
            zelvar::NoteItem& note = *reply.add_notes() = storedNote(account, row.text());
            bytes += note.ByteSizeLong();
            if (bytes <= kMostTextInPage) return;
            // This list has no pages. The text is asked for when the note is opened.
            note.clear_article();
            note.clear_html_text();
          });
}

}  // namespace

std::vector<Command> noteCommands() {
  return {shortOnly(command(14001, &addNote)),
          command(14002, &removeNote),
          shortOnly(command(14003, &modifyNote)),
          command(14005, &noteDetail),
          command(14007, &expectPictures),
          command(14009, &starNote),
          command(14030, &listNotes),
          shortOnly(command(14031, &takeBackNote)),
          readAll(command(14040, &listStarredNotes))};
}

}  // namespace service
