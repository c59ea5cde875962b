#include "app/features/clipboard/RecvMsgHandler.h"

#include "app/common/LogModules.h"
#include "base/ExpendableDatabase.h"
#include "base/Sql.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Text.h"

namespace {

constexpr std::pair<const char*, const char*> kTables[] = {
    {"RecvTable",
     "CREATE TABLE RecvTable (id INTEGER PRIMARY KEY  AUTOINCREMENT  NOT NULL , RecvTime REAL NOT "
     "NULL , content TEXT NOT NULL , isread INTEGER NOT NULL , deviceId TEXT NOT NULL , "
     "msgFromInfo TEXT NOT NULL , itemType INTEGER NOT NULL)"},
    // Stays empty; it is part of the file's format.
    {"SendTable",
     "CREATE TABLE SendTable (id INTEGER PRIMARY KEY  NOT NULL ,createTime REAL NOT NULL  DEFAULT "
     "(null) ,sendStamp REAL DEFAULT (null) ,failedCount INTEGER NOT NULL  DEFAULT (null) ,content "
     "TEXT)"},
    // Beside the rows, so that no kill can come between the two.
    {"VersionTable",
     "CREATE TABLE VersionTable (id INTEGER PRIMARY KEY CHECK (id = 1), version INTEGER NOT NULL)"},
};

/// The texts may lie in a damaged part that a fetch does not come by.
void checkContent(base::Database& database) {
  constexpr int kCorrupt = 11;  // SQLITE_CORRUPT
  SQLite::Statement result(database.handle(), "PRAGMA quick_check(1)");
  if (!result.executeStep() || result.getColumn(0).getString() != "ok") {
    throw SQLite::Exception("the clipboard's texts are damaged", kCorrupt);
  }
}

void makeTables(base::Database& database) {
  database.transaction([&] {
    const bool isNew = !database.handle().tableExists(kTables[0].first);
    for (const auto& [name, statement] : kTables) {
      if (!database.handle().tableExists(name)) database.execute(statement);
    }
    // The service still has the last texts. A later version would pass over them.
    if (isNew) database.execute("INSERT INTO VersionTable VALUES (1, 0)");
  });
}

std::string encoded(const QString& text) {
  return text.toUtf8().toBase64().toStdString();
}

QString decoded(const SQLite::Column& column) {
  return platform::textFromUtf8(QByteArray::fromBase64(column.getText()));
}

std::optional<int64_t> versionIn(base::Database& database) {
  SQLite::Statement row(database.handle(), "SELECT version FROM VersionTable");
  return row.executeStep() ? std::optional(row.getColumn(0).getInt64()) : std::nullopt;
}

void insert(base::Database& database, const RecvMsgData& item) {
  run(database,
      "INSERT INTO RecvTable (RecvTime , content , isread , deviceId , msgFromInfo, itemType) "
      "VALUES (?, ?, 0, ?, ?, ?)",
      item.receiveTime, encoded(item.content), encoded(item.deviceId), encoded(item.msgInfoFrom),
      item.itemType);
}

}  // namespace

bool RecvMsgHandler::withDatabase(const std::function<void(base::Database&)>& work) const {
  try {
    base::ExpendableDatabase(dbPath_.toStdString(), &makeTables).run(work);
    return true;
  } catch (const std::exception& failure) {
    platform::logError(kModuleClipboard, QString("clipboard store: ") + failure.what());
    return false;
  }
}

std::optional<int64_t> RecvMsgHandler::version() const {
  std::optional<int64_t> version;
  withDatabase([&](base::Database& database) {
    checkContent(database);
    version = versionIn(database);
  });
  return version;
}

RecvMsgHandler::Added RecvMsgHandler::addUnReadRecvMsgs(const RecvMsgList& items,
                                                        int64_t askedVersion,
                                                        int64_t version) const {
  bool isStale = false;
  const bool isDone = withDatabase([&](base::Database& database) {
    isStale = versionIn(database).value_or(askedVersion) != askedVersion;
    if (isStale) return;
    for (const RecvMsgData& item : items) insert(database, item);
    run(database, "REPLACE INTO VersionTable VALUES (1, ?)", version);
  });
  return !isDone ? Added::failed : isStale ? Added::stale : Added::all;
}

RecvMsgList RecvMsgHandler::getRecvMsgList(int limit) const {
  RecvMsgList items;
  const bool isRead = withDatabase([&](base::Database& database) {
    SQLite::Statement& rows =
        query(database, "SELECT * FROM RecvTable ORDER BY RecvTime DESC, id DESC LIMIT ?", limit);
    while (rows.executeStep()) {
      items.push_back({.idMsg = rows.getColumn("id").getInt64(),
                       .isread = rows.getColumn("isread").getInt() != 0,
                       .itemType = rows.getColumn("itemType").getInt(),
                       .receiveTime = rows.getColumn("RecvTime").getInt64(),
                       .content = decoded(rows.getColumn("content")),
                       .deviceId = decoded(rows.getColumn("deviceId")),
                       .msgInfoFrom = decoded(rows.getColumn("msgFromInfo"))});
    }
  });
  return isRead ? items : RecvMsgList();
}

void RecvMsgHandler::updateUnreadMsgToReaded(int64_t id) const {
  runOnRow("UPDATE RecvTable set isread = 1 WHERE id = ?", id);
}

void RecvMsgHandler::delateReadedMsg(int64_t id) const {
  runOnRow("DELETE FROM RecvTable WHERE id = ?", id);
}

void RecvMsgHandler::runOnRow(const std::string& sql, int64_t id) const {
  withDatabase([&](base::Database& database) { run(database, sql, id); });
}
