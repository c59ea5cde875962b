#pragma once

#include <QHash>

#include "app/services/tasks/notes/UnconfirmedSave.h"

/// Deletes notes of the service while some saves are unanswered. Looks first which of those have
/// arrived, but no further once the service is silent: the user waits. Any thread.
struct NoteDeletion {
  struct Change {
    ZelvarNotePtr note;
    UnconfirmedSave request;
  };
  struct Add {
    QString taskId;
    UnconfirmedSave request;
  };
  /// By the service's ids.
  using Arrived = QHash<QString, Add>;
  using Answered = std::function<void(const ZelvarNoteRetList& results, const Arrived& arrived,
                                      const platform::Error& error)>;

  ZelvarNoteList notes;
  /// The unanswered changes of these notes.
  QList<Change> changes;
  /// All unanswered adds: Recent and the search show what the service has made of them.
  QList<Add> adds;
  /// Notes that are known to come from other requests.
  QStringList otherIds;

  void start(const Answered& answered) const;
};
