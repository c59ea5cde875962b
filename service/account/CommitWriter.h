#pragma once

#include <sqlite3.h>

#include <string>

namespace service {

/// Gives each commit to the system with one write. SQLite itself makes two for every page in its
/// write-ahead log, which take longer than the sync that follows. Has to outlive the database, and
/// belongs to the thread that has it.
class CommitWriter final : sqlite3_io_methods {
 public:
  CommitWriter() = default;
  CommitWriter(const CommitWriter&) = delete;
  CommitWriter& operator=(const CommitWriter&) = delete;

  /// The open log of a database.
  void attach(sqlite3_file& log);

 private:
  static CommitWriter& of(sqlite3_file* log);
  static int writeLater(sqlite3_file* log, const void* bytes, int size, sqlite3_int64 offset);
  template <auto method, class... Arguments>
  static int afterWriting(sqlite3_file* log, Arguments... arguments);

  int write(sqlite3_file* log);

  const sqlite3_io_methods* system_ = nullptr;
  std::string waiting_;
  sqlite3_int64 end_ = 0;    // of what the log holds, with the waiting bytes
  bool isLastPage_ = false;  // what comes next ends a commit
};

}  // namespace service
