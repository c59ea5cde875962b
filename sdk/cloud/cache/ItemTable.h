#pragma once

#include <google/protobuf/arena.h>

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>

#include "base/Database.h"

namespace cloud {

/// One column of a table, and the field of the message that it holds.
template <class Item>
struct Column {
  const char* name;
  bool (*carries)(const Item&);
  void (*write)(SQLite::Statement&, int place, const Item&);
  void (*read)(const SQLite::Column&, Item&);
};

/// Makes the messages of a long read. A few hundred share one piece of memory, which lives as long
/// as any of them.
template <class Item>
class ItemPool {
 public:
  std::shared_ptr<Item> make() {
    constexpr int kItemsPerArena = 256;
    if (made_++ % kItemsPerArena == 0) arena_ = std::make_shared<google::protobuf::Arena>();
    return {arena_, google::protobuf::Arena::CreateMessage<Item>(arena_.get())};
  }

 private:
  int made_ = 0;
  std::shared_ptr<google::protobuf::Arena> arena_;
};

/// Keeps messages as rows, one for each key; the key is the first column. A field that the message
/// lacks is stored as nothing and read as absent. Behind the fields stands when the row was last
/// written, on the clock of the cache. Lives on the thread of its database.
template <class Item>
class ItemTable {
 public:
  ItemTable(std::string name, std::span<const Column<Item>> columns);

  void create(base::Database& database) const;

  /// Sets the fields that the item carries and leaves the others of its row as they are; a row that
  /// is missing is made.
  void store(base::Database& database, const Item& item, int64_t now) {
    run(database, item, now, Mode::store);
  }
  /// The same, but no row is made.
  void update(base::Database& database, const Item& item, int64_t now) {
    run(database, item, now, Mode::update);
  }
  /// The row holds this item alone afterwards.
  void replace(base::Database& database, const Item& item, int64_t now) {
    run(database, item, now, Mode::replace);
  }

  /// Of a statement that selects all columns and stands on a row.
  std::shared_ptr<const Item> read(SQLite::Statement& row, ItemPool<Item>& pool) const;

 private:
  enum class Mode { store, update, replace };
  using Set = uint32_t;  // one bit for each column

  void run(base::Database& database, const Item& item, int64_t now, Mode mode);
  std::string sqlFor(Set carried, Mode mode) const;

  const std::string name_;
  const std::span<const Column<Item>> columns_;
  std::unordered_map<Set, std::string> sqls_[3];
};

template <class Item>
ItemTable<Item>::ItemTable(std::string name, std::span<const Column<Item>> columns)
    : name_(std::move(name)), columns_(columns) {}

template <class Item>
void ItemTable<Item>::create(base::Database& database) const {
  std::string names;
  for (const Column<Item>& column : columns_.subspan(1)) names += std::string(", ") + column.name;
  database.execute("CREATE TABLE IF NOT EXISTS " + name_ + " (" + columns_[0].name +
                   " PRIMARY KEY NOT NULL" + names + ", written)");
}

template <class Item>
std::shared_ptr<const Item> ItemTable<Item>::read(SQLite::Statement& row,
                                                  ItemPool<Item>& pool) const {
  std::shared_ptr<Item> item = pool.make();
  for (size_t i = 0; i < columns_.size(); ++i) {
    const SQLite::Column value = row.getColumn(static_cast<int>(i));
    if (!value.isNull()) columns_[i].read(value, *item);
  }
  return item;
}

template <class Item>
void ItemTable<Item>::run(base::Database& database, const Item& item, int64_t now, Mode mode) {
  Set carried = 1;
  for (size_t i = 1; i < columns_.size(); ++i) {
    if (columns_[i].carries(item)) carried |= Set{1} << i;
  }
  if (carried == 1 && mode == Mode::update) return;

  std::string& sql = sqls_[static_cast<int>(mode)][mode == Mode::replace ? 0 : carried];
  if (sql.empty()) sql = sqlFor(carried, mode);
  SQLite::Statement& statement = database.statement(sql);
  for (size_t i = 0; i < columns_.size(); ++i) {
    if (carried >> i & 1) columns_[i].write(statement, static_cast<int>(i) + 1, item);
  }
  statement.bind(static_cast<int>(columns_.size()) + 1, now);
  statement.exec();
}

template <class Item>
std::string ItemTable<Item>::sqlFor(Set carried, Mode mode) const {
  const std::string key = columns_[0].name;
  std::string values;
  std::string changes;
  for (size_t i = 0; i <= columns_.size(); ++i) {
    const bool isTime = i == columns_.size();
    const std::string name = isTime ? "written" : columns_[i].name;
    const std::string value = "?" + std::to_string(i + 1);
    values += (i == 0 ? "" : ", ") + value;
    if (i == 0 || (!isTime && mode != Mode::replace && !(carried >> i & 1))) continue;
    changes += (changes.empty() ? "" : ", ") + name + " = " +
               (mode == Mode::update ? value : "excluded." + name);
  }
  if (mode == Mode::update) {
    return "UPDATE " + name_ + " SET " + changes + " WHERE " + key + " = ?1";
  }
  return "INSERT INTO " + name_ + " VALUES (" + values + ") ON CONFLICT (" + key +
         ") DO UPDATE SET " + changes;
}

}  // namespace cloud
