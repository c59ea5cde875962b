#pragma once

#include <QHash>
#include <mutex>

#include "app/services/tasks/compress/CompressSession.h"
#include "app/services/tasks/records/ZVUploadTaskInfo.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/queues/Queue.h"

/// Makes videos smaller before their upload. Everybody who asks for the same source shares one
/// export, and gets a hard link of its output under the id of their own task. Any thread; a record
/// is changed, and its blocks are called, on the queue that came with it.
class ZVCompressManager : public std::enable_shared_from_this<ZVCompressManager> {
 public:
  using ProgressBlock = std::function<void(const platform::Error& error, double progress)>;
  /// Gets the record that started the export, which may be somebody else's: go on with your own.
  using CompleteBlock =
      std::function<void(const ZVUploadTaskInfoPtr& first, const platform::Error& error)>;

  static const std::shared_ptr<ZVCompressManager>& sharedInstance();
  ZVCompressManager();

  /// The record is preparing meanwhile and waiting afterwards. Then it describes the compressed
  /// file, or the original when compressing was not worth it or has failed. The latter is an error
  /// only when an earlier run had a compressed file: the cloud may have it, and would get both.
  /// The error is kVideoCompressCancelled when the video was edited meanwhile; the record stays.
  /// ZVUploadManager::removeHighVideoWith() drops the file.
  void starCompressWithUploadInfo(const ZVUploadTaskInfoPtr& task, const platform::Queue& infoQueue,
                                  ProgressBlock progressBlock, CompleteBlock completeBlock);
  /// When called on the record's queue, the record is not touched and no block is called
  /// afterwards. The export ends with its last waiter.
  void cancelCompressWithUploadInfo(const ZVUploadTaskInfoPtr& task);
  /// The path of the user's own file, also while url() is that of its compressed copy.
  static QString sourceOf(const ZVUploadTaskInfo& task);
  /// Removes the compressed copies of the tasks whose ids begin so, before any later compression.
  void removeCopiesOfTasks(const QString& taskIdPrefix);

 private:
  struct Waiter;
  struct Job;
  struct Output;
  using WaiterPtr = std::shared_ptr<Waiter>;
  using JobPtr = std::shared_ptr<Job>;

  void startCompress(const JobPtr& job);
  void exportEnded(const JobPtr& job, const QString& path, const platform::Error& error);
  void postCallbackBlocks(const JobPtr& job, const std::shared_ptr<const Output>& output,
                          bool hasFailed);
  /// Queues the step for each of the job's waiters; it is dropped for those who withdraw.
  void tellWaiters(const JobPtr& job, const std::function<void(const WaiterPtr&)>& step);
  /// Takes no further waiters for the job. Under the lock.
  void close(const JobPtr& job);

  const platform::Queue compressQueue_{"com.marvane.zelvar-Compress"};
  std::mutex mutex_;
  QHash<QString, JobPtr> sessionDict_;      // by source
  QHash<QString, WaiterPtr> callBackDict_;  // by task id
};
