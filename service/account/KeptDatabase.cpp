#include "service/account/KeptDatabase.h"

#include <sqlite3.h>

#include "base/Log.h"
#include "service/account/Sql.h"

namespace service {
namespace {

namespace fs = std::filesystem;

/// Raised when older programs can no longer work with the tables, or upgrade() has new work.
constexpr int64_t kVersion = 7;
/// Fewer free pages are not worth the time.
constexpr int64_t kWorthShrinking = 4096;
/// Disk space that is left to all others while a database is written anew.
constexpr uintmax_t kKeptFree = 128 << 20;
/// SQLite needs about so much to open a database and to write into it.
constexpr uintmax_t kLeastSpace = 1 << 20;

/// The free space on the file's disk; unlimited when the system doesn't tell.
uintmax_t spaceBeside(const fs::path& file) {
  std::error_code unknown;
  return fs::space(file.parent_path(), unknown).available;
}

/// A failure matters to nobody who uses the database.
void tidy(base::Database& database, const std::string& sql) {
  try {
    database.execute(sql);
  } catch (const SQLite::Exception& error) {
    base::logWarning("cloud", std::string("the database stays as it is: ") + error.what());
  }
}

int64_t usedPages(base::Database& database) {
  return number(database, "PRAGMA page_count") - number(database, "PRAGMA freelist_count");
}

void writeAnew(base::Database& database, const std::string& andThen = {}) {
  // All that is used goes to a temporary file, and from there through the log.
  const int64_t needed = 2 * usedPages(database) * number(database, "PRAGMA page_size");
  if (spaceBeside(database.handle().getFilename()) < needed + kKeptFree) return;
  // In memory the copy could be too large for a small computer, and so at every start.
  tidy(database, "PRAGMA temp_store=FILE; VACUUM;" + andThen);
  tidy(database, "PRAGMA temp_store=MEMORY; PRAGMA wal_checkpoint(TRUNCATE)");
}

}  // namespace

void expectDatabase(const fs::path& path) {
  std::error_code missing;
  if (fs::file_size(path, missing) > 0 && !missing) return;
  for (const std::string end : {"-wal", "-shm"}) {
    std::error_code none;
    fs::rename(path.string() + end, path.string() + end + ".old", none);
  }
  throw std::runtime_error(path.string() +
                           " is missing or empty. Put the whole folder back from a copy, or move "
                           "it away to begin with an empty cloud.");
}

void checkVersion(base::Database& database) {
  if (number(database, "PRAGMA user_version") <= kVersion) return;
  throw std::runtime_error(database.handle().getFilename() +
                           " was written by a newer version of this program. Update it.");
}

void expectAllPages(const fs::path& path) {
  // Places in the first page.
  constexpr int64_t kPageSize = 16;
  constexpr int64_t kPages = 28;
  constexpr int64_t kPagesAreRight = 92;
  const auto file = base::File::open(path, base::FileMode::readWrite);
  const auto numberAt = [&](int64_t at, size_t size) {
    unsigned char bytes[4] = {};
    (void)file->readAt(at, reinterpret_cast<char*>(bytes), size);
    int64_t number = 0;
    for (size_t i = 0; i < size; ++i) number = number << 8 | bytes[i];
    return number;
  };
  if (!file || file->size() <= numberAt(kPages, 4) * numberAt(kPageSize, 2)) return;
  // SQLite then goes by the length of the file.
  (void)file->writeAt(kPagesAreRight, std::string(4, '\0'));
}

bool checkTables(base::Database& database, const std::string& longOne) {
  const auto isWhole = [&](const std::string& table) {
    try {
      const std::string check = "PRAGMA integrity_check(" + table + ")";
      return database.handle().execAndGet(check).getString() == "ok";
    } catch (const SQLite::Exception&) {  // such as a block that the disk cannot read
      return false;
    }
  };
  const auto findDamage = [&] {
    std::string damaged;
    eachRow(query(database, "SELECT name FROM sqlite_schema WHERE type = 'table' AND name <> ?",
                  longOne),
            [&](Row row) {
              const std::string table = row.text();
              if (!isWhole(table)) damaged += " " + table;
            });
    return damaged;
  };
  const std::string damaged = findDamage();
  if (damaged.empty()) return true;
  // Also where the indexes can be mended: rows that moved between two pages may be in neither.
  base::logError("cloud", database.handle().getFilename() + " is damaged in:" + damaged +
                              ". Put the whole folder back from a copy. Without one, save what the "
                              "phones still show: some lists will fail or lack a part.");
  // With pages of different times, an index knows fewer rows than its table: lists leave them out,
  // and contents that they name count as unused. It is safe to make it anew only once no page
  // belongs to two.
  writeAnew(database, "REINDEX");
  return findDamage().empty();
}

void upgrade(base::Database& database, const std::function<void()>& work) {
  database.transaction([&] {
    if (work && number(database, "PRAGMA user_version") != kVersion) work();
    // Also when nothing is new: a disk that fills up later leaves the log the room that it has.
    database.execute("PRAGMA user_version = " + std::to_string(kVersion));
  });
}

bool addColumn(base::Database& database, const std::string& table, const std::string& name,
               const std::string& type) {
  const int64_t isMissing = number(
      database, "SELECT count(*) > 0 AND sum(name = ?) = 0 FROM pragma_table_info(?)", name, table);
  if (isMissing == 0) return false;
  database.execute("ALTER TABLE " + table + " ADD COLUMN " + name + " " + type);
  return true;
}

void shrink(base::Database& database) {
  const int64_t unused = number(database, "PRAGMA freelist_count");
  if (unused >= kWorthShrinking && unused >= usedPages(database)) writeAnew(database);
}

std::runtime_error cannotOpen(const fs::path& path, const SQLite::Exception& error) {
  const bool isFull = error.getErrorCode() == SQLITE_FULL || spaceBeside(path) < kLeastSpace;
  const char* const advice = isFull
                                 ? "The disk is full: make room on it."
                                 : "If the file is damaged, put the whole folder back from a copy.";
  return std::runtime_error(path.string() + ": " + error.what() + ". " + advice);
}

}  // namespace service
