#include "sdk/cloud/cache/BulkRead.h"

#include <algorithm>
#include <utility>

#include "sdk/cloud/net/xpNetService.h"

namespace cloud {
namespace {

constexpr int kBusyMs = 5000;

}  // namespace

BulkRead::BulkRead(CacheWorker& worker, const Login& login,
                   const ItemTable<zelvar::FileItem>& table,
                   const std::function<void(const Prepare&)>& select)
    : worker_(worker),
      login_(login),
      database_(worker.pathOf(login), SQLite::OPEN_READONLY | SQLite::OPEN_NOMUTEX, kBusyMs),
      table_(table) {
  select([this](const std::string& sql) -> SQLite::Statement& {
    return rows_.emplace(database_, sql);
  });
  // The first row fixes what is seen from now on.
  onRow_ = rows_->executeStep();
}

void BulkRead::deliver(const std::string& operation, const CategoryBlock& callback) {
  std::vector<FilePtr> batch;
  ItemPool<zelvar::FileItem> pool;
  size_t size = xpDBServicePageSize;
  int code = 0;
  try {
    for (; onRow_ && code == 0; onRow_ = rows_->executeStep()) {
      batch.push_back(table_.read(*rows_, pool));
      if (batch.size() < size) continue;
      if (!login_.isCurrent()) {
        batch.clear();
        code = notSignedIn;
        break;
      }
      callback(makeList<zelvar::FileItem>(std::exchange(batch, {})), nullptr, true, false,
               xpZelvarDataFrom::database, 0);
      size = std::min<size_t>(size * 10, xpDBServiceMaxSize);
    }
  } catch (const SQLite::Exception& error) {
    code = worker_.hasFailed(login_, operation, error);
  }
  callback(makeList<zelvar::FileItem>(std::move(batch)), nullptr, false, true,
           xpZelvarDataFrom::database, code);
}

}  // namespace cloud
