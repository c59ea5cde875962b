#include "app/services/tasks/notes/NoteDeletion.h"

#include "app/common/text/ZelvarErrorMessage.h"
#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"

using platform::Error;

namespace {

void findArrived(QList<NoteDeletion::Add> adds, const QStringList& otherIds,
                 const std::function<void(const NoteDeletion::Arrived&)>& block,
                 const NoteDeletion::Arrived& arrived = {}) {
  if (adds.isEmpty()) return block(arrived);
  const NoteDeletion::Add add = adds.takeFirst();
  add.request.findNote(otherIds, [=](const ZelvarNotePtr& note, const Error& error) {
    if (ZelvarErrorMessage::isUnanswered(error)) return block(arrived);
    NoteDeletion::Arrived found = arrived;
    if (note) found.insert(note->fid(), add);
    findArrived(adds, otherIds, block, found);
  });
}

/// Gives each note the time of that change if it has arrived, so that it does not look like one of
/// another device.
void followChanges(QList<NoteDeletion::Change> changes, const base::Block& then) {
  if (changes.isEmpty()) return then();
  const NoteDeletion::Change change = changes.takeFirst();
  const auto fetched = [=](const ZelvarNotePtr& whole, const Error& error) {
    if (ZelvarErrorMessage::isUnanswered(error)) return then();
    if (whole && change.request.sent(*whole)) change.note->setMtime(whole->mtime());
    followChanges(changes, then);
  };
  base::shared<ZelvarSDK>()->fetchNoteDetail(change.note->fid(), fetched);
}

}  // namespace

void NoteDeletion::start(const Answered& answered) const {
  findArrived(adds, otherIds, [=, deletion = *this](const Arrived& arrived) {
    followChanges(deletion.changes, [=] {
      base::shared<ZelvarSDK>()->deleteNote(
          deletion.notes, [=](const ZelvarNoteRetList& results, const Error& error) {
            answered(results, arrived, error);
          });
    });
  });
}
