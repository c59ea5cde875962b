#pragma once

#include "app/services/tasks/ZVTaskManager.h"
#include "platform/foundation/Error.h"

class NotePictures;
class ZelvarNoteWrapper;

/// In a note task's user info: true or absent to add the note, false to modify it.
inline const QString kIsNewNoteMark = QStringLiteral("isNewNoteMark");

/// The service's codes for a note that has been deleted, and for one that stays because another
/// device has changed it.
constexpr int kNoSuchNoteCode = 213004;
constexpr int kNoteHasChangedCode = 213005;

/// A save has failed and stays in the queue. Carries the note that was handed over.
inline const QString kNoteUploadFailureNotification = QStringLiteral("NoteUploadFailure");
/// A screen has handed over a save. Carries a record of the note.
inline const QString kNoteIsSavedNotification = QStringLiteral("NoteIsSaved");
/// A deletion has met a text of another device. Carries a record of the note.
inline const QString kNoteHasChangedNotification = QStringLiteral("NoteHasChanged");

/// The queue of note saves, one at a time and on any network: pictures first, then the text with
/// their addresses. It works on copies, and keeps for each note the newest one. A save without an
/// answer, or without room in the cloud, is tried again each minute, and once the service is back.
/// One that is refused otherwise stays running until the note is saved again, the network returns
/// or the user logs in again.
/// Nothing is asked before a retry: the phone has chosen the id of a new note and has named the
/// edit that each text comes from, so that the service knows what it has already. One that the user
/// deletes while it is being added is deleted after that.
/// A save of a note that was deleted elsewhere brings it back. One of a note that another device
/// has changed meanwhile leaves that text beside it, as a note of its own. A draft that is too long
/// for one note becomes several when its editor is gone.
///
/// kNoteUploadSuccessNotification carries the note that was handed over
/// (`object.as<ZelvarNote>()`). By then its pictures have a picUrl beside their localPath, for an
/// editor to swap in its page; the files go afterwards. Threads as for ZVTaskManager.
class ZVNoteTaskManager final : public ZVTaskManager {
 public:
  static const std::shared_ptr<ZVNoteTaskManager>& sharedInstance();
  ZVNoteTaskManager();

  /// With a chat-app login, the stored saves wait for its ticket.
  void willLogin() override;
  void willLogout() override;

  /// The task's file is a ZelvarNote.
  void startTask(const ZVTaskInfoPtr& task) override;
  /// Gives the wrapper of an added note the service's note, once. False while there is none.
  bool updateNoteWrapper(ZelvarNoteWrapper& wrapper);
  /// The newest version that has yet to arrive, for another edit to go on from; null when there is
  /// none. It may be the draft of an editor that lies below the one that asks.
  ZelvarNotePtr unsentNote(const QString& noteId);
  bool hasUnsentSave(const QString& noteId);
  /// The draft that unsentNote() gave last, if it is of this note; else null. An editor with just
  /// this text need not keep it from the one that has begun with it.
  ZelvarNotePtr draftGivenOn(const QString& noteId);
  /// Copies of the notes that the service does not have yet, with the time of their first save.
  ZelvarNoteList unsentNewNotes();
  /// For a list: these notes of the service and the unsent new ones. A new one whose save is
  /// unanswered is among the latter alone, or missing if the user has deleted it.
  ZelvarNoteList withUnsentNewNotes(ZelvarNoteList notes);
  /// As ZelvarSDK::deleteNote(), whatever this phone has saved since a list read them. The results
  /// are only of those that the service is known to have.
  void deleteNotes(
      const ZelvarNoteList& notes,
      std::function<void(const ZelvarNoteRetList& results, const platform::Error&)> block);

  /// What is being typed. Unless it is saved or dropped, the next login saves it: the app may be
  /// killed at any moment. Takes a task as startTask() does.
  void keepDraft(const ZVTaskInfoPtr& task);
  void dropDraft(const QString& noteId);
  /// Its editor has gone without asking: a link has closed it.
  void saveDraft(const QString& noteId);

 private:
  struct Save;
  using SavePtr = std::shared_ptr<Save>;

  QString taskDBName() const override;
  /// Nobody could write a note again.
  base::Durable durable() const override { return base::Durable::machine; }
  void processNextTask() override;
  void cancelProcessTask() override;
  void cancelTask(const ZVTaskInfoPtr& task) override;
  void discardFiles(const ZVTaskInfoList& tasks) override;
  bool isHeldBack(const ZVTaskInfo& task) const override;
  void listsLoaded() override;
  void serviceIsBack() override;

  void saveUnattended(const ZVTaskInfoPtr& task);
  void startSaves(const ZVTaskInfoList& saves, const ZelvarNotePtr& original);
  static ZVTaskInfoPtr recordOfDraft(const ZVTaskInfo& draft);

  ZelvarNotePtr asLastSaved(const ZelvarNotePtr& note) const;
  static bool hasLaterText(const ZVTaskInfo& save, const ZelvarNote& record);
  void dropUnsentNote(const ZelvarNotePtr& record);
  void deleteOnArrival(const ZVTaskInfoPtr& task);
  void deletionEnded(const platform::Error& error);

  void askForTicketLater();
  void gabbloTicketReady();
  /// The task that holds it now, which is yet to be stored.
  ZVTaskInfoPtr enqueue(const ZVTaskInfoPtr& fresh, const ZelvarNotePtr& original);
  void refuseLongNote();
  void picturesEnded(const platform::Error& error);
  void sendText();
  void textAnswered(const ZelvarNotePtr& added, const platform::Error& error);
  void saveEnded(const ZelvarNotePtr& added, const platform::Error& error);
  void retryLater(const ZVTaskInfoPtr& task);
  /// For its turn, unless it is on its way.
  void letWait(const ZVTaskInfoPtr& task);
  void sendSuccess(const Save& save);
  /// A callback that is dropped once the current save has been stopped.
  template <class Step>
  auto ofThisSave(Step step) {
    const std::weak_ptr<Save> save = current_;
    return guarded([save] { return !save.expired(); }, std::move(step));
  }

  SavePtr current_;
  /// Of this login, by the id of the note: their editors are still there.
  QHash<QString, ZVTaskInfoPtr> drafts_;
  ZelvarNotePtr draftGivenOn_;
  bool awaitsTicket_ = false;
  /// By the id of the note, since the login: the editor's own record of the newest save.
  QHash<QString, ZelvarNotePtr> handedOver_;
  /// By task id: the latest retry of a save whose failure the user knows of.
  QHash<QString, uint64_t> retries_;
  uint64_t lastRetry_ = 0;
  /// Of this login: a later save may still name their files, which are gone.
  ZelvarNotePicList uploadedPictures_;
  /// By the id of the note: the service's records of new ones, for the editors that saved them.
  QHash<QString, ZelvarNotePtr> added_;
  platform::Observer ticketObserver_{this};
};
