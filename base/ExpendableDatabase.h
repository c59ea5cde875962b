#pragma once

#include "base/Database.h"

namespace base {

/// A database whose content can be had again, or done without. It is opened when it is needed, and
/// again when somebody has removed the file; a damaged file is begun anew. Belongs to one thread at
/// a time.
class ExpendableDatabase {
 public:
  using Work = std::function<void(Database&)>;

  /// `prepare` makes the tables that are missing.
  ExpendableDatabase(std::filesystem::path path, Work prepare);

  /// In one transaction. Whatever fails is thrown; after damage the next call finds an empty file.
  void run(const Work& work);

  /// Grows when there is another file: row numbers from before mean nothing any more.
  uint64_t generation() const { return generation_; }
  void close() { database_.reset(); }
  /// For who has found the damage by other means.
  void beginAnew();

  const std::filesystem::path& path() const { return path_; }

 private:
  const std::filesystem::path path_;
  const Work prepare_;
  std::unique_ptr<Database> database_;
  uint64_t generation_ = 0;
};

/// The file itself is at fault, not the disk or the statement.
bool isDamage(const SQLite::Exception& failure);

}  // namespace base
