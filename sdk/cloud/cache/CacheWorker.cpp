#include "sdk/cloud/cache/CacheWorker.h"

#include "sdk/cloud/net/Logger.h"

namespace cloud {
namespace {

/// To be raised when the tables change: older files are left behind and fetched anew.
constexpr int kSchemaVersion = 2;

void logError(const std::string& operation, const std::exception& error) {
  Logger() << operation << " - error:" << error.what() << std::endl;
}

}  // namespace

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
    databaseOf(login).run(work);
    return 0;
  } catch (const std::exception& error) {
    logError(operation, error);
    return databaseFailed;
  }
}

int CacheWorker::hasFailed(const Login& login, const std::string& operation,
                           const std::exception& error) {
  logError(operation, error);
  const auto* const failure = dynamic_cast<const SQLite::Exception*>(&error);
  if (failure && base::isDamage(*failure)) post([=, this] { databaseOf(login).beginAnew(); });
  return databaseFailed;
}

std::string CacheWorker::pathOf(const Login& login) const {
  return context()->getCachePath() + "/" + name_ + "_" + std::to_string(login.uin) + "_v" +
         std::to_string(kSchemaVersion) + ".db";
}

base::ExpendableDatabase& CacheWorker::databaseOf(const Login& login) {
  const std::string path = pathOf(login);
  if (!database_ || database_->path() != path) database_.emplace(path, prepare_);
  return *database_;
}

}  // namespace cloud
