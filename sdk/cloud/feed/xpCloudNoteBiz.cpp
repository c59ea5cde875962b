#include "sdk/cloud/feed/xpCloudNoteBiz.h"

#include <algorithm>

#include "base/Process.h"
#include "sdk/cloud/feed/NoteSync.h"
#include "sdk/cloud/net/ListChanges.h"
#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/protocol/NoteEdits.h"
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
constexpr Command<NoteStarListGetMsgReq, NoteStarListGetMsgRsp> kStarredNotes{kNoteService, 14040};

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

const std::string& xpCloudNoteBiz::idOf(const NoteItem& note) {
  return note.basic_info().note_id();
}

std::shared_ptr<const NoteItem> xpCloudNoteBiz::noteWith(const std::string& id,
                                                         const NoteList& notes) {
  if (!notes) return nullptr;
  const auto found = std::ranges::find(*notes, id, [](const auto& each) { return idOf(*each); });
  return found == notes->end() ? nullptr : *found;
}

void xpCloudNoteBiz::fetchNoteList(NoteListBlock block) {
  const Login login = cloud::currentLogin();
  loadNoteList(login, [=, this, block = std::move(block)](const NoteList& notes, int code) {
    if (code == 0) block(notes, false, xpZelvarDataFrom::memory, 0);
    std::make_shared<Sync>(*this, login, block)->start();
  });
}

void xpCloudNoteBiz::loadNoteList(const Login& login,
                                  std::function<void(const NoteList&, int)> block) {
  if (const NoteList notes = memory_.get(login).notes) return block(notes, 0);
  cloud::fileCache().fetchNoteList(login, [=, this](const NoteList& cached, int code) {
    if (code != 0) return block(nullptr, code);
    const NoteList notes = memory_.with(login, [&](Memory& memory) {
      if (!memory.notes) memory.notes = cached;
      return memory.notes;
    });
    Logger() << kLogName << "database_note_list_count:" << cached->size() << std::endl;
    block(notes, 0);
  });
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
  const auto onResponse = [=, this](int code, const auto& response, bool isLatest) {
    if (code != 0) return block(NoteDeleteMsgRsp::default_instance(), code);
    if (isLatest) showDeleted(login, *response);
    block(*response, 0);
  };
  xpNetService::sendChange(kDeleteNote, std::move(request), onResponse, login);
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
    const auto onResponse = [=, this, note = noteIn(**held)](int code, const auto& response,
                                                             bool isLatest) {
      if (code != 0) return block(Response::default_instance(), code);
      NoteItem saved = note;
      complete(*response, *saved.mutable_basic_info());
      const bool isTold = saved.basic_info().modify_time() != 0;
      if (isTold && isLatest) showSaved(login, replaced, std::move(saved));
      block(*response, 0);
    };
    xpNetService::sendChange(command, std::move(*held), onResponse, login);
  });
}

void xpCloudNoteBiz::showSaved(const Login& login, uint64_t replaced, NoteItem note) {
  memory_.with(login, [&](Memory& memory) {
    if (!memory.notes) return;
    const auto before = noteWith(idOf(note), memory.notes);
    // The list may show the last copy of a text that the service has lost. Then the next sync
    // brings the note.
    const bool isNext = !before || before->basic_info().modify_time() <= replaced ||
                        goesOnFrom(before->basic_info().edit(), note.basic_info().edit());
    if (!isNext) return;
    if (before) keepRest(*before, note);
    put(login, memory, std::move(note));
  });
}

void xpCloudNoteBiz::put(const Login& login, Memory& memory, NoteItem note) {
  const cloud::ListChanges<NoteItem> changes{
      .added = cloud::makeList<NoteItem>({std::make_shared<const NoteItem>(std::move(note))})};
  cloud::fileCache().updateNotes(login, changes);
  memory.notes = changes.applyTo(memory.notes, true, idOf);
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
  cloud::sendAndApply(kStarNote, std::move(request), std::move(block),
                      [=, this](const Login& login, const auto&) {
                        memory_.with(login, [&](Memory& memory) {
                          const auto before = noteWith(noteId, memory.notes);
                          if (!before) return;
                          NoteItem note = *before;
                          note.mutable_basic_info()->set_star(star ? 1 : 0);
                          put(login, memory, std::move(note));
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
