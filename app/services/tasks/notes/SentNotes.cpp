#include "app/services/tasks/notes/SentNotes.h"

#include "sdk/cloud/model/ZelvarNote.h"

void SentNotes::noteAdded(const QString& savedId, const ZelvarNotePtr& record) {
  const QString id = record->fid();
  records_.insert(savedId, record);
  // Never a cycle, whatever the service says.
  if (id != savedId && !newIds_.contains(id)) newIds_.insert(savedId, id);
  changeTimes_.insert(id, {record->mtime()});
  lastAddMs_ = static_cast<int64_t>(record->ctime());
}

void SentNotes::noteChanged(const QString& id, uint64_t before, uint64_t now) {
  QList<uint64_t>& times = changeTimes_[id];
  if (times.isEmpty() || times.last() != before) times = {before};
  times << now;
}

QString SentNotes::currentId(QString id) const {
  while (newIds_.contains(id)) id = newIds_.value(id);
  return id;
}

bool SentNotes::followId(ZelvarNote& note) const {
  const QString id = currentId(note.fid());
  if (id == note.fid()) return false;
  note.setFid(id);
  note.setMtime(changeTimes_.value(id).value(0));
  return true;
}

void SentNotes::followTime(ZelvarNote& note) const {
  const QList<uint64_t> times = changeTimes_.value(note.fid());
  if (times.contains(note.mtime())) note.setMtime(times.last());
}
