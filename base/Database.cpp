#include "base/Database.h"

#include <sqlite3.h>
#include <sys/stat.h>

namespace base {
namespace {

constexpr int kBusyMs = 5000;

std::filesystem::path prepared(std::filesystem::path path) {
  std::error_code ignored;  // without its folder the file cannot be opened either
  std::filesystem::create_directories(path.parent_path(), ignored);
  return path;
}

}  // namespace

Database::Database(std::filesystem::path path)
    : path_(prepared(std::move(path))),
      // One thread at a time, so SQLite need not lock for every value that is read.
      database_(std::make_unique<SQLite::Database>(
          path_.string(), SQLite::OPEN_READWRITE | SQLite::OPEN_CREATE | SQLite::OPEN_NOMUTEX,
          kBusyMs)) {
  database_->exec("PRAGMA journal_mode=WAL; PRAGMA synchronous=NORMAL; PRAGMA temp_store=MEMORY");
  struct stat facts {};
  if (::stat(path_.c_str(), &facts) == 0) {
    device_ = facts.st_dev;
    inode_ = facts.st_ino;
  }
}

SQLite::Statement& Database::statement(const std::string& sql) {
  std::unique_ptr<SQLite::Statement>& place = statements_[sql];
  if (!place) {
    place = std::make_unique<SQLite::Statement>(*database_, sql);
  } else {
    place->tryReset();  // reset() would report the last failure once more
    place->clearBindings();
  }
  return *place;
}

void Database::execute(const std::string& sql) {
  database_->exec(sql);
}

void Database::transaction(const std::function<void()>& work) {
  if (inTransaction_) return work();
  SQLite::Transaction guard(*database_, SQLite::TransactionBehavior::IMMEDIATE);
  inTransaction_ = true;
  const auto leave = [this] {
    inTransaction_ = false;
    resetStatements();
  };
  try {
    work();
  } catch (...) {
    leave();
    throw;
  }
  leave();
  guard.commit();
}

Database::Snapshot::Snapshot(Database& database)
    : database_(database), transaction_(*database.database_) {
  // SQLite takes the snapshot with the first row, and keeps it until this statement is reset: also
  // when a read fails, which ends the transaction.
  database_.statement("SELECT count(*) FROM sqlite_schema WHERE rowid = 1").executeStep();
  database_.inTransaction_ = true;
}

Database::Snapshot::~Snapshot() {
  database_.inTransaction_ = false;
  database_.resetStatements();
}

/// A statement left in the middle of its rows would keep its snapshot, also after a rollback.
void Database::resetStatements() {
  sqlite3* const file = database_->getHandle();
  for (auto* each = sqlite3_next_stmt(file, nullptr); each; each = sqlite3_next_stmt(file, each)) {
    if (sqlite3_stmt_busy(each)) sqlite3_reset(each);
  }
}

bool Database::isCurrent() const {
  struct stat facts {};
  return ::stat(path_.c_str(), &facts) == 0 && facts.st_dev == device_ && facts.st_ino == inode_;
}

}  // namespace base
