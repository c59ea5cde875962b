#pragma once

#include <optional>

#include "app/services/tasks/ZVTaskManager.h"
#include "platform/foundation/Error.h"

/// A request to add or change a note that was sent and never answered. Kept in the task's user
/// info. One that adds carries no id of the client's, so whether it arrived is told by looking for
/// a note with its title and body that is no older than the request. Any thread.
class UnconfirmedSave {
 public:
  /// Neither note nor error: it has not arrived.
  using Found = std::function<void(const ZelvarNotePtr& note, const platform::Error& error)>;

  /// Call before the request leaves, and store the task. The time is one that the service's clock
  /// has reached; the phone's may be ahead. It keeps an old note with the same text from being
  /// taken for this one, and changed.
  static void record(ZVTaskInfo& task, const ZelvarNote& note, int64_t notBeforeMs = 0);
  static std::optional<UnconfirmedSave> of(const ZVTaskInfo& task);

  /// Whether the request had this title and body.
  bool sent(const ZelvarNote& note) const;
  /// Of a request to add. Answers once, on any thread. `otherIds` are known to come from other
  /// requests.
  void findNote(const QStringList& otherIds, Found found) const;
  /// The one that findNote() would find, if the list has it with its text; else null.
  ZelvarNotePtr noteIn(const ZelvarNoteList& notes, const QStringList& otherIds) const;

 private:
  bool mayHaveMade(const ZelvarNote& note, const QStringList& otherIds) const;
  void compare(ZelvarNoteList candidates, const Found& found) const;

  QString digest_;
  int64_t notBeforeMs_ = 0;
};
