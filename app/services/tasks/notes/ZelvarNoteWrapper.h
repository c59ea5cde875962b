#pragma once

#include <QStringList>
#include <functional>

#include "platform/foundation/records/Settable.h"
#include "sdk/cloud/model/ModelTypes.h"

/// One note for the screens that show or edit it: fetches its content, stars it, and hands what the
/// editor has to ZVNoteTaskManager. Lives in a shared_ptr. Any thread; completions come on the
/// thread that has the answer.
class ZelvarNoteWrapper : public std::enable_shared_from_this<ZelvarNoteWrapper> {
 public:
  using Completion = std::function<void(bool success)>;

  /// Null for a note that is yet to be written.
  explicit ZelvarNoteWrapper(ZelvarNotePtr note);

  ZelvarNotePtr note() const { return note_.get(); }
  void setNote(ZelvarNotePtr note);
  /// Until ZVNoteTaskManager::updateNoteWrapper() has set the service's note. All saves until then
  /// are versions of one note.
  bool isNewNote() const { return isNewNote_; }

  bool contentLoaded() const { return !content().isNull(); }
  QString content() const;
  QString noteTitle() const;
  QString noteRemarks() const;
  /// Null for no HTML.
  static QString autoFixTitleWithHtmlContent(const QString& html);

  /// A save that has not arrived yet stands for the note. The newest cached body serves when the
  /// service does not answer soon, but not for a note that it has deleted.
  void fetchNoteContentIfNeeded(Completion completion);
  /// What another device has made of the note since it was read. Null when there is nothing, or
  /// while a save of this phone waits, which the service has yet to set beside it. On main.
  void fetchLaterNote(std::function<void(const ZelvarNotePtr& later)> completion);
  /// Toggles the star, and says so in a toast.
  void startNote(Completion completion);
  /// The sources are web addresses and local paths. False when the user has been told why not: the
  /// note is empty, or longer than any that the service takes.
  bool saveNoteWithTitle(const QString& title, const QString& content, const QStringList& imgSrcs);
  void saveArticleWithMark(const QString& mark, const QString& title);
  /// As saveNoteWithTitle(), for a text that nobody has saved yet: see ZVNoteTaskManager.
  void keepDraftWithTitle(const QString& title, const QString& content,
                          const QStringList& imgSrcs) const;
  void keepDraftWithMark(const QString& mark) const;
  void dropDraft() const;
  QString draftId() const;

  bool isOfThisNote(const ZelvarNotePtr& record) const;
  /// Of the record in a kNoteIsSavedNotification: whether another screen has saved this note.
  bool isSavedElsewhere(const ZelvarNotePtr& record) const;
  /// What is saved from now on becomes a note of its own.
  void beginNewNote();

 private:
  void write(ZelvarNote& note, const QString& title, const QString& content,
             const QStringList& imgSrcs) const;
  void useCachedContent(const Completion& completion);
  void startUploadNote();

  platform::Settable<ZelvarNotePtr> note_;
  std::atomic<bool> isNewNote_ = true;
  /// Its text is that of another editor, which the service has never had: others have not made
  /// theirs of it.
  std::atomic<bool> isOfDraft_ = false;
  /// The id that a new note will have.
  platform::Settable<QString> localId_;
};
