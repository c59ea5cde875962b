#include "sdk/analytics/TallyoEventStore.h"

#include <sqlite3.h>

#include "base/Log.h"
#include "base/Sql.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/tagged/Packing.h"

namespace {

constexpr int64_t kMaxEvents = 5000;

void removeRows(base::Database& database, int64_t lastRow) {
  run(database, "DELETE FROM events WHERE row <= ?", lastRow);
}

}  // namespace

bool TallyoEventStore::withDatabase(const std::function<void(base::Database&)>& work) {
  const QString path = platform::documentsFolder() + "/.analytics.db";
  try {
    if (!database_ || !database_->isCurrent()) {
      database_.reset();
      database_ = std::make_unique<base::Database>(path.toStdString());
      database_->execute(
          "CREATE TABLE IF NOT EXISTS events (row INTEGER PRIMARY KEY AUTOINCREMENT, event BLOB)");
    }
    database_->transaction([&] { work(*database_); });
    return true;
  } catch (const SQLite::Exception& failure) {
    base::logWarning("Tallyo", failure.what());
    database_.reset();
    if (failure.getErrorCode() == SQLITE_CORRUPT || failure.getErrorCode() == SQLITE_NOTADB) {
      platform::files::remove(path);
    }
    return false;
  }
}

void TallyoEventStore::add(const tallyo::Event& event) {
  withDatabase([bytes = qelkel::pack(event)](base::Database& database) {
    run(database, "INSERT INTO events (event) VALUES (?)", base::Blob{bytes});
    removeRows(database, database.handle().getLastInsertRowid() - kMaxEvents);
  });
}

TallyoEventStore::Page TallyoEventStore::oldest(int count) {
  Page page;
  withDatabase([&](base::Database& database) {
    SQLite::Statement& rows =
        query(database, "SELECT row, event FROM events ORDER BY row LIMIT ?", count);
    while (rows.executeStep()) {
      page.lastRow = rows.getColumn(0).getInt64();
      if (auto event = qelkel::unpack<tallyo::Event>(rows.getColumn(1).getString())) {
        page.events.push_back(std::move(*event));
      }
    }
  });
  return page;
}

bool TallyoEventStore::removeUpTo(int64_t row) {
  return withDatabase([row](base::Database& database) { removeRows(database, row); });
}
