#include "sdk/cloud/feed/NoteSync.h"

#include "sdk/cloud/net/ListChanges.h"
#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/protocol/note.pb.h"

namespace {

using cloud::Logger;
using cloud::NoteList;
using namespace zelvar;

constexpr const char* kService = "zv_collect";
constexpr cloud::Command<NoteInfoListGetMsgReq, NoteInfoListGetMsgRsp> kNoteList{kService, 14030};
constexpr cloud::Command<NoteReturnMsgReq, NoteReturnMsgRsp> kReturnNote{kService, 14031};

constexpr int kPageSize = 50;

bool isDeleted(const NoteItem& note) {
  return note.basic_info().deleted() == 1;
}

std::unique_ptr<NoteInfoListGetMsgReq> pageAfter(const std::string& version) {
  auto request = std::make_unique<NoteInfoListGetMsgReq>();
  request->set_local_version(version);
  request->set_page_size(kPageSize);
  return request;
}

}  // namespace

void xpCloudNoteBiz::Sync::begin(bool anew) {
  if (anew) return findLost("", notes_.memory_.get(login_).notes);
  cloud::fileCache().fetchCloudFileVersion(
      login_, kNoteList.number,
      [this, self = shared_from_this()](const cloud::ListState& stored, int code) {
        if (code != 0) return block_(nullptr, true, xpZelvarDataFrom::database, code);
        const Memory memory = notes_.memory_.get(login_);
        known_ = memory.version;
        // After a failed read or write, the changes since the stored version are not enough. A lost
        // one is needed to find what the service has lost.
        const bool isOfUse = cloud::LostVersions::isMarked(stored.version) ||
                             known_.value_or(stored.version) == stored.version;
        follow({.version = memory.notes && isOfUse ? stored.version : ""}, Goal::all);
      });
}

void xpCloudNoteBiz::Sync::request(const cloud::ListPlace& place) {
  Logger() << kLogName << "local_version:" << place.version << std::endl;
  xpNetService::sendList(kNoteList, pageAfter(place.version), receiver(), login_);
}

cloud::PageEnd xpCloudNoteBiz::Sync::endOf(const NoteInfoListGetMsgRsp& page) const {
  return {.version = page.server_version(),
          .finished = page.finish_flag(),
          .hasEntries = !page.notes().empty()};
}

bool xpCloudNoteBiz::Sync::use(const std::shared_ptr<const NoteInfoListGetMsgRsp>& page,
                               const Step& step) {
  const auto changes = cloud::ListChanges<NoteItem>::split(page->notes(), isDeleted);
  const auto stored = cloud::VersionStep::behind(step.from.version, page->server_version());
  Logger() << kLogName << "finish_flag:" << page->finish_flag() << ",server_version:" << stored.to
           << ",note_add_list_count:" << changes.added->size()
           << ",note_del_list_count:" << changes.removed->size() << std::endl;

  // The write is queued under the lock, so that cache and memory change in the same order.
  const NoteList merged = notes_.memory_.with(login_, [&](Memory& memory) -> NoteList {
    if (memory.version != known_) return nullptr;
    if (changes.empty() && stored.from == stored.to) return memory.notes;
    cloud::fileCache().updateNoteList(login_, changes, kNoteList.number, stored);
    memory = {.notes = changes.applyTo(stored.replaces() ? nullptr : memory.notes, true, idOf),
              .version = stored.to};
    known_ = memory.version;
    return memory.notes;
  });
  if (!merged) {  // another call has got further
    start();
    return false;
  }
  if (step.isLast) block_(merged, true, xpZelvarDataFrom::network, 0);
  return true;
}

void xpCloudNoteBiz::Sync::fail(int code) {
  block_(nullptr, true, xpZelvarDataFrom::network, code);
}

/// The service was put back from an older copy, and this phone may have the last copy of a text. So
/// the service gets what it lacks before its list replaces the phone's.
void xpCloudNoteBiz::Sync::findLost(const std::string& version, const NoteList& lost) {
  const auto onResponse = [=, this, self = shared_from_this()](int code, const auto& page) {
    if (code != 0) return fail(code);
    const auto isHere = [&](const NoteItem& note) {
      const auto ours = noteWith(idOf(note), lost);
      return ours && ours->basic_info().modify_time() == note.basic_info().modify_time();
    };
    const cloud::ListChanges<NoteItem> found{
        .removed = cloud::ListChanges<NoteItem>::split(page->notes(), isHere).removed};
    const NoteList rest = found.applyTo(lost, true, idOf);
    const bool isLast = page->finish_flag() || page->notes().empty();
    isLast ? bringBack(rest, 0) : findLost(page->server_version(), rest);
  };
  xpNetService::sendRecv(kNoteList, pageAfter(version), onResponse, login_);
}

void xpCloudNoteBiz::Sync::bringBack(const NoteList& lost, size_t next) {
  if (next == lost->size()) return follow({}, Goal::all);
  auto request = std::make_unique<NoteReturnMsgReq>();
  *request->mutable_note() = *(*lost)[next];
  request->set_local_version(place().version);
  const auto onResponse = [=, this, self = shared_from_this()](int code, const auto&) {
    code == 0 ? bringBack(lost, next + 1) : fail(code);
  };
  xpNetService::sendRecv(kReturnNote, std::move(request), onResponse, login_);
}
