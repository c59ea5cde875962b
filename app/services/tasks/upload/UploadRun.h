#pragma once

#include "app/services/tasks/records/ZVUploadTaskInfo.h"
#include "app/services/tasks/upload/ZVUploadUtil.h"
#include "platform/foundation/Error.h"
#include "sdk/transfer/facade/RESTfulSDK.h"

/// One attempt at one upload: compress, hash, ask the service, send what it lacks. Lives on the
/// manager's queue; each answer returns there, and is dropped once the run has stopped or ended.
class UploadRun final : public ZVUploadTaskDelegate,
                        public std::enable_shared_from_this<UploadRun> {
 public:
  /// What a run of the automatic backup has in addition. Its blocks are called on the queue.
  struct Automatic {
    int64_t uin;
    ZVUploadUtil::ShaList digestsOfOriginal;
    /// What an earlier run has made of the same video: the cloud may have it. Null without one.
    ZelvarFilePtr announcedBefore;
    std::function<void(const ZelvarFilePtr& file)> announced;
    std::function<void()> progressed;
  };

  /// What the run asks of its manager, on the queue.
  struct Owner {
    platform::Queue queue;
    std::function<bool()> mayUseNetwork;
    /// False when the disk refuses the record.
    std::function<bool()> save;
    /// Once, unless the run is stopped.
    std::function<void(const platform::Error&)> ended;
    /// The content is on its way.
    std::function<void()> sending = {};
    std::optional<Automatic> automatic = {};
  };

  /// The end of a run that was not allowed to go on, which is no failure of its task.
  static platform::Error interruption();

  UploadRun(ZVUploadTaskInfoPtr task, Owner owner)
      : task_(std::move(task)), owner_(std::move(owner)) {}

  const ZVUploadTaskInfoPtr& task() const { return task_; }
  /// Asks the service about the file before its turn, so that start() need not wait for the answer.
  /// The record stays as it is. A file whose content the user has already is in the cloud from then
  /// on.
  void askAhead();
  void start();
  void stop();

 private:
  template <class... Arguments>
  auto next(void (UploadRun::*step)(Arguments...));

  void hashedAhead(const ZVUploadUtil::ShaList& list);
  void answeredAhead(const platform::Error& error);
  /// The answer that has come or is about to come is about this file as it is now.
  bool isAskedAhead(const ZelvarFile& file) const;

  void askForEarlierFile();
  void earlierFileChecked(const ZelvarFilePtr& answer, const platform::Error& error);
  void compress();
  void compressionProgressed(const platform::Error& error, double progress);
  void compressed(const ZVUploadTaskInfoPtr& first, const platform::Error& error);
  void hash();
  void hashed(const ZVUploadUtil::ShaList& list);
  void checkFile();
  void checked(const ZelvarFilePtr& answer, const platform::Error& error);
  void transmit();
  void transmitted(uint64_t sent, uint64_t total, uint64_t speed, uint64_t exSpeed);
  void end(const platform::Error& error);
  void showPlaceholderProgress(uint64_t offset);

  // On the engine's thread.
  void uploadProgress(const std::shared_ptr<ZVUploadTask>&, uint64_t totalSize, uint64_t uploadSize,
                      uint64_t speed, uint64_t exSpeed) override;
  void uploadFinished(const std::shared_ptr<ZVUploadTask>&, int64_t errCode,
                      const QString& errMsg) override;
  void uploadCancelled(const std::shared_ptr<ZVUploadTask>& task) override;

  struct Ahead {
    /// Gets the answer. Null when nothing was asked, or in vain.
    ZelvarFilePtr file;
    int64_t askedMs = 0;
    bool isAnswered = false;
    bool isAwaited = false;
  };

  const ZVUploadTaskInfoPtr task_;
  const Owner owner_;
  Ahead ahead_;
  bool isOver_ = false;
  ZVUploadUtil::ShaList shaList_;
  std::shared_ptr<ZVUploadTask> transfer_;
};
