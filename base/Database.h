#pragma once

#include <SQLiteCpp/SQLiteCpp.h>

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>

#include "base/Files.h"

namespace base {

/// One SQLite file with its prepared statements. Belongs to one thread at a time. Errors are thrown
/// as SQLite::Exception.
class Database {
 public:
  /// Makes the file and its folder when missing. What a transaction has committed survives the
  /// death of the program at any moment, or that of the machine too: then nobody sees it any
  /// earlier, and this has to be the first connection.
  explicit Database(std::filesystem::path path, Durable durable = Durable::process);

  /// Prepared once, kept, and ready to bind. Do not hold it across another call with the same text.
  SQLite::Statement& statement(const std::string& sql);
  /// One or more statements without values.
  void execute(const std::string& sql);

  /// Everything that the work writes, or nothing of it when it throws; the exception goes on.
  /// Inside another transaction it simply takes part.
  void transaction(const std::function<void()>& work);
  /// As long as it lives, whatever is read is of one moment, and other connections go on writing.
  class Snapshot {
   public:
    explicit Snapshot(Database& database);
    ~Snapshot();
    Snapshot(const Snapshot&) = delete;
    Snapshot& operator=(const Snapshot&) = delete;

   private:
    Database& database_;
    SQLite::Transaction transaction_;
  };

  /// False when somebody has deleted or replaced the file meanwhile: then open it anew.
  bool isCurrent() const;

  SQLite::Database& handle() { return *database_; }

 private:
  void resetStatements();

  const std::filesystem::path path_;
  std::unique_ptr<SQLite::Database> database_;
  std::unordered_map<std::string, std::unique_ptr<SQLite::Statement>> statements_;
  uint64_t device_ = 0;
  uint64_t inode_ = 0;
  bool inTransaction_ = false;
};

}  // namespace base
