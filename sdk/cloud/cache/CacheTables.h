#pragma once

#include "sdk/cloud/cache/ItemTable.h"
#include "sdk/cloud/net/Items.h"

namespace cloud {

/// The directories and the files of one user's cache.
struct CacheTables {
  ItemTable<zelvar::DirItem> dirs;
  ItemTable<zelvar::FileItem> files;

  CacheTables();
  /// Makes what is missing.
  void create(base::Database& database) const;

  /// The clock of the cache tells which rows were written before others. It only moves by tick().
  static int64_t now(base::Database& database);
  static int64_t tick(base::Database& database);
};

}  // namespace cloud
