#include "sdk/cloud/feed/xpCloudNoteBiz.h"

#include <algorithm>

#include "base/Process.h"
#include "sdk/cloud/net/ListChanges.h"
#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/protocol/note.pb.h"

namespace {

using cloud::Command;
using cloud::Logger;
using cloud::Login;
using cloud::NoteList;
using namespace zelvar;

constexpr const char* kNoteService = "zv_collect";
constexpr Command<NoteAddMsgReq, NoteAddMsgRsp> kAddNote{kNoteService, 14001};
constexpr Command<NoteDeleteMsgReq, NoteDeleteMsgRsp> kDeleteNote{kNoteService, 14002};
constexpr Command<NoteModifyMsgReq, NoteModifyMsgRsp> kModifyNote{kNoteService, 14003};
constexpr Command<NoteDetailMsgReq, NoteDetailMsgRsp> kNoteDetail{kNoteService, 14005};
constexpr Command<NotePreUploadMsgReq, NotePreUploadMsgRsp> kPreUploadNote{kNoteService, 14007};
constexpr Command<NoteStarMsgReq, NoteStarMsgRsp> kStarNote{kNoteService, 14009};
constexpr Command<NoteInfoListGetMsgReq, NoteInfoListGetMsgRsp> kNoteList{kNoteService, 14030};
constexpr Command<NoteReturnMsgReq, NoteReturnMsgRsp> kReturnNote{kNoteService, 14031};
constexpr Command<NoteStarListGetMsgReq, NoteStarListGetMsgRsp> kStarredNotes{kNoteService, 14040};

constexpr int kNotePageSize = 50;
constexpr const char* kLogName = "xpCloudNoteBiz::fetchNoteList - ";

const std::string& idOf(const NoteItem& note) {
  return note.basic_info().note_id();
}

bool isDeleted(const NoteItem& note) {
  return note.basic_info().deleted() == 1;
}

/// A new list in which a changed copy stands in the note's place.
NoteList withStar(const NoteList& notes, const std::string& noteId, bool star) {
  auto changed = *notes;
  const auto found =
      std::ranges::find_if(changed, [&](const auto& note) { return idOf(*note) == noteId; });
  if (found == changed.end()) return notes;
  auto copy = std::make_shared<NoteItem>(**found);
  copy->mutable_basic_info()->set_star(star ? 1 : 0);
  *found = std::move(copy);
  return cloud::makeList<NoteItem>(std::move(changed));
}

/// Null when the list has none with this id.
std::shared_ptr<const NoteItem> noteWith(const std::string& id, const NoteList& notes) {
  if (!notes) return nullptr;
  const auto found = std::ranges::find(*notes, id, [](const auto& each) { return idOf(*each); });
  return found == notes->end() ? nullptr : *found;
}

bool isOfSameEdit(const ItemBasicInfo& a, const ItemBasicInfo& b) {
  return a.edit().has_edit_id() && a.edit().edit_id() == b.edit().edit_id();
}

std::unique_ptr<NoteInfoListGetMsgReq> pageAfter(const std::string& version) {
  auto request = std::make_unique<NoteInfoListGetMsgReq>();
  request->set_local_version(version);
  request->set_page_size(kNotePageSize);
  return request;
}

/// As a request to add or change it describes it.
template <class Request>
NoteItem noteIn(const Request& request) {
  NoteItem note;
  ItemBasicInfo& info = *note.mutable_basic_info();
  info.set_note_type(request.note_type());
  info.set_title(request.title());
  info.set_summary(request.summary());
  info.set_md5(request.md5());
  info.set_thumb_url(request.thumb_url());
  if (request.has_edit()) *info.mutable_edit() = request.edit();
  if (request.has_article()) *note.mutable_article() = request.article();
  if (request.has_html_text()) *note.mutable_html_text() = request.html_text();
  return note;
}

/// Puts what a change leaves as it is into the changed note.
void keepRest(const NoteItem& before, NoteItem& changed) {
  const ItemBasicInfo& old = before.basic_info();
  ItemBasicInfo& info = *changed.mutable_basic_info();
  info.set_create_time(old.create_time());
  info.set_star(old.star());
  info.set_star_time(old.star_time());
  if (!changed.has_article() && before.has_article()) *changed.mutable_article() = before.article();
  if (!changed.has_html_text() && before.has_html_text()) {
    *changed.mutable_html_text() = before.html_text();
  }
}

}  // namespace

void xpCloudNoteBiz::fetchNoteList(NoteListBlock block) {
  const Sync sync{.login = cloud::currentLogin(), .block = std::move(block)};
  loadNoteList(sync.login, [=, this](const NoteList& notes, int code) {
    if (code == 0) sync.block(notes, false, xpZelvarDataFrom::memory, 0);
    fetchNoteListFromNetwork(sync);
  });
}

void xpCloudNoteBiz::loadNoteList(const Login& login,
                                  std::function<void(const NoteList&, int)> block) {
  const Memory before = memory_.get(login);
  if (before.notes && !before.notes->empty()) return block(before.notes, 0);
  cloud::fileCache().fetchNoteList(login, [=, this](const NoteList& cached, int code) {
    if (code != 0) return block(nullptr, code);
    const NoteList notes = memory_.with(login, [&](Memory& memory) {
      if (!memory.notes || (memory.revision == before.revision && !cached->empty())) {
        memory = {.notes = cached, .revision = memory.revision + 1};
      }
      return memory.notes;
    });
    Logger() << kLogName << "database_note_list_count:" << cached->size() << std::endl;
    block(notes, 0);
  });
}

void xpCloudNoteBiz::fetchNoteListFromNetwork(Sync sync) {
  sync.revision = memory_.get(sync.login).revision;
  cloud::fileCache().fetchCloudFileVersion(
      sync.login, kNoteList.number, [this, sync](const cloud::ListState& stored, int code) mutable {
        if (code != 0) return sync.block(nullptr, true, xpZelvarDataFrom::database, code);
        const Memory memory = memory_.get(sync.login);
        if (memory.revision != sync.revision) return fetchNoteListFromNetwork(sync);
        // After a failed read or write, the changes since the stored version are not enough.
        const bool inStep = memory.notes && !stored.version.empty() &&
                            memory.version.value_or(stored.version) == stored.version;
        sync.version = inStep ? std::optional(stored.version) : std::nullopt;
        requestPage(sync);
      });
}

void xpCloudNoteBiz::requestPage(const Sync& sync) {
  auto request = pageAfter(sync.version.value_or(""));
  Logger() << kLogName << "local_version:" << request->local_version() << std::endl;
  const auto onResponse = [this, sync](int code, const auto& page) {
    if (code != 0) return sync.block(nullptr, true, xpZelvarDataFrom::network, code);
    usePage(sync, *page);
  };
  xpNetService::sendRecv(kNoteList, std::move(request), onResponse, sync.login);
}

void xpCloudNoteBiz::usePage(Sync sync, const NoteInfoListGetMsgRsp& page) {
  if (page.lost() && sync.version) return findLost(sync, "", memory_.get(sync.login).notes);
  const auto changes = cloud::ListChanges<NoteItem>::split(page.notes(), isDeleted);
  const cloud::VersionStep step{.from = sync.version, .to = page.server_version()};
  const bool standsStill = changes.empty() && step.to == step.from.value_or("");
  Logger() << kLogName << "finish_flag:" << page.finish_flag() << ",server_version:" << step.to
           << ",note_add_list_count:" << changes.added->size()
           << ",note_del_list_count:" << changes.removed->size() << std::endl;

  // The write is queued under the lock, so that cache and memory change in the same order.
  const NoteList notes = memory_.with(sync.login, [&](Memory& memory) -> NoteList {
    if (memory.revision != sync.revision) return nullptr;
    if (standsStill && !step.replaces()) return memory.notes;
    cloud::fileCache().updateNoteList(sync.login, changes, kNoteList.number, step);
    memory = {.notes = changes.applyTo(step.replaces() ? nullptr : memory.notes, true, idOf),
              .version = step.to,
              .revision = ++sync.revision};
    return memory.notes;
  });
  if (!notes) return fetchNoteListFromNetwork(sync);
  if (page.finish_flag() || standsStill) {
    return sync.block(notes, true, xpZelvarDataFrom::network, 0);
  }
  sync.version = step.to;
  requestPage(sync);
}

/// The service was put back from an older copy, and this phone may have the last copy of a text. So
/// the service gets what it lacks before its list replaces the phone's.
void xpCloudNoteBiz::findLost(const Sync& sync, const std::string& version, const NoteList& lost) {
  const auto onResponse = [=, this](int code, const auto& page) {
    if (code != 0) return sync.block(nullptr, true, xpZelvarDataFrom::network, code);
    const auto isHere = [&](const NoteItem& note) {
      const auto ours = noteWith(idOf(note), lost);
      return ours && ours->basic_info().modify_time() == note.basic_info().modify_time();
    };
    const cloud::ListChanges<NoteItem> found{
        .removed = cloud::ListChanges<NoteItem>::split(page->notes(), isHere).removed};
    const NoteList rest = found.applyTo(lost, true, idOf);
    const bool isLast = page->finish_flag() || page->notes().empty();
    isLast ? bringBack(sync, rest, 0) : findLost(sync, page->server_version(), rest);
  };
  xpNetService::sendRecv(kNoteList, pageAfter(version), onResponse, sync.login);
}

void xpCloudNoteBiz::bringBack(Sync sync, const NoteList& lost, size_t next) {
  if (next == lost->size()) {
    sync.version = std::nullopt;
    return requestPage(sync);
  }
  auto request = std::make_unique<NoteReturnMsgReq>();
  *request->mutable_note() = *(*lost)[next];
  request->set_local_version(*sync.version);
  const auto onResponse = [=, this](int code, const auto&) {
    if (code != 0) return sync.block(nullptr, true, xpZelvarDataFrom::network, code);
    bringBack(sync, lost, next + 1);
  };
  xpNetService::sendRecv(kReturnNote, std::move(request), onResponse, sync.login);
}

void xpCloudNoteBiz::searchNoteFromDB(const std::string& keyword, uint32_t limit,
                                      xpCloudFileDBService::NotesBlock block) {
  cloud::fileCache().searchNote(cloud::currentLogin(), keyword, limit, std::move(block));
}

void xpCloudNoteBiz::checkUploadNote(std::unique_ptr<NotePreUploadMsgReq> request,
                                     cloud::ResponseBlock<NotePreUploadMsgRsp> block) {
  cloud::sendForResponse(kPreUploadNote, std::move(request), std::move(block));
}

void xpCloudNoteBiz::addNote(std::unique_ptr<NoteAddMsgReq> request,
                             cloud::ResponseBlock<NoteAddMsgRsp> block) {
  save(kAddNote, std::move(request), 0, std::move(block),
       [](const NoteAddMsgRsp& added, ItemBasicInfo& info) {
         info.set_note_id(added.note_id());
         info.set_create_time(added.create_time());
         info.set_modify_time(added.modify_time());
       });
}

void xpCloudNoteBiz::deleteNote(std::unique_ptr<NoteDeleteMsgReq> request,
                                cloud::ResponseBlock<NoteDeleteMsgRsp> block) {
  const Login login = cloud::currentLogin();
  const auto onResponse = [=, this](int code, const auto& response) {
    if (code != 0) return block(NoteDeleteMsgRsp::default_instance(), code);
    showDeleted(login, *response);
    block(*response, 0);
  };
  xpNetService::sendRecv(kDeleteNote, std::move(request), onResponse, login);
}

/// The network may go before the next sync. The note would then be back.
void xpCloudNoteBiz::showDeleted(const Login& login, const NoteDeleteMsgRsp& response) {
  std::vector<std::shared_ptr<const NoteItem>> gone;
  for (const RetMsg& result : response.results()) {
    if (result.ret_code() != 0) continue;
    const auto note = std::make_shared<NoteItem>();
    note->mutable_basic_info()->set_note_id(result.note_id());
    gone.push_back(note);
  }
  if (gone.empty()) return;
  const cloud::ListChanges<NoteItem> changes{.removed = cloud::makeList<NoteItem>(std::move(gone))};
  memory_.with(login, [&](Memory& memory) {
    cloud::fileCache().updateNotes(login, changes);
    if (memory.notes) memory.notes = changes.applyTo(memory.notes, true, idOf);
    ++memory.revision;
  });
}

void xpCloudNoteBiz::modifyNote(std::unique_ptr<NoteModifyMsgReq> request,
                                cloud::ResponseBlock<NoteModifyMsgRsp> block) {
  const std::string id = request->note_id();
  const uint64_t replaced = request->modify_time();
  save(kModifyNote, std::move(request), replaced, std::move(block),
       [id](const NoteModifyMsgRsp& changed, ItemBasicInfo& info) {
         info.set_note_id(id);
         info.set_modify_time(changed.version());
       });
}

/// The network may go before the next sync. The note would then be shown, and edited, as it was.
template <class Request, class Response, class Complete>
void xpCloudNoteBiz::save(const Command<Request, Response>& command,
                          std::unique_ptr<Request> request, uint64_t replaced,
                          cloud::ResponseBlock<Response> block, Complete complete) {
  const Login login = cloud::currentLogin();
  const auto held = std::make_shared<std::unique_ptr<Request>>(std::move(request));
  loadNoteList(login, [=, this](const NoteList&, int) {
    const uint64_t revision = memory_.get(login).revision;
    const auto onResponse = [=, this, note = noteIn(**held)](int code, const auto& response) {
      if (code != 0) return block(Response::default_instance(), code);
      NoteItem saved = note;
      complete(*response, *saved.mutable_basic_info());
      const bool isTold = saved.basic_info().modify_time() != 0;
      if (isTold) showSaved(login, revision, replaced, std::move(saved));
      block(*response, 0);
    };
    xpNetService::sendRecv(command, std::move(*held), onResponse, login);
  });
}

void xpCloudNoteBiz::showSaved(const Login& login, uint64_t revision, uint64_t replaced,
                               NoteItem note) {
  memory_.with(login, [&](Memory& memory) {
    if (!memory.notes) return;
    const auto before = noteWith(idOf(note), memory.notes);
    // The list may show a later state, or the last copy of a text that the service has lost. Then
    // the next sync brings the note.
    const bool isNext = !before ? memory.revision == revision
                                : before->basic_info().modify_time() <= replaced ||
                                      isOfSameEdit(before->basic_info(), note.basic_info());
    if (!isNext) return;
    if (before) keepRest(*before, note);
    const cloud::ListChanges<NoteItem> changes{
        .added = cloud::makeList<NoteItem>({std::make_shared<const NoteItem>(std::move(note))})};
    cloud::fileCache().updateNotes(login, changes);
    memory.notes = changes.applyTo(memory.notes, true, idOf);
    ++memory.revision;
  });
}

void xpCloudNoteBiz::fetchNoteDetail(const std::string& noteId,
                                     cloud::ResponseBlock<NoteDetailMsgRsp> block) {
  auto request = std::make_unique<NoteDetailMsgReq>();
  request->set_note_id(noteId);
  cloud::sendForResponse(kNoteDetail, std::move(request), std::move(block));
}

void xpCloudNoteBiz::starNote(const std::string& noteId, bool star, cloud::ResultBlock block) {
  auto request = std::make_unique<NoteStarMsgReq>();
  request->set_note_id(noteId);
  request->set_star(star ? 1 : 0);
  const uint64_t revision = memory_.get(cloud::currentLogin()).revision;
  cloud::sendAndApply(kStarNote, std::move(request), std::move(block),
                      [=, this](const Login& login, const auto&) {
                        memory_.with(login, [&](Memory& memory) {
                          // A page merged meanwhile may show a later state; else the next sync
                          // brings the star.
                          if (!memory.notes || memory.revision != revision) return;
                          memory.notes = withStar(memory.notes, noteId, star);
                        });
                      });
}

void xpCloudNoteBiz::fetchStarNoteList(
    std::function<void(std::shared_ptr<const NoteStarListGetMsgRsp>, int code)> block) {
  xpNetService::sendRecv(kStarredNotes, std::make_unique<NoteStarListGetMsgReq>(),
                         [block = std::move(block)](int code, const auto& response) {
                           block(code == 0 ? response : nullptr, code);
                         });
}

void xpCloudNoteBiz::reset() {
  memory_.reset();
}
