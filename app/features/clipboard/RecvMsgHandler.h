#pragma once

#include <QString>
#include <functional>
#include <optional>
#include <vector>

namespace base {
class Database;
}

/// One clipboard item that another device has sent.
struct RecvMsgData {
  /// Given by the store.
  int64_t idMsg = 0;
  bool isread = false;
  int32_t itemType = 0;
  /// Seconds since 1970.
  int64_t receiveTime = 0;
  QString content;
  QString deviceId;
  /// Names the sending device to a person.
  QString msgInfoFrom;
};
using RecvMsgList = std::vector<RecvMsgData>;

/// The received items of one user, in an SQLite file that is open only during a call. Failures are
/// logged; a damaged file is begun anew. Every call works on the disk: any thread but main, one at
/// a time.
class RecvMsgHandler {
 public:
  enum class Added { all, stale, failed };

  explicit RecvMsgHandler(QString dbPath) : dbPath_(std::move(dbPath)) {}

  /// The service's version up to which the items are here; 0 in a new file, none in an old one that
  /// has never stored it. Looks for damage first.
  std::optional<int64_t> version() const;
  /// Stores the items of one answer as unread together with its version, or nothing. The answer is
  /// stale when the store has moved on from the version that was asked with.
  Added addUnReadRecvMsgs(const RecvMsgList& items, int64_t askedVersion, int64_t version) const;

  /// The newest first; empty after a failure.
  RecvMsgList getRecvMsgList(int limit) const;
  void updateUnreadMsgToReaded(int64_t id) const;
  void delateReadedMsg(int64_t id) const;

 private:
  /// As one transaction, in which missing tables are made first. False when it has failed.
  bool withDatabase(const std::function<void(base::Database&)>& work) const;
  void runOnRow(const std::string& sql, int64_t id) const;

  QString dbPath_;
};
