#pragma once

#include <sqlite3.h>

#include "base/Database.h"
#include "base/Files.h"

namespace service {

/// SQLite's write-ahead log, synced only for those commits that have to survive a power cut. Has to
/// outlive the database, and belongs to the thread that has it.
class CommitLog {
 public:
  /// `durable` is what a synced commit survives.
  explicit CommitLog(base::Durable durable);
  CommitLog(const CommitLog&) = delete;
  CommitLog& operator=(const CommitLog&) = delete;

  void attach(base::Database& database);

  /// A sync has failed, or a kill may have come before it: who asks again finds the change made,
  /// and must not be told that it lasts.
  bool hasUnsynced() const { return hasUnsynced_; }
  /// Only what is synced may leave the log, which would grow without end.
  bool isLong() const;
  /// Whoever reads an earlier state has kept it from beginning anew.
  bool isVeryLong() const;
  /// Until everything that has been committed lasts. Throws when the disk refuses it.
  void sync();
  /// Moves what it holds to the database. Call it when all is synced and nobody reads an earlier
  /// state: SQLite would move a part, and never again, though the database is synced only with the
  /// last part, and a failed sync loses them all.
  void shorten();

 private:
  sqlite3_file* file() const;

  const base::Durable durable_;
  bool hasUnsynced_;
  sqlite3* database_ = nullptr;
  int pages_ = 0;
};

}  // namespace service
