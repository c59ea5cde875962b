#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Executor.h"
#include "service/account/Account.h"
#include "service/account/Cloud.h"

namespace service {

/// Reads what the store has: whether it is still there and whole, and what it tells about itself.
/// Others go on with the model meanwhile. Any thread.
class ContentChecks {
 public:
  /// Between two steps in the background: long enough for everybody who waits for the model.
  static constexpr base::Millis kPause{20};

  /// Runs the work on the model, in a transaction of its own.
  using Change = std::function<void(const std::function<void(Account&)>& work)>;
  using Read = std::function<void(const std::function<void(const View&)>& work)>;

  ContentChecks(Change change, Read read, base::ExecutorPtr background)
      : change_(std::move(change)), read_(std::move(read)), background_(std::move(background)) {}

  /// Looks for all files whether the store has lost their contents or found them again, then reads
  /// the facts of those that came when nobody read them. From then on it reads every content once
  /// in three weeks, since a disk damages files without a word, and phones don't keep theirs for
  /// ever.
  void start();
  /// What the content of an upload tells about itself; nullopt when nobody could ask it.
  std::optional<ContentFacts> readFacts(const Upload& upload, std::string_view smallContent,
                                        Patience patience) const;
  /// Reads the facts of a content that nobody could ask when it came.
  void readLater(const std::string& sha);
  /// Reads what a command has promised. True when some of it was damaged, and is noted as lost now.
  /// What takes long is read after the answer, for which the client would not wait.
  bool checkPromised(std::vector<Entry> files);

 private:
  void findLost(int64_t from);
  int64_t compareWithStore(int64_t from);
  void readNextFacts(const std::string& last);
  void readUnread(const std::string& sha);
  void readNextHour();
  void waitForNextHour();
  void readEach(std::vector<Entry> files, int64_t hour);
  bool noteDamaged(std::vector<Entry> files);
  bool isWhole(const Entry& file) const;

  const Change change_;
  const Read read_;
  const base::ExecutorPtr background_;
};

}  // namespace service
