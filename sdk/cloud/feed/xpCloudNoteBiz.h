#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "sdk/cloud/cache/xpCloudFileDBService.h"
#include "sdk/cloud/net/PerLogin.h"
#include "sdk/cloud/net/Requests.h"

namespace zelvar {
class NoteAddMsgReq;
class NoteAddMsgRsp;
class NoteDeleteMsgReq;
class NoteDeleteMsgRsp;
class NoteDetailMsgRsp;
class NoteInfoListGetMsgRsp;
class NoteItem;
class NoteModifyMsgReq;
class NoteModifyMsgRsp;
class NotePreUploadMsgReq;
class NotePreUploadMsgRsp;
class NoteStarListGetMsgRsp;
}  // namespace zelvar

/// The user's notes: in memory, in the cache and on the service. Any thread. No lock is held while
/// it calls back, and a callback may call it again.
class xpCloudNoteBiz {
 public:
  /// The list is null with a failure.
  using NoteListBlock =
      std::function<void(cloud::NoteList notes, bool finished, xpZelvarDataFrom source, int code)>;

  /// Once from memory or the cache, then once more, marked as finished, when all changes of the
  /// service are merged in. Every call runs a sync of its own.
  void fetchNoteList(NoteListBlock block);
  /// By title, in the cache alone.
  void searchNoteFromDB(const std::string& keyword, uint32_t limit,
                        xpCloudFileDBService::NotesBlock block);

  // What was saved, deleted or starred shows in the list at once.

  void checkUploadNote(std::unique_ptr<zelvar::NotePreUploadMsgReq> request,
                       cloud::ResponseBlock<zelvar::NotePreUploadMsgRsp> block);
  void addNote(std::unique_ptr<zelvar::NoteAddMsgReq> request,
               cloud::ResponseBlock<zelvar::NoteAddMsgRsp> block);
  void deleteNote(std::unique_ptr<zelvar::NoteDeleteMsgReq> request,
                  cloud::ResponseBlock<zelvar::NoteDeleteMsgRsp> block);
  void modifyNote(std::unique_ptr<zelvar::NoteModifyMsgReq> request,
                  cloud::ResponseBlock<zelvar::NoteModifyMsgRsp> block);
  void fetchNoteDetail(const std::string& noteId,
                       cloud::ResponseBlock<zelvar::NoteDetailMsgRsp> block);
  void starNote(const std::string& noteId, bool star, cloud::ResultBlock block);
  /// The response is null with a failure.
  void fetchStarNoteList(
      std::function<void(std::shared_ptr<const zelvar::NoteStarListGetMsgRsp>, int code)> block);

  /// At logout: forgets the list in memory.
  void reset();

 private:
  class Sync;
  struct Memory {
    cloud::NoteList notes;
    /// None while the notes are as the cache gave them.
    std::optional<std::string> version;
  };

  static constexpr const char* kLogName = "xpCloudNoteBiz::fetchNoteList - ";
  static const std::string& idOf(const zelvar::NoteItem& note);
  /// Null when the list has none with this id.
  static std::shared_ptr<const zelvar::NoteItem> noteWith(const std::string& id,
                                                          const cloud::NoteList& notes);

  /// From memory, else from the cache.
  void loadNoteList(const cloud::Login& login,
                    std::function<void(const cloud::NoteList& notes, int code)> block);
  /// `replaced` is the modification time of the text that was edited. `complete` puts what the
  /// response tells into the note that the request describes.
  template <class Request, class Response, class Complete>
  void save(const cloud::Command<Request, Response>& command, std::unique_ptr<Request> request,
            uint64_t replaced, cloud::ResponseBlock<Response> block, Complete complete);
  void showSaved(const cloud::Login& login, uint64_t replaced, zelvar::NoteItem note);
  void showDeleted(const cloud::Login& login, const zelvar::NoteDeleteMsgRsp& response);
  /// Into the list in memory, and into the cache.
  static void put(const cloud::Login& login, Memory& memory, zelvar::NoteItem note);

  cloud::PerLogin<Memory> memory_;
};
