#include "base/ExpendableDatabase.h"

#include <sqlite3.h>

namespace base {

bool isDamage(const SQLite::Exception& failure) {
  return failure.getErrorCode() == SQLITE_CORRUPT || failure.getErrorCode() == SQLITE_NOTADB;
}

ExpendableDatabase::ExpendableDatabase(std::filesystem::path path, Work prepare)
    : path_(std::move(path)), prepare_(std::move(prepare)) {}

void ExpendableDatabase::run(const Work& work) {
  try {
    if (database_ && !database_->isCurrent()) {
      close();
      ++generation_;
    }
    if (!database_) {
      auto opened = std::make_unique<Database>(path_);
      prepare_(*opened);
      database_ = std::move(opened);
    }
    database_->transaction([&] { work(*database_); });
  } catch (const SQLite::Exception& failure) {
    if (isDamage(failure)) beginAnew();
    throw;
  }
}

void ExpendableDatabase::beginAnew() {
  close();
  ++generation_;
  for (const char* const ending : {"", "-wal", "-shm"}) {
    std::error_code ignored;
    std::filesystem::remove(path_.string() + ending, ignored);
  }
}

}  // namespace base
