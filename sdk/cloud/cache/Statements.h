#pragma once

#include <string>
#include <string_view>

#include "base/Database.h"
#include "sdk/cloud/net/Items.h"

namespace cloud {

/// Short ways to prepare the statements of the caches. SQLite never finds text among bytes or the
/// reverse: directory keys are always bytes, ids always text.

struct Blob {
  std::string_view bytes;
};

template <class Value>
void bindValue(SQLite::Statement& statement, int place, const Value& value) {
  statement.bind(place, value);
}
inline void bindValue(SQLite::Statement& statement, int place, const Blob& blob) {
  statement.bind(place, blob.bytes.data(), static_cast<int>(blob.bytes.size()));
}
inline void bindValue(SQLite::Statement& statement, int place, const Dirkey& dirkey) {
  bindValue(statement, place, Blob{dirkey.bytes});
}
inline void bindValue(SQLite::Statement& statement, int place, const FileId& id) {
  statement.bind(place, id.text);
}

/// Parses a stored message. A damaged one throws as a damaged file does, so that the cache is
/// dropped with its versions and fetched anew.
template <class Message>
void parseColumn(const SQLite::Column& data, Message& message) {
  constexpr int kCorrupt = 11;  // SQLITE_CORRUPT
  if (!message.ParseFromArray(data.getBlob(), data.getBytes()))
    throw SQLite::Exception("a stored message is damaged", kCorrupt);
}

template <class... Values>
SQLite::Statement& prepared(base::Database& database, const std::string& sql,
                            const Values&... values) {
  SQLite::Statement& statement = database.statement(sql);
  int place = 0;
  (bindValue(statement, ++place, values), ...);
  return statement;
}

/// For "LIKE ? ESCAPE '^'": whatever contains the keyword, which has no wildcards.
inline std::string pattern(const std::string& keyword) {
  std::string escaped = "%";
  for (const char each : keyword) {
    if (each == '%' || each == '_' || each == '^') escaped += '^';
    escaped += each;
  }
  return escaped + "%";
}

}  // namespace cloud
