#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <string>

#include "base/Database.h"
#include "base/Executor.h"
#include "service/account/Cloud.h"
#include "service/account/Tree.h"

namespace service {

struct Account;

/// Unpacks archives into folders of their users, one after the other and beside everything else.
/// What a kill interrupts is done again; the files appear all at once.
class Archives {
 public:
  /// Runs the work in a transaction of its own, with the user's part of the model.
  using With = std::function<void(uint64_t user, const std::function<void(Account&)>& work)>;

  /// The code of an archive that the cloud had no time for, because it ends. Its next start unpacks
  /// it anew.
  static constexpr int kInterrupted = -2;

  Archives(base::Database& database, With with);
  ~Archives();

  /// Any thread. Takes up what was left undone.
  void setUnpack(Cloud::Unpack unpack);

  /// Belongs to the thread that has the database.
  void begin(const Entry& archive, const Entry& to);
  struct Progress {
    std::string folder;
    bool isDone = false;
  };
  /// Over any connection. Refuses an archive that could not be unpacked.
  Progress progress(base::Database& database, const Entry& archive) const;

 private:
  /// Ends the job with a code whatever goes wrong.
  void work(uint64_t user, const std::string& archive);
  void unpack(uint64_t user, const std::string& archive);
  void fail(uint64_t user, const std::string& archive, Code code);

  base::Database& database_;
  const With with_;
  const base::ExecutorPtr queue_ = base::makeExecutor("archives");
  mutable std::mutex mutex_;
  Cloud::Unpack unpack_;
  std::map<std::string, Code> unrecordedFailures_;  // while the database cannot be written
};

}  // namespace service
