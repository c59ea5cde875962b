#include "app/features/notes/NoteDraft.h"

#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "platform/foundation/NotificationCenter.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace {

constexpr double kWriteSeconds = 1;

}  // namespace

NoteDraft::NoteDraft(std::shared_ptr<ZelvarNoteWrapper> note, base::Block write)
    : note_(std::move(note)),
      write_(std::move(write)),
      saves_(ZVNoteTaskManager::sharedInstance()) {}

NoteDraft::~NoteDraft() {
  const auto saves = saves_.lock();
  if (isStored_ && saves) saves->saveDraft(note_->draftId());
}

void NoteDraft::changed() {
  if (!hasEnded_ && !calls_.isPlanned("write")) calls_.later("write", kWriteSeconds, write_);
}

void NoteDraft::flush() {
  if (!calls_.isPlanned("write")) return;
  calls_.cancelAll();
  write_();
}

void NoteDraft::end() {
  hasEnded_ = true;
  calls_.cancelAll();
  drop();
}

/// The editor may have been asked before the end.
void NoteDraft::store(const QString& title, const EditorBody& body) {
  if (hasEnded_) return;
  isStored_ = true;
  note_->keepDraftWithTitle(title, body.html, body.imageUrls);
}

void NoteDraft::drop() {
  if (!std::exchange(isStored_, false)) return;
  note_->dropDraft();
  platform::NotificationCenter::shared()->post(kDraftIsDroppedNotification, note_->note());
}
