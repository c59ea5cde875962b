#include "service/account/CommitWriter.h"

#include <gtest/gtest.h>

#include <random>

#include "base/testing/TempFolder.h"
#include "service/account/Sql.h"

namespace service {
namespace {

void attach(CommitWriter& writer, base::Database& database) {
  sqlite3_file* log = nullptr;
  sqlite3_file_control(database.handle().getHandle(), "main", SQLITE_FCNTL_JOURNAL_POINTER, &log);
  ASSERT_TRUE(log && log->pMethods);
  writer.attach(*log);
}

/// Transactions of all sizes, some undone, most too large for the cache: SQLite then writes pages
/// early, reads them back and writes them again.
TEST(CommitWriter, KeepsEachCommitWholeForWhoeverReadsTheFile) {
  const base::testing::TempFolder folder;
  CommitWriter writer;
  base::Database database(folder / "a.db");
  database.execute("PRAGMA cache_size=8; CREATE TABLE item (id INTEGER PRIMARY KEY, bytes BLOB)");
  attach(writer, database);
  std::mt19937 random(1);
  const auto below = [&](uint32_t limit) { return random() % limit; };
  int64_t sum = 0;
  for (int round = 0; round < 60; ++round) {
    const int64_t before = sum;
    const bool isUndone = below(4) == 0;
    const auto work = [&] {
      for (uint32_t left = 1 + below(60); left > 0; --left) {
        const std::string bytes(below(20) == 0 ? 300'000 : below(9000), 'x');
        const uint32_t id = below(200);
        sum -= number(database, "SELECT length(bytes) FROM item WHERE id = ?", id);
        run(database, "INSERT OR REPLACE INTO item VALUES (?, ?)", id, Blob{bytes});
        sum += std::ssize(bytes);
      }
      if (isUndone) throw std::runtime_error("undone");
    };
    if (isUndone) {
      EXPECT_THROW(database.transaction(work), std::runtime_error);
      sum = before;
    } else {
      database.transaction(work);
    }
    // As after a kill: what the files hold is all there is.
    const base::testing::TempFolder copy;
    for (const char* const name : {"a.db", "a.db-wal"}) {
      std::filesystem::copy_file(folder / name, copy / name);
    }
    base::Database other(copy / "a.db");
    ASSERT_EQ(number(other, "SELECT sum(length(bytes)) FROM item"), sum) << round;
  }
  SQLite::Statement& verdict = query(database, "PRAGMA integrity_check");
  ASSERT_TRUE(verdict.executeStep());
  EXPECT_EQ(verdict.getColumn(0).getString(), "ok");
}

}  // namespace
}  // namespace service
