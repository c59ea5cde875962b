#include "sdk/cloud/cache/CacheWorker.h"

#include <sqlite3.h>

#include <filesystem>

#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/net/xpNetService.h"

namespace cloud {
namespace {

/// To be raised when the tables change: older files are left behind and fetched anew.
constexpr int kSchemaVersion = 2;

bool isDamage(const SQLite::Exception& error) {
  return error.getErrorCode() == SQLITE_CORRUPT || error.getErrorCode() == SQLITE_NOTADB;
}

}  // namespace

void logCacheError(const std::string& operation, const std::exception& error) {
  Logger() << operation << " - error:" << error.what() << std::endl;
}

CacheWorker::CacheWorker(std::string name, Work prepare)
    : name_(std::move(name)), prepare_(std::move(prepare)), worker_(base::makeExecutor(name_)) {}

void CacheWorker::write(const Login& login, std::string operation, Work work) {
  if (!login) return;
  worker_->post([this, login, operation = std::move(operation), work = std::move(work)] {
    attempt(login, operation, work);
  });
}

int CacheWorker::readNow(const Login& login, const std::string& operation, const Work& work) {
  return login.isCurrent() ? attempt(login, operation, work) : notSignedIn;
}

int CacheWorker::attempt(const Login& login, const std::string& operation, const Work& work) {
  try {
    base::Database& database = databaseOf(login);
    // Reads too: all that one operation sees is of the same moment, and no statement stays open.
    database.transaction([&] { work(database); });
    return 0;
  } catch (const SQLite::Exception& error) {
    logCacheError(operation, error);
    if (isDamage(error)) discard(login);
  } catch (const std::exception& error) {
    logCacheError(operation, error);
  }
  return databaseFailed;
}

std::string CacheWorker::pathOf(const Login& login) const {
  return context()->getCachePath() + "/" + name_ + "_" + std::to_string(login.uin) + "_v" +
         std::to_string(kSchemaVersion) + ".db";
}

base::Database& CacheWorker::databaseOf(const Login& login) {
  // The app may have emptied the folder of caches meanwhile.
  if (!database_ || uin_ != login.uin || !database_->isCurrent()) {
    database_.reset();
    auto opened = std::make_unique<base::Database>(pathOf(login));
    prepare_(*opened);
    database_ = std::move(opened);
    uin_ = login.uin;
  }
  return *database_;
}

void CacheWorker::discard(const Login& login) {
  database_.reset();
  for (const char* ending : {"", "-wal", "-shm"}) {
    std::error_code ignored;
    std::filesystem::remove(pathOf(login) + ending, ignored);
  }
}

}  // namespace cloud
