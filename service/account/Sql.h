#pragma once

#include <concepts>
#include <string>
#include <string_view>
#include <vector>

#include "base/Database.h"

namespace service {

/// Short forms for the statements of the accounts. Keys, digests and whole messages are bytes,
/// names are text; the two never compare equal.

struct Bytes {
  std::string_view value;
};

inline void bindValue(SQLite::Statement& statement, int place, Bytes bytes) {
  // A null pointer would bind NULL.
  const char* const data = bytes.value.empty() ? "" : bytes.value.data();
  statement.bind(place, static_cast<const void*>(data), static_cast<int>(bytes.value.size()));
}
inline void bindValue(SQLite::Statement& statement, int place, const std::string& text) {
  statement.bind(place, text);
}
template <std::integral Number>
void bindValue(SQLite::Statement& statement, int place, Number number) {
  statement.bind(place, static_cast<int64_t>(number));
}

/// The statement with its values, ready for its first row.
template <class... Values>
SQLite::Statement& query(base::Database& database, const std::string& sql,
                         const Values&... values) {
  SQLite::Statement& statement = database.statement(sql);
  int place = 0;
  (bindValue(statement, ++place, values), ...);
  return statement;
}

/// Runs a statement that gives no rows; tells how many it changed.
template <class... Values>
int run(base::Database& database, const std::string& sql, const Values&... values) {
  return query(database, sql, values...).exec();
}

/// The first column of the first row; 0 without a row.
template <class... Values>
int64_t number(base::Database& database, const std::string& sql, const Values&... values) {
  SQLite::Statement& statement = query(database, sql, values...);
  const int64_t result = statement.executeStep() ? statement.getColumn(0).getInt64() : 0;
  statement.reset();
  return result;
}

/// Reads the columns of a row from left to right.
class Row {
 public:
  explicit Row(SQLite::Statement& statement) : statement_(statement) {}

  int64_t number() { return statement_.getColumn(column_++).getInt64(); }
  uint64_t user() { return static_cast<uint64_t>(number()); }
  std::string text() { return statement_.getColumn(column_++).getString(); }

 private:
  SQLite::Statement& statement_;
  int column_ = 0;
};

template <class Use>
void eachRow(SQLite::Statement& rows, Use use) {
  while (rows.executeStep()) use(Row(rows));
  rows.reset();
}

/// The first column of all rows.
inline std::vector<int64_t> numbers(SQLite::Statement& rows) {
  std::vector<int64_t> all;
  eachRow(rows, [&](Row row) { all.push_back(row.number()); });
  return all;
}

}  // namespace service
