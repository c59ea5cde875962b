#pragma once

#include <filesystem>

namespace service {

/// Space for the hour when the disk is full: without any, nothing could be deleted to make room,
/// and the next start would fail. Other programs take whatever is free, so it goes in portions, and
/// to SQLite's log, which keeps its length until it is ended. One thread at a time.
class DiskReserve {
 public:
  /// What a portion is for. Each finds some where those before it have taken theirs: what is thrown
  /// away has to be erased as well before the disk has room again, and the cloud has to start.
  enum class Use { change, throwAway, erase, start };

  /// Before the database is opened: on a full disk, that takes a portion.
  DiskReserve(std::filesystem::path file, std::filesystem::path log);
  /// After it is closed: takes what the log has been.
  ~DiskReserve();
  DiskReserve(const DiskReserve&) = delete;
  DiskReserve& operator=(const DiskReserve&) = delete;

  /// Takes the space while there is plenty.
  void fill();
  bool isWhole() const { return isWhole_; }
  /// On a full disk, leaves a portion to other databases of the cloud.
  void leaveSome();
  /// Leaves a portion to the database. False when none is left for this.
  bool free(Use use);
  /// Makes the log longer by a portion, for a change that is too large for it.
  bool give(Use use);
  /// Whether the log has kept much of it.
  bool isInLog() const;
  /// As much as there is.
  bool take() const;

 private:
  const std::filesystem::path file_;
  const std::filesystem::path log_;
  bool isWhole_ = false;
};

}  // namespace service
