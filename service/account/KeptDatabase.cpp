#include "service/account/KeptDatabase.h"

#include "base/Log.h"
#include "service/account/Sql.h"

namespace service {
namespace {

namespace fs = std::filesystem;

/// Raised when older programs can no longer work with the tables.
constexpr int64_t kVersion = 1;
/// Fewer free pages are not worth the time.
constexpr int64_t kWorthShrinking = 4096;
/// SQLite needs about so much to open a database and to write into it.
constexpr uintmax_t kLeastSpace = 1 << 20;

bool isFull(const fs::path& folder) {
  std::error_code error;
  const fs::space_info space = fs::space(folder, error);
  return !error && space.available < kLeastSpace;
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
  const int64_t version = number(database, "PRAGMA user_version");
  if (version > kVersion) {
    throw std::runtime_error(database.handle().getFilename() +
                             " was written by a newer version of this program. Update it.");
  }
  if (version < kVersion) database.execute("PRAGMA user_version = " + std::to_string(kVersion));
}

void shrink(base::Database& database) {
  const int64_t unused = number(database, "PRAGMA freelist_count");
  if (unused < kWorthShrinking || 2 * unused < number(database, "PRAGMA page_count")) return;
  try {
    database.execute("VACUUM; PRAGMA wal_checkpoint(TRUNCATE)");
  } catch (const SQLite::Exception& error) {
    // It needs room for a second copy.
    base::logWarning("cloud", std::string("the database cannot shrink: ") + error.what());
  }
}

std::runtime_error cannotOpen(const fs::path& path, const SQLite::Exception& error) {
  const char* const advice = isFull(path.parent_path())
                                 ? "The disk is full: make room on it."
                                 : "If the file is damaged, put the whole folder back from a copy.";
  return std::runtime_error(path.string() + ": " + error.what() + ". " + advice);
}

}  // namespace service
