#include "sdk/chatapp/analytics/YELKGXOStore.h"

#include "base/Process.h"
#include "base/Sql.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/chatapp/analytics/Log.h"
#include "sdk/chatapp/analytics/YELKGXODispatcher.h"

using base::Database;
namespace files = platform::files;

static void bindValue(SQLite::Statement& statement, int place, const QString& text) {
  statement.bind(place, text.toStdString());
}

namespace {

constexpr int kWaiting = 1;
constexpr int kBeingSent = 2;
const QString kVersionKey = QStringLiteral("YELKGXO_SDK_DB_VER");
constexpr auto kTables =
    "create table if not exists events(event_id INTEGER PRIMARY KEY AUTOINCREMENT NOT NULL, "
    "content TEXT, status INTEGER, send_count INTEGER, ts INTEGER);"
    "create table if not exists user(uid TEXT, user_type INTEGER, app_ver TEXT, ts INTEGER, "
    "PRIMARY KEY(uid));"
    "create table if not exists config(type INTEGER, content TEXT, md5sum TEXT, version INTEGER, "
    "PRIMARY KEY(type))";

QString databasePath() {
  return platform::documentsFolder() + "/.marvane_gxo_analysis.db";
}

void makeTables(Database& database) {
  database.execute(kTables);
  const auto& defaults = platform::UserDefaults::standard();
  if (defaults->integer(kVersionKey) == 0) defaults->set(kVersionKey, 1);
}

QString textAt(SQLite::Statement& row, int column) {
  return QString::fromUtf8(row.getColumn(column).getText());
}

QList<YELKGXOStoreEvent> loadCachedEvents(Database& database, uint32_t most) {
  auto& row = query(database,
                    "select content, ts, event_id, send_count from events where status = ? "
                    "order by ts, event_id limit ?",
                    kWaiting, most);
  QList<YELKGXOStoreEvent> events;
  while (row.executeStep()) {
    events.append({textAt(row, 0), row.getColumn(1).getUInt(), row.getColumn(2).getInt64(),
                   row.getColumn(3).getUInt()});
  }
  return events;
}

void setStatus(Database& database, int64_t eventId, int status, uint32_t sendCount) {
  base::run(database, "update events set status = ?, send_count = ? where event_id = ?", status,
            sendCount, eventId);
}

}  // namespace

const std::shared_ptr<YELKGXOStore>& YELKGXOStore::getInstance() {
  return base::shared<YELKGXOStore>();
}

// ---- The database.

YELKGXOStore::YELKGXOStore() : database_(databasePath().toStdString(), &makeTables) {
  const QString oldPath = platform::documentsFolder() + "/marvane_gxo_analysis.db";
  if (!files::exists(oldPath)) return;
  database_.beginAnew();
  if (!files::move(oldPath, databasePath())) yelk::debug("Unable to move file: " + oldPath);
}

void YELKGXOStore::launch() {
  queue_.async([this] {
    changeEvents([](Database& database) {
      base::run(database, "update events set status = ? where status = ?", kWaiting, kBeingSent);
    });
  });
}

void YELKGXOStore::close() {
  queue_.sync([this] { database_.close(); });
}

bool YELKGXOStore::run(const Work& work) {
  try {
    database_.run(work);
    return true;
  } catch (const SQLite::Exception& failure) {
    yelk::debug(QString("Failed to execute sql for reason:") + failure.what());
    if (base::isDamage(failure)) numStoredEvents_ = 0;
  }
  return false;
}

bool YELKGXOStore::changeEvents(const Work& work) {
  uint32_t waiting = 0;
  const bool isDone = run([&](Database& database) {
    work(database);
    auto& row = query(database, "select count(*) from events where status = ?", kWaiting);
    if (row.executeStep()) waiting = row.getColumn(0).getUInt();
  });
  if (isDone) numStoredEvents_ = waiting;
  return isDone;
}

// ---- Events.

void YELKGXOStore::storeEvent(YELKGXOStoreEvent event, base::Block completion) {
  queue_.async([this, event = std::move(event), completion = std::move(completion)] {
    changeEvents([&](Database& database) {
      if (numStoredEvents_ >= YELKGXOConfig::current()->maxStoreEventCount) {
        yelk::debug("Too many events stored in db, erase oldest event");
        database.execute("delete from events where ts in (select min(ts) from events)");
      }
      base::run(database, "insert into events(content, status, send_count, ts) values(?, ?, 0, ?)",
                event.content, kWaiting, event.ts);
    });
    if (completion) completion();
  });
}

void YELKGXOStore::sendCachedEvents(int count) {
  queue_.async([this, count] { sendBatch(count); });
}

void YELKGXOStore::sendBatch(int count) {
  const auto config = YELKGXOConfig::current();
  if (!config->statEnable || numStoredEvents_ == 0) return;
  const uint32_t most = config->maxLoadEventCount;
  Batch batch;
  // Marked in the same step, or the next call would send them again.
  const bool isMarked = changeEvents([&](Database& database) {
    batch = loadCachedEvents(database, count > 0 ? std::min<uint32_t>(count, most) : most);
    for (const auto& event : batch) setStatus(database, event.eventId, kBeingSent, event.sendCount);
  });
  if (!isMarked || batch.isEmpty()) return;

  QStringList texts;
  for (const auto& event : batch) texts << event.content;
  const auto finish = [this, batch, count, generation = database_.generation()](bool isAccepted) {
    if (generation != database_.generation()) return;
    finishBatch(batch, isAccepted);
    if (isAccepted) followUp(count, static_cast<int>(batch.size()));
  };
  YELKGXODispatcher::getInstance()->send(
      texts, [this, finish](bool isAccepted) { queue_.async([=] { finish(isAccepted); }); });
}

void YELKGXOStore::finishBatch(const Batch& batch, bool isAccepted) {
  const uint32_t mostAttempts = YELKGXOConfig::current()->maxSendRetryCount;
  changeEvents([&](Database& database) {
    for (const auto& event : batch) {
      if (isAccepted || event.sendCount + 1 >= mostAttempts) {
        base::run(database, "delete from events where event_id = ?", event.eventId);
      } else {
        setStatus(database, event.eventId, kWaiting, event.sendCount + 1);
      }
    }
  });
}

void YELKGXOStore::followUp(int count, int sent) {
  if (count < 0) return sendCachedEvents(kAll);
  if (sent < count) sendCachedEvents(count - sent);
  if (count > 0 && static_cast<uint32_t>(count) <= numStoredEvents_) sendCachedEvents(count);
}

// ---- The user.

std::optional<YELKGXOUser> YELKGXOStore::loadUser(const YELKGXOUser& first) {
  std::optional<YELKGXOUser> user = first;
  const auto load = [&](Database& database) {
    auto& row = query(database, "select uid, user_type, app_ver, ts from user");
    if (row.executeStep()) {
      user = {textAt(row, 0), row.getColumn(1).getInt(), textAt(row, 2),
              row.getColumn(3).getUInt()};
      return;
    }
    base::run(database, "insert into user values(?, ?, ?, ?)", first.uid, first.userType,
              first.appVer, first.tagTime);
  };
  queue_.sync([&] {
    if (!run(load)) user.reset();
  });
  return user;
}

void YELKGXOStore::storeUser(YELKGXOUser user) {
  queue_.async([this, user = std::move(user)] {
    run([&](Database& database) {
      base::run(database, "update user set user_type = ?, app_ver = ?, ts = ? where uid = ?",
                user.userType, user.appVer, user.tagTime, user.uid);
    });
  });
}

QString YELKGXOStore::getYELKGXOStoredUid() {
  QString uid = "";
  queue_.sync([&] {
    run([&](Database& database) {
      auto& row = query(database, "select uid from user limit 1");
      if (row.executeStep()) uid = textAt(row, 0);
    });
  });
  return uid;
}

// ---- Online configurations.

QList<YELKGXODataConfig> YELKGXOStore::loadConfig() {
  QList<YELKGXODataConfig> configs;
  queue_.sync([&] {
    run([&](Database& database) {
      auto& row = query(database, "select type, content, md5sum, version from config");
      while (row.executeStep()) {
        configs.append({row.getColumn(0).getUInt(), textAt(row, 1), textAt(row, 2),
                        row.getColumn(3).getUInt()});
      }
    });
  });
  return configs;
}

void YELKGXOStore::storeConfig(YELKGXODataConfig config) {
  queue_.async([this, config = std::move(config)] {
    run([&](Database& database) {
      base::run(database, "replace into config(type, content, md5sum, version) values(?, ?, ?, ?)",
                config.type, config.content, config.md5, config.version);
    });
  });
}
