#include "platform/photos/PhotoIndex.h"

#include "base/Log.h"

namespace platform::photos {
namespace {

void bindVersion(SQLite::Statement& statement, const FileVersion& file) {
  statement.bind(1, file.relativePath);
  statement.bind(2, file.size);
  statement.bind(3, file.modifiedNs);
}

void insert(base::Database& database, const FileVersion& file, const KnownFile& known) {
  const media::MediaFacts& facts = known.facts;
  SQLite::Statement& row =
      database.statement("REPLACE INTO originals VALUES (?,?,?,?,?,?,?,?,?,?,?,?)");
  row.clearBindings();
  bindVersion(row, file);
  row.bind(4, facts.pixelSize.width());
  row.bind(5, facts.pixelSize.height());
  row.bind(6, facts.durationSeconds);
  row.bind(7, int{facts.isScreenshot});
  if (facts.taken.isValid()) row.bind(8, int64_t{facts.taken.toMSecsSinceEpoch()});
  if (facts.location) {
    row.bind(9, facts.location->latitude);
    row.bind(10, facts.location->longitude);
  }
  row.bind(11, known.changedNs);
  row.bind(12, int{known.isRewritten});
  row.exec();
}

KnownFile knownFrom(const SQLite::Statement& row) {
  KnownFile known{.changedNs = row.getColumn(10).getInt64(),
                  .isRewritten = row.getColumn(11).getInt() != 0};
  media::MediaFacts& facts = known.facts;
  facts.pixelSize = {row.getColumn(3).getInt(), row.getColumn(4).getInt()};
  facts.durationSeconds = row.getColumn(5).getDouble();
  facts.isScreenshot = row.getColumn(6).getInt() != 0;
  if (!row.isColumnNull(7)) {
    facts.taken = QDateTime::fromMSecsSinceEpoch(row.getColumn(7).getInt64(), Qt::UTC);
  }
  if (!row.isColumnNull(8)) {
    facts.location = media::Location{row.getColumn(8).getDouble(), row.getColumn(9).getDouble()};
  }
  return known;
}

}  // namespace

PhotoIndex::PhotoIndex(std::filesystem::path path)
    : database_(std::move(path), [](base::Database& database) {
        database.execute(
            "CREATE TABLE IF NOT EXISTS originals (path TEXT PRIMARY KEY, size INT, modified INT, "
            "width INT, height INT, duration REAL, screenshot INT, taken INT, latitude REAL, "
            "longitude REAL, changed INT, rewritten INT) WITHOUT ROWID");
      }) {}

PhotoIndex::Entries PhotoIndex::load() {
  Entries entries;
  try {
    database_.run([&](base::Database& database) {
      SQLite::Statement& row = database.statement("SELECT * FROM originals ORDER BY path");
      while (row.executeStep()) {
        const FileVersion file{row.getColumn(0).getString(), row.getColumn(1).getInt64(),
                               row.getColumn(2).getInt64()};
        entries.emplace_hint(entries.end(), file, knownFrom(row));
      }
    });
  } catch (const std::exception& failure) {
    base::logWarning("photos", std::string("cannot read the index: ") + failure.what());
    return {};
  }
  return entries;
}

void PhotoIndex::update(const Entries& added, const std::vector<FileVersion>& removed) {
  if (added.empty() && removed.empty()) return;
  try {
    database_.run([&](base::Database& database) {
      for (const FileVersion& file : removed) {
        SQLite::Statement& row = database.statement(
            "DELETE FROM originals WHERE path = ? AND size = ? AND modified = ?");
        bindVersion(row, file);
        row.exec();
      }
      for (const auto& [file, known] : added) insert(database, file, known);
    });
  } catch (const std::exception& failure) {
    base::logWarning("photos", std::string("cannot write the index: ") + failure.what());
  }
}

}  // namespace platform::photos
