#include "service/account/CommitLog.h"

#include <algorithm>
#include <string>
#include <utility>

namespace service {
namespace {

/// When SQLite writes the log's pages to the database, unless told otherwise.
constexpr int kMostPages = 1000;

void expectOk(int result) {
  if (result != SQLITE_OK) throw SQLite::Exception("the commits cannot be synced", result);
}

/// The system takes what a failed sync has lost for written, and the next sync would succeed.
void writeAgain(sqlite3_file& file) {
  sqlite3_int64 size = 0;
  expectOk(file.pMethods->xFileSize(&file, &size));
  std::string piece(64 << 10, '\0');  // SQLite writes no more than 128 KB at once
  for (sqlite3_int64 at = 0; at < size; at += std::ssize(piece)) {
    const auto count = static_cast<int>(std::min<sqlite3_int64>(size - at, std::ssize(piece)));
    expectOk(file.pMethods->xRead(&file, piece.data(), count, at));
    expectOk(file.pMethods->xWrite(&file, piece.data(), count, at));
  }
}

}  // namespace

CommitLog::CommitLog(base::Durable durable)
    : durable_(durable), hasUnsynced_(durable == base::Durable::machine) {}

void CommitLog::attach(base::Database& database) {
  database_ = database.handle().getHandle();
  const auto count = [](void* pages, sqlite3*, const char*, int now) {
    *static_cast<int*>(pages) = now;
    return SQLITE_OK;
  };
  sqlite3_wal_hook(database_, count, &pages_);
}

/// Null when there is none.
sqlite3_file* CommitLog::file() const {
  sqlite3_file* log = nullptr;
  const int found = sqlite3_file_control(database_, "main", SQLITE_FCNTL_JOURNAL_POINTER, &log);
  return found == SQLITE_OK && log && log->pMethods ? log : nullptr;
}

bool CommitLog::isLong() const {
  return pages_ >= kMostPages;
}

bool CommitLog::isVeryLong() const {
  return pages_ >= 8 * kMostPages;
}

void CommitLog::sync() {
  sqlite3_file* const log = durable_ == base::Durable::machine ? file() : nullptr;
  if (log) {
    if (std::exchange(hasUnsynced_, true)) writeAgain(*log);
    expectOk(log->pMethods->xSync(log, SQLITE_SYNC_NORMAL | SQLITE_SYNC_DATAONLY));
  }
  hasUnsynced_ = false;
}

void CommitLog::shorten() {
  // SQLite's own checkpoint follows each commit at once, and would keep a failed sync to itself.
  // One that fails is made again.
  pages_ = 0;
  (void)sqlite3_wal_checkpoint_v2(database_, "main", SQLITE_CHECKPOINT_PASSIVE, nullptr, nullptr);
}

}  // namespace service
