#pragma once

#include <QByteArray>
#include <QList>
#include <deque>
#include <mutex>

#include "platform/foundation/queues/Queue.h"

/// Hashes the sources of uploads, one after the other on a queue of its own. Any thread.
class ZVUploadUtil {
 public:
  /// One digest for each block; the last is the SHA-1 of the whole, also for a file of 0 bytes.
  /// Empty when the source cannot be read.
  using ShaList = QList<QByteArray>;

  static const std::shared_ptr<ZVUploadUtil>& sharedInstance();
  static const platform::Queue& caclQueue() { return sharedInstance()->caclQueue_; }

  /// The id is ZVUploadTaskInfo::fileId(). The block is called on caclQueue().
  static void asynCaclueteSHA(const QString& fileId, std::function<void(const ShaList&)> block);

  /// So many files are hashed, and the service is asked about them, before their turn. It answers
  /// only once the one that arrives is on its disk: with a single one, the line would wait for
  /// that.
  static constexpr size_t kMostPrepared = 2;
  /// Hashes a source that is soon next, so that its upload need not wait for it. Keeps the latest
  /// results.
  static void prepareSHA(const QString& fileId, const QString& path);
  /// What has been prepared for the source; empty when there is nothing, or the file has changed.
  static ShaList preparedSHA(const QString& fileId);

 private:
  struct Prepared {
    QString fileId;
    QString path;
    std::string state;  // base::fileState() when it was hashed
    ShaList list;
  };

  /// Null when there is none. With the lock.
  Prepared* find(const QString& fileId);

  std::mutex mutex_;
  std::deque<Prepared> prepared_;
  const platform::Queue caclQueue_{"com.marvane.upload-Util-Caclute"};
};
