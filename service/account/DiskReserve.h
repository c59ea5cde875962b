#pragma once

#include <filesystem>

namespace service {

/// Space for the hour when the disk is full: without any, nothing could be deleted to make room,
/// and the next start would fail. Other programs take whatever is free, so it goes in portions, and
/// to SQLite's log, which keeps its length until the database is closed. One thread at a time.
class DiskReserve {
 public:
  /// Before the database is opened: on a full disk, that takes a portion.
  DiskReserve(std::filesystem::path file, std::filesystem::path log);
  /// After it is closed: takes what the log has been.
  ~DiskReserve();
  DiskReserve(const DiskReserve&) = delete;
  DiskReserve& operator=(const DiskReserve&) = delete;

  /// Takes the space while there is plenty.
  void fill();
  /// On a full disk, leaves a portion to other databases of the cloud.
  void leaveSome();
  /// Leaves a portion to the database. False when nothing is left: half of it is for those that
  /// make room.
  bool free(bool mayTakeAll);
  /// Makes the log longer by a portion, for a change that is too large for it.
  bool give(bool mayTakeAll);

 private:
  bool take() const;

  const std::filesystem::path file_;
  const std::filesystem::path log_;
  bool isWhole_ = false;
};

}  // namespace service
