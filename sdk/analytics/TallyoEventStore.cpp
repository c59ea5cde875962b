#include "sdk/analytics/TallyoEventStore.h"

#include "base/Log.h"
#include "base/Sql.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/tagged/Packing.h"

namespace {

constexpr int64_t kMaxEvents = 5000;

void removeRows(base::Database& database, int64_t lastRow) {
  run(database, "DELETE FROM events WHERE row <= ?", lastRow);
}

}  // namespace

TallyoEventStore::TallyoEventStore()
    : database_((platform::documentsFolder() + "/.analytics.db").toStdString(),
                [](base::Database& database) {
                  database.execute(
                      "CREATE TABLE IF NOT EXISTS events (row INTEGER PRIMARY KEY AUTOINCREMENT, "
                      "event BLOB)");
                }) {}

bool TallyoEventStore::run(const base::ExpendableDatabase::Work& work) {
  try {
    database_.run(work);
    return true;
  } catch (const std::exception& failure) {
    base::logWarning("Tallyo", failure.what());
    return false;
  }
}

void TallyoEventStore::add(const tallyo::Event& event) {
  run([bytes = qelkel::pack(event)](base::Database& database) {
    base::run(database, "INSERT INTO events (event) VALUES (?)", base::Blob{bytes});
    removeRows(database, database.handle().getLastInsertRowid() - kMaxEvents);
  });
}

TallyoEventStore::Page TallyoEventStore::oldest(int count) {
  Page page;
  run([&](base::Database& database) {
    page.generation = database_.generation();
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

bool TallyoEventStore::remove(const Page& page) {
  return run([&](base::Database& database) {
    if (page.generation == database_.generation()) removeRows(database, page.lastRow);
  });
}
