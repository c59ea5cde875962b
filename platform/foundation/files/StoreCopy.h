#pragma once

#include <QDateTime>
#include <memory>
#include <optional>
#include <string>

namespace leveldb {
class Env;
class FileLock;
}  // namespace leveldb

namespace platform {

/// The files of a leveldb store in memory. There they can be read and repaired though the disk is
/// full, and the disk keeps what it has until a repair is complete. Nobody opens the store
/// meanwhile. Not for two threads at once.
class StoreCopy {
 public:
  /// None while somebody has the store open, or when the disk does not let it be read.
  static std::optional<StoreCopy> of(const std::string& folder);

  /// Leaves out the records that the damage has hit, and no others.
  void repair();
  /// In place of what lies on the disk: all of it or nothing.
  [[nodiscard]] bool replaceOriginal() const;

  static bool hasRecords(leveldb::Env& files, const std::string& folder);
  /// leveldb takes damage for the end of a short one.
  static bool hasDamagedJournal(leveldb::Env& files, const std::string& folder);
  /// Whether the store has been damaged since that time; an invalid one stands for the beginning.
  static bool wasRepaired(const std::string& folder, const QDateTime& since);

  /// Where leveldb finds the copy, under the path of the original.
  const std::shared_ptr<leveldb::Env>& files() const { return memory_; }

 private:
  using Lock = std::shared_ptr<leveldb::FileLock>;
  StoreCopy(std::string folder, Lock lock);
  bool read();
  std::string pathOf(const std::string& name) const { return folder_ + '/' + name; }

  std::string folder_;
  Lock lock_;
  std::shared_ptr<leveldb::Env> memory_;
};

}  // namespace platform
