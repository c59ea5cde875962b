#pragma once

#include <SQLiteCpp/SQLiteCpp.h>

#include <functional>
#include <optional>
#include <string>

#include "sdk/cloud/cache/CacheTables.h"
#include "sdk/cloud/cache/xpCloudFileDBService.h"

namespace cloud {

/// Reads very many files beside the cache's worker, so that nobody waits behind it. Shows the rows
/// as they were when it was made, whatever is written meanwhile. Any one thread at a time.
class BulkRead {
 public:
  using Prepare = std::function<SQLite::Statement&(const std::string& sql)>;

  /// Select prepares the one statement that is read, and binds its values.
  BulkRead(CacheWorker& worker, const Login& login, const ItemTable<zelvar::FileItem>& table,
           const std::function<void(const Prepare&)>& select);

  /// In batches that grow tenfold up to a limit; the last call is marked and may be empty.
  void deliver(const std::string& operation, const CategoryBlock& callback);

 private:
  CacheWorker& worker_;
  const Login login_;
  SQLite::Database database_;
  const ItemTable<zelvar::FileItem>& table_;
  std::optional<SQLite::Statement> rows_;
  bool onRow_ = false;
};

}  // namespace cloud
