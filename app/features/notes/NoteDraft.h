#pragma once

#include "app/features/notes/editor/ZVEditorField.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "base/Executor.h"
#include "platform/foundation/queues/DelayedCalls.h"

class ZVNoteTaskManager;

/// The phone keeps one draft of a note: other editors of it have to write theirs again. Carries the
/// record of the editor that had nothing more to keep.
inline const QString kDraftIsDroppedNotification = QStringLiteral("DraftIsDropped");

/// What is being typed in a note's editor, kept on the phone in case that nobody comes to save it:
/// the app may be killed at any moment. Main thread.
class NoteDraft {
 public:
  /// `write` takes what the editor holds to store() or drop().
  NoteDraft(std::shared_ptr<ZelvarNoteWrapper> note, base::Block write);
  /// The editor goes without having asked: a link has closed it. What is stored is saved.
  ~NoteDraft();

  /// Something has been typed. It is written within a second.
  void changed();
  /// The editor leaves the screen, perhaps for good: what waits is written at once.
  void flush();
  /// The text was given up, or its note deleted. Nothing is written any more.
  void end();
  bool hasEnded() const { return hasEnded_; }

  void store(const QString& title, const EditorBody& body);
  /// There is nothing to keep.
  void drop();
  /// The save has taken the draft's place.
  void wasSaved() { isStored_ = false; }
  bool isStored() const { return isStored_; }

 private:
  const std::shared_ptr<ZelvarNoteWrapper> note_;
  const base::Block write_;
  /// May go before the editor.
  const std::weak_ptr<ZVNoteTaskManager> saves_;
  bool isStored_ = false;
  bool hasEnded_ = false;
  platform::DelayedCalls calls_;
};
