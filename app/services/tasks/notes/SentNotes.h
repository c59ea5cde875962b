#pragma once

#include <QHash>
#include <QStringList>

#include "sdk/cloud/model/ModelTypes.h"

/// What the service has made of the notes that were saved since the login: their ids and change
/// times. An editor, a list or a save that still waits may know a note only as it was before. Not
/// for two threads at once.
class SentNotes {
 public:
  /// `record` is the service's, of the note that was saved under this id: a local one, or that of a
  /// note that had been deleted.
  void noteAdded(const QString& savedId, const ZelvarNotePtr& record);
  /// A save of ours has led from the one change time to the other.
  void noteChanged(const QString& id, uint64_t before, uint64_t now);

  QString currentId(QString id) const;
  /// Those that the service has given since the login.
  QStringList newIds() const { return newIds_.values(); }
  /// By the service's clock, when it added the last one. 0 without any.
  int64_t lastAddMs() const { return lastAddMs_; }

  /// Makes the record one of the note that an earlier save has added. False when none has.
  bool followId(ZelvarNote& note) const;
  /// Our own earlier saves must not look like those of another device.
  void followTime(ZelvarNote& note) const;
  /// The service's record of an added note, for the editor that has saved it. Given once.
  ZelvarNotePtr takeRecord(const QString& savedId) { return records_.take(savedId); }

 private:
  QHash<QString, ZelvarNotePtr> records_;
  QHash<QString, QString> newIds_;
  /// Each save has led from one time to the next. A record may name any of them.
  QHash<QString, QList<uint64_t>> changeTimes_;
  int64_t lastAddMs_ = 0;
};
