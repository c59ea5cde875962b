#pragma once

#include <string>
#include <vector>

#include "base/Sql.h"

namespace service {

/// Short forms for reading rows. Keys, digests and whole messages are bytes, names are text.

using base::Blob;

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
