#pragma once

#include <functional>
#include <optional>
#include <string>

#include "base/Executor.h"
#include "base/ExpendableDatabase.h"
#include "sdk/cloud/net/Login.h"
#include "sdk/cloud/net/xpNetService.h"

namespace cloud {

/// The single worker of a cache that has one SQLite file for each user. Tasks run in the order of
/// queueing. A write belongs to the user that caused it, whoever is signed in when it runs, and
/// happens as a whole or not at all. What is cached can be fetched again, so a damaged file is
/// thrown away and begun anew. Any thread may queue.
class CacheWorker {
 public:
  using Work = base::ExpendableDatabase::Work;

  /// Prepare makes the tables that are missing.
  CacheWorker(std::string name, Work prepare);

  /// Does nothing when nobody is signed in. Errors are logged under the operation's name.
  void write(const Login& login, std::string operation, Work work);

  /// Calls back on the worker with what was read and 0; with -2 when the login has ended, with -1
  /// and what was read so far when the database failed.
  template <class Result>
  void read(const Login& login, std::string operation,
            std::function<void(base::Database&, Result&)> work,
            std::function<void(Result result, int code)> callback) {
    post(reading(login, std::move(operation), std::move(work), std::move(callback)));
  }
  /// The same for reads that a caller waits for: on the worker it runs at once, ahead of the queue.
  template <class Result>
  void readHere(const Login& login, std::string operation,
                std::function<void(base::Database&, Result&)> work,
                std::function<void(Result result, int code)> callback) {
    base::Block task = reading(login, std::move(operation), std::move(work), std::move(callback));
    worker_->isCurrent() ? task() : post(std::move(task));
  }
  /// For the version that a list goes on from. There is none in a cache that cannot be read, as on
  /// a full disk: then the service sends the whole list.
  template <class Version>
  void readVersion(const Login& login, std::string operation,
                   std::function<void(base::Database&, Version&)> work,
                   std::function<void(Version version, int code)> callback) {
    read<Version>(login, std::move(operation), std::move(work),
                  [callback = std::move(callback)](Version version, int code) {
                    code == databaseFailed ? callback({}, 0) : callback(std::move(version), code);
                  });
  }

  void post(base::Block block) { worker_->post(std::move(block)); }
  /// On the worker only: the read itself.
  int readNow(const Login& login, const std::string& operation, const Work& work);
  std::string pathOf(const Login& login) const;
  /// For who reads the file beside the worker: whatever is queued from now on finds a damaged one
  /// begun anew. Returns the code for the caller.
  int hasFailed(const Login& login, const std::string& operation, const std::exception& error);

 private:
  template <class Result>
  base::Block reading(const Login& login, std::string operation,
                      std::function<void(base::Database&, Result&)> work,
                      std::function<void(Result, int)> callback) {
    return [this, login, operation = std::move(operation), work = std::move(work),
            callback = std::move(callback)] {
      Result result{};
      const int code =
          readNow(login, operation, [&](base::Database& database) { work(database, result); });
      callback(std::move(result), code);
    };
  }
  int attempt(const Login& login, const std::string& operation, const Work& work);
  base::ExpendableDatabase& databaseOf(const Login& login);

  const std::string name_;
  const Work prepare_;
  const base::ExecutorPtr worker_;

  // The worker's own: the file of the user that it served last.
  std::optional<base::ExpendableDatabase> database_;
};

}  // namespace cloud
