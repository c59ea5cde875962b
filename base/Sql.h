#pragma once

#include <concepts>
#include <string>
#include <string_view>

#include "base/Database.h"

namespace base {

/// Short forms for statements with values. SQLite never finds text among bytes or the reverse, so a
/// column holds one of the two. An overload of bindValue() beside a type lets that type be bound.

/// Bound as a BLOB; strings are bound as TEXT.
struct Blob {
  std::string_view value;
};

inline void bindValue(SQLite::Statement& statement, int place, Blob bytes) {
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
SQLite::Statement& query(Database& database, const std::string& sql, const Values&... values) {
  SQLite::Statement& statement = database.statement(sql);
  int place = 0;
  (bindValue(statement, ++place, values), ...);
  return statement;
}

/// Runs a statement that gives no rows; tells how many it changed.
template <class... Values>
int run(Database& database, const std::string& sql, const Values&... values) {
  return query(database, sql, values...).exec();
}

}  // namespace base
