#pragma once

#include <memory>
#include <string>
#include <vector>

#include "sdk/cloud/cache/Statements.h"

namespace cloud {

/// Keeps whole messages by key, some with a parent or a time. For what is only ever read as a
/// whole. Each parent's list stands alone: a moved entry is in both until the old one is synced.
/// Lives on the thread of its database.
template <class Message>
class MessageTable {
 public:
  using Messages = std::vector<std::shared_ptr<const Message>>;

  explicit MessageTable(std::string name) : name_(std::move(name)) {}

  void create(base::Database& database) const {
    database.execute("CREATE TABLE IF NOT EXISTS " + name_ +
                     " (key NOT NULL, parent, time, data NOT NULL, PRIMARY KEY (key, parent));"
                     "CREATE INDEX IF NOT EXISTS " +
                     name_ + "_order ON " + name_ + " (parent, time)");
  }

  /// Takes the place of an earlier one with the same key and parent, as the youngest of its time.
  void put(base::Database& database, const std::string& key, const Message& message,
           int64_t time = 0, const std::string& parent = {}) const {
    const std::string data = message.SerializeAsString();
    run(database, "INSERT OR REPLACE INTO " + name_ + " VALUES (?, ?, ?, ?)", Blob{key},
        Blob{parent}, time, Blob{data});
  }
  void remove(base::Database& database, const std::string& key) const {
    run(database, "DELETE FROM " + name_ + " WHERE key = ?", Blob{key});
  }
  void remove(base::Database& database, const std::string& key, const std::string& parent) const {
    run(database, "DELETE FROM " + name_ + " WHERE key = ? AND parent = ?", Blob{key},
        Blob{parent});
  }
  void clear(base::Database& database, const std::string& parent = {}) const {
    run(database, "DELETE FROM " + name_ + " WHERE parent = ?", Blob{parent});
  }

  std::shared_ptr<const Message> find(base::Database& database, const std::string& key) const {
    SQLite::Statement& row = query(
        database, "SELECT data FROM " + name_ + " WHERE key = ? ORDER BY rowid DESC", Blob{key});
    return row.executeStep() ? read(row) : nullptr;
  }
  /// Of one parent, the newest first; those of one time as they came.
  Messages list(base::Database& database, const std::string& parent = {}, int limit = -1,
                uint32_t offset = 0) const {
    SQLite::Statement& rows = query(database,
                                    "SELECT data FROM " + name_ +
                                        " WHERE parent = ? ORDER BY time DESC, rowid "
                                        "LIMIT ? OFFSET ?",
                                    Blob{parent}, limit, offset);
    Messages messages;
    while (rows.executeStep()) messages.push_back(read(rows));
    return messages;
  }

 private:
  static std::shared_ptr<const Message> read(SQLite::Statement& row) {
    auto message = std::make_shared<Message>();
    const SQLite::Column data = row.getColumn(0);
    parseColumn(data, *message);
    return message;
  }

  const std::string name_;
};

}  // namespace cloud
