#pragma once

#include <QHash>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>

#include "sdk/transfer/download/DownloadResponseOperation.h"

/// Lets one download at a time write to a partial file, whichever engine it belongs to. Who waited
/// while another finished the same file gets its result instead of a turn. Any thread.
class PartialFiles {
 public:
  struct Finished {
    DownloadResult result;
    std::shared_ptr<DownloadResponseOperation> operation;  // what made the result of the file
  };
  /// `finished` is what another download has just made of the file; null when it is free to write.
  /// Each turn has to be given back with leave().
  using Turn = std::function<void(const std::shared_ptr<const Finished>& finished)>;

  static const std::shared_ptr<PartialFiles>& shared();

  /// True when the file is free to write at once. Else the turn comes later.
  bool enter(const QString& path, const void* who, Turn turn);
  /// True when he was still waiting; his turn never comes then.
  bool withdraw(const QString& path, const void* who);
  void leave(const QString& path, std::shared_ptr<const Finished> finished = {});

 private:
  struct Waiting {
    const void* who = nullptr;
    Turn turn;
  };

  std::mutex mutex_;
  QHash<QString, std::deque<Waiting>> waiting_;  // present while somebody writes
};
