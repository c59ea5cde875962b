#pragma once

#include "app/tasks/ZVTaskManager.h"
#include "platform/foundation/Error.h"

class NotePictures;
class ZelvarNoteWrapper;

/// In a note task's user info: true or absent to add the note, false to modify it.
inline const QString kIsNewNoteMark = QStringLiteral("isNewNoteMark");

/// The service's code for a note that has been deleted.
constexpr int kNoSuchNoteCode = 213004;

/// A save has failed and stays in the queue. Carries the note that was handed over.
inline const QString kNoteUploadFailureNotification = QStringLiteral("NoteUploadFailure");

/// The queue of note saves, one at a time and on any network: pictures first, then the text with
/// their addresses. It works on copies, and keeps for each note the newest one. A save without an
/// answer is tried again each minute. One that is refused stays running until the note is saved
/// again, the network returns or the user logs in again.
/// A new note is added once: later versions change it, and so does a retry after a lost response.
/// A save of a note that was deleted elsewhere adds it anew. One of a note that another device has
/// changed meanwhile leaves that text beside it, as a note of its own.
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
  /// A copy of the newest version that has yet to arrive; null when there is none.
  ZelvarNotePtr unsentNote(const QString& noteId);
  /// For a note that the user has deleted, which the save would bring back.
  void dropUnsentNote(const QString& noteId);

  /// What is being typed. Unless it is saved or dropped, the next login saves it: the window may be
  /// closed, or the app killed, at any moment. Takes a task as startTask() does.
  void keepDraft(const ZVTaskInfoPtr& task);
  void dropDraft(const QString& noteId);

 private:
  struct Save;
  using SavePtr = std::shared_ptr<Save>;

  QString taskDBName() const override;
  void processNextTask() override;
  void cancelProcessTask() override;
  void cancelTask(const ZVTaskInfoPtr& task) override;
  void discardFiles(const ZVTaskInfoList& tasks) override;
  bool isHeldBack(const ZVTaskInfo& task) const override;
  void listsLoaded() override;
  TaskStore& drafts();

  void askForTicketLater();
  void gabbloTicketReady();
  void enqueue(const ZVTaskInfoPtr& fresh, const ZelvarNotePtr& original);
  void picturesEnded(const platform::Error& error);
  void addUnlessArrived();
  void sendText();
  void changeText();
  void sendChange();
  void textAnswered(const ZelvarNotePtr& added, const platform::Error& error);
  void saveEnded(const ZelvarNotePtr& added, const platform::Error& error);
  void retryLater(const ZVTaskInfoPtr& task);
  void sendSuccess(const Save& save);
  /// A callback that is dropped once the current save has been stopped.
  template <class Step>
  auto ofThisSave(Step step) {
    const std::weak_ptr<Save> save = current_;
    return guarded([save] { return !save.expired(); }, std::move(step));
  }

  SavePtr current_;
  std::optional<TaskStore> drafts_;
  /// Of this login: their editors are still there.
  QSet<QString> typedNotes_;
  bool awaitsTicket_ = false;
  /// By task id: the editor's own record of the newest save.
  QHash<QString, ZelvarNotePtr> handedOver_;
  /// By task id: the latest retry of a save whose failure the user knows of.
  QHash<QString, uint64_t> retries_;
  uint64_t lastRetry_ = 0;
  /// Of this login: a later save may still name their files, which are gone.
  ZelvarNotePicList uploadedPictures_;
  /// By local id: what the service has made of new notes.
  QHash<QString, ZelvarNotePtr> notesUpdateMap_;
  /// Of this login: the service's ids by local id, or by that of a deleted note.
  QHash<QString, QString> addedIds_;
  /// Of this login, by the service's id: the change time that an open editor's record names, and
  /// what our own saves have made of it.
  struct ChangeTime {
    uint64_t known = 0;
    uint64_t now = 0;
  };
  QHash<QString, ChangeTime> changeTimes_;
  /// By the service's clock.
  int64_t lastAddMs_ = 0;
  platform::Observer ticketObserver_{this};
};
