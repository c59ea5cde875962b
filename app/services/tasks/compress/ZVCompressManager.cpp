#include "app/services/tasks/compress/ZVCompressManager.h"

#include <QFileInfo>

#include "app/common/LogModules.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/files/CloudDiskFileHandle.h"
#include "app/common/files/ZVFileManager.h"
#include "app/services/local/AssetFile.h"
#include "base/FileState.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"

namespace files = platform::files;
using platform::Error;
using platform::Queue;

namespace {

/// Of the file that an export writes, before its waiters have their own names for it.
const QString kExportPrefix = QStringLiteral("Export_");

void removeFilesStartingWith(const QString& prefix) {
  const QString folder = ZVFileManager::compressCachePath();
  for (const QString& name : files::list(folder)) {
    if (name.startsWith(prefix)) files::remove(folder + '/' + name);
  }
}

/// What a record was compressed by, under this key of its userInfo. An unconfirmed copy may have
/// reached the cloud, so that a later run has to make the same file.
const QString kParameters = QStringLiteral("compressParameters");

/// Where the video lies that the record's compressed file was made from.
const QString kSource = QStringLiteral("compressSource");

bool wasCompressed(const ZVUploadTaskInfo& task) {
  return task.userInfo().contains(kParameters);
}

QString parametersFor(const ZVUploadTaskInfo& task) {
  return wasCompressed(task) ? task.userInfo()[kParameters].toString()
                             : CompressParameters::current();
}

void useOriginal(ZVUploadTaskInfo& task) {
  task.setUploadQuality(ZVUploadQuality::original);
  task.setCompressStatus(ZVCompressStatus::none);
}

}  // namespace

struct ZVCompressManager::Job {
  QString source;
  QString parameters;
  ZVUploadTaskInfoPtr first;
  std::shared_ptr<CompressSession> session;
  /// Of the source before it is read.
  std::string sourceState = {};
};

struct ZVCompressManager::Waiter {
  ZVUploadTaskInfoPtr taskInfo;
  Queue queue;
  ProgressBlock target;
  CompleteBlock block;
  JobPtr job;
  std::atomic<bool> isWithdrawn = false;
};

/// A finished export. Its file goes when every waiter has been served.
struct ZVCompressManager::Output {
  QString path;
  QString parameters;
  QByteArray sourceSha;
  uint64_t sourceSize = 0;
  /// Or moved. The export is of the content before, and the digest of the one after: the cloud
  /// would take the edited video for backed up.
  bool wasSourceEdited = false;

  ~Output() { files::remove(path); }

  bool readSource(const QString& source) {
    const auto handle = CloudDiskFileHandle::fileHandleForReadingAtPath(source);
    if (!handle || !handle->calculateMD5(nullptr, &sourceSha)) return false;
    sourceSize = handle->fileSize();
    return true;
  }

  /// Makes the record describe its own link of the file.
  bool handTo(ZVUploadTaskInfo& task) const {
    const platform::Url own = ZVFileManager::outputUrlWithFileId(task.taskId());
    const ZelvarFilePtr file =
        task.file() ? copyOf(*task.file()) : fileWithZVAssetInfo(task.assetInfo());
    files::remove(own.path());
    if (!file || !files::link(path, own.path())) return false;
    file->setOrigSHA(sourceSha);
    file->setOrigSize(sourceSize);
    file->setSize(files::size(path));
    QVariantMap info = task.userInfo();
    info[kParameters] = parameters;
    info[kSource] = task.url().path();
    task.setUserInfo(info);
    task.setFile(file);
    task.setFileSize(file->size());
    task.setOriginalFileSHA(sourceSha);
    task.setOriginalFileSize(sourceSize);
    task.setUrl(own);
    task.setUploadQuality(ZVUploadQuality::compressed);
    task.setCompressStatus(ZVCompressStatus::ready);
    return true;
  }
};

const std::shared_ptr<ZVCompressManager>& ZVCompressManager::sharedInstance() {
  return base::shared<ZVCompressManager>();
}

ZVCompressManager::ZVCompressManager() {
  // What was being exported when the app was killed.
  compressQueue_.async([] { removeFilesStartingWith(kExportPrefix); });
}

QString ZVCompressManager::sourceOf(const ZVUploadTaskInfo& task) {
  const QString source = task.userInfo().value(kSource).toString();
  const bool isOfCopy = task.compressStatus() == ZVCompressStatus::ready && !source.isEmpty();
  return isOfCopy ? source : task.url().path();
}

void ZVCompressManager::removeCopiesOfTasks(const QString& taskIdPrefix) {
  const QFileInfo sample(ZVFileManager::outputUrlWithFileId(taskIdPrefix).path());
  compressQueue_.async([prefix = sample.completeBaseName()] { removeFilesStartingWith(prefix); });
}

void ZVCompressManager::starCompressWithUploadInfo(const ZVUploadTaskInfoPtr& task,
                                                   const Queue& infoQueue,
                                                   ProgressBlock progressBlock,
                                                   CompleteBlock completeBlock) {
  const QString source = task->url().path();
  const QString output =
      ZVFileManager::compressCachePath() + '/' + kExportPrefix + ZVUtil::getUUID() + ".MOV";
  const auto fresh =
      std::make_shared<Job>(source, parametersFor(*task), task,
                            std::make_shared<CompressSession>(source, output, compressQueue_));
  const auto waiter = std::make_shared<Waiter>(task, infoQueue, std::move(progressBlock),
                                               std::move(completeBlock), nullptr);
  cancelCompressWithUploadInfo(task);
  infoQueue.runHereOrAsync([waiter] {
    if (waiter->isWithdrawn) return;
    waiter->taskInfo->setCompressProgress(0);
    waiter->taskInfo->setStatus(ZVTaskStatus::preparing);
  });
  {
    const std::lock_guard lock(mutex_);
    JobPtr& job = sessionDict_[source];
    if (!job) job = fresh;
    waiter->job = job;
    callBackDict_.insert(task->taskId(), waiter);
  }
  if (waiter->job != fresh) return;
  compressQueue_.async([self = shared_from_this(), fresh] { self->startCompress(fresh); });
}

void ZVCompressManager::cancelCompressWithUploadInfo(const ZVUploadTaskInfoPtr& task) {
  if (!task) return;
  const std::lock_guard lock(mutex_);
  const WaiterPtr waiter = callBackDict_.take(task->taskId());
  if (!waiter) return;
  waiter->isWithdrawn = true;
  const auto sharesJob = [&](const WaiterPtr& other) { return other->job == waiter->job; };
  if (std::any_of(callBackDict_.cbegin(), callBackDict_.cend(), sharesJob)) return;
  waiter->job->session->cancel();
  close(waiter->job);
}

void ZVCompressManager::close(const JobPtr& job) {
  if (sessionDict_.value(job->source) == job) sessionDict_.remove(job->source);
}

void ZVCompressManager::startCompress(const JobPtr& job) {
  const auto self = shared_from_this();
  job->sourceState = base::fileState(job->source.toStdString());
  // Weakly, since the job owns the session that keeps these blocks.
  const std::weak_ptr<Job> weak = job;
  job->session->compress(
      CompressParameters::parse(job->parameters),
      [self, weak](double progress) {
        self->tellWaiters(weak.lock(), [progress](const WaiterPtr& waiter) {
          waiter->taskInfo->setCompressProgress(progress);
          if (waiter->target) waiter->target({}, progress);
        });
      },
      [self, weak](const QString& path, const Error& error) {
        self->exportEnded(weak.lock(), path, error);
      });
}

void ZVCompressManager::exportEnded(const JobPtr& job, const QString& path, const Error& error) {
  if (error && error.code != kVideoCompressCancelled) {
    platform::logError(kModuleVideoCompress, error.text);
  }
  const auto output = path.isEmpty() ? nullptr : std::make_shared<Output>(path);
  if (!job) return;
  if (!output) return postCallbackBlocks(job, nullptr, static_cast<bool>(error));
  output->parameters = job->parameters;
  // The source may be gigabytes long: no queue waits for its digest.
  Queue::global().async([self = shared_from_this(), job, output] {
    const bool isRead = output->readSource(job->source);
    output->wasSourceEdited = base::fileState(job->source.toStdString()) != job->sourceState;
    self->postCallbackBlocks(job, isRead || output->wasSourceEdited ? output : nullptr, true);
  });
}

void ZVCompressManager::postCallbackBlocks(const JobPtr& job,
                                           const std::shared_ptr<const Output>& output,
                                           bool hasFailed) {
  {
    const std::lock_guard lock(mutex_);
    close(job);
  }
  tellWaiters(job, [self = shared_from_this(), output, hasFailed](const WaiterPtr& waiter) {
    ZVUploadTaskInfo& task = *waiter->taskInfo;
    self->cancelCompressWithUploadInfo(waiter->taskInfo);
    Error error;
    const bool isOutdated = output && output->wasSourceEdited;
    const bool isCompressed = output && !isOutdated && output->handTo(task);
    if (isOutdated) {
      error = {.domain = kVideoCompressErrorDomain, .code = kVideoCompressCancelled};
    } else if (!isCompressed && hasFailed && wasCompressed(task)) {
      error = {.domain = kVideoCompressErrorDomain, .code = kVideoCompressNoSpace};
    } else if (!isCompressed) {
      useOriginal(task);
    }
    task.setStatus(ZVTaskStatus::waiting);
    if (waiter->block) waiter->block(waiter->job->first, error);
  });
}

void ZVCompressManager::tellWaiters(const JobPtr& job,
                                    const std::function<void(const WaiterPtr&)>& step) {
  std::unique_lock lock(mutex_);
  const QList<WaiterPtr> waiters = callBackDict_.values();
  lock.unlock();
  for (const WaiterPtr& waiter : waiters) {
    if (waiter->job != job) continue;
    waiter->queue.async([waiter, step] {
      if (!waiter->isWithdrawn) step(waiter);
    });
  }
}
