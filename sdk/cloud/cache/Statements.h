#pragma once

#include <string>

#include "base/Sql.h"
#include "sdk/cloud/net/Items.h"

namespace cloud {

/// What the statements of the caches share. Directory keys are always bytes, ids always text.

using base::Blob;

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
