#include "base/Database.h"

#include <sqlite3.h>
#include <sys/stat.h>

namespace base {
namespace {

constexpr int kBusyMs = 5000;

/// After a failed fsync, the system takes for written what the disk has lost. SQLite writes over it
/// with the next commit, but would find it among the commits when the program is killed before
/// that.
void writeAgain(const std::filesystem::path& log) {
  std::error_code missing;
  if (!std::filesystem::exists(log, missing)) return;
  const auto file = File::open(log, FileMode::readWrite);
  std::string piece(1 << 20, '\0');
  bool isWritten = file.has_value();
  for (int64_t at = 0; isWritten && at < file->size(); at += std::ssize(piece)) {
    const auto count = file->readAt(at, piece.data(), piece.size());
    isWritten = count && file->writeAt(at, {piece.data(), *count});
  }
  if (!isWritten || !file->sync()) {
    throw SQLite::Exception("the latest commits cannot be synced", SQLITE_IOERR);
  }
}

std::filesystem::path prepared(std::filesystem::path path, Durable durable) {
  std::error_code ignored;  // without its folder the file cannot be opened either
  std::filesystem::create_directories(path.parent_path(), ignored);
  if (durable == Durable::machine) writeAgain(path.string() + "-wal");
  return path;
}

}  // namespace

Database::Database(std::filesystem::path path, Durable durable)
    : path_(prepared(std::move(path), durable)),
      // One thread at a time, so SQLite need not lock for every value that is read.
      database_(std::make_unique<SQLite::Database>(
          path_.string(), SQLite::OPEN_READWRITE | SQLite::OPEN_CREATE | SQLite::OPEN_NOMUTEX,
          kBusyMs)) {
  const std::string synced = durable == Durable::machine ? "FULL" : "NORMAL";
  database_->exec("PRAGMA journal_mode=WAL; PRAGMA temp_store=MEMORY; PRAGMA synchronous=" +
                  synced);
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
