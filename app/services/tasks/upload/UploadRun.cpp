#include "app/services/tasks/upload/UploadRun.h"

#include "app/common/LogModules.h"
#include "app/common/files/Coding.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/local/AssetFile.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/compress/ZVCompressManager.h"
#include "base/Clock.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/net/HttpClient.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"

using base::LogLevel;
using platform::Error;

namespace {

/// Later the service may no longer have the file that it has found.
constexpr int64_t kAheadStandsMs = 5000;

/// The cloud file as the source is now. The record gets a new object, since copies share the old.
ZelvarFilePtr fileToAnnounce(const ZVUploadTaskInfo& task) {
  const ZVAssetInfoPtr asset = task.assetInfo();
  const ZelvarFilePtr held = task.file();
  ZelvarFilePtr file;
  // A video's record keeps the answer that the app had no access to it.
  if (asset && asset->size() == 0) asset->refreshAssetInfo();
  if (asset && (!held || held->size() == 0)) {
    file = fileWithZVAssetInfo(asset);
  } else {
    file = held ? copyOf(*held) : std::make_shared<ZelvarFile>();
  }
  if (!asset) file->setSize(platform::files::size(task.url().path()));
  if (file->pdirkey().isEmpty()) file->setPdirkey(task.pdirKey());
  return file;
}

void logStart(const ZVUploadTaskInfo& task, const ZelvarFile& file) {
  if (!base::logs(LogLevel::debug)) return;
  const ZelvarGPSPtr gps = file.gps() ? file.gps() : std::make_shared<ZelvarGPS>();
  const auto text = [](auto number) { return QString::number(number); };
  platform::logDebug(
      kModuleUpload,
      QString(
          "开始上传 infoType:%1, fileName:%2, UTF8_name:%2, pdirKey:%3, sha:%4, size:%5, "
          "o_sha:%6, o_size:%7, take_time:%8, longitude:%9, latitude:%10, width:%11, height:%12")
          .arg(text(static_cast<int>(task.uploadChannel())), file.name(),
               co_hexString(file.pdirkey()), co_hexString(file.sha()), text(file.size()),
               co_hexString(file.origSHA()), text(file.origSize()), text(file.ttime()),
               text(gps->longitude()), text(gps->latitude()), text(file.width()),
               text(file.height())));
}

}  // namespace

/// At once when already on the queue: a compressed file whose answer waits for its turn would stay
/// behind when the run is stopped meanwhile.
template <class... Arguments>
auto UploadRun::next(void (UploadRun::*step)(Arguments...)) {
  return [weak = weak_from_this(), queue = owner_.queue, step](Arguments... arguments) {
    queue.runHereOrAsync([weak, step, arguments...] {
      const auto self = weak.lock();
      if (self && !self->isOver_) (self.get()->*step)(arguments...);
    });
  };
}

Error UploadRun::interruption() {
  return {.domain = platform::kHttpErrorDomain, .code = platform::httpCancelled};
}

void UploadRun::askAhead() {
  ZVUploadUtil::prepareSHA(task_->fileId(), task_->url().path());
  ZVUploadUtil::asynCaclueteSHA(task_->fileId(), next(&UploadRun::hashedAhead));
}

void UploadRun::hashedAhead(const ZVUploadUtil::ShaList& list) {
  const bool isStillAhead = task_->status() == ZVTaskStatus::waiting && owner_.mayUseNetwork();
  if (!isStillAhead || list.isEmpty()) return;
  const ZelvarFilePtr file = fileToAnnounce(*task_);
  if (file->name().isNull()) return;
  file->setSha(list.last());
  ahead_ = {.file = file, .askedMs = base::clock().monotonicMs()};
  base::shared<ZelvarSDK>()->checkUploadFile(
      file,
      [step = next(&UploadRun::answeredAhead)](const auto&, const Error& error) { step(error); });
}

void UploadRun::answeredAhead(const Error& error) {
  ahead_.isAnswered = true;
  if (error) ahead_.file = nullptr;
  if (ahead_.isAwaited) checkFile();
}

bool UploadRun::isAskedAhead(const ZelvarFile& file) const {
  const ZelvarFilePtr& asked = ahead_.file;
  return asked && base::clock().monotonicMs() - ahead_.askedMs < kAheadStandsMs &&
         asked->sha() == file.sha() && asked->size() == file.size() &&
         asked->name() == file.name() && asked->pdirkey() == file.pdirkey();
}

void UploadRun::start() {
  const bool mayBeInCloud = owner_.automatic && owner_.automatic->announcedBefore;
  mayBeInCloud ? askForEarlierFile() : compress();
}

/// Compressing again may have another outcome, on a full disk none at all: the cloud would get both
/// the original and the compressed file.
void UploadRun::askForEarlierFile() {
  const ZelvarFilePtr file = copyOf(*owner_.automatic->announcedBefore);
  const auto answered = [file, step = next(&UploadRun::earlierFileChecked)](
                            const auto&, const Error& error) { step(file, error); };
  base::shared<ZelvarSDK>()->checkBackupFile(file, true, answered);
}

void UploadRun::earlierFileChecked(const ZelvarFilePtr& answer, const Error& error) {
  if (error) return end(error);
  if (!answer->file_exist()) return compress();
  task_->setFile(answer);
  task_->setFileSize(answer->size());
  task_->setDirPath(answer->backupPath());
  end({});
}

void UploadRun::compress() {
  if (task_->compressStatus() != ZVCompressStatus::needed) return hash();
  ZVCompressManager::sharedInstance()->starCompressWithUploadInfo(
      task_, owner_.queue, next(&UploadRun::compressionProgressed), next(&UploadRun::compressed));
}

void UploadRun::stop() {
  isOver_ = true;
  ZVCompressManager::sharedInstance()->cancelCompressWithUploadInfo(task_);
  if (!transfer_) return;
  platform::logInfo(kModuleUpload, "任务取消上传：taskID:" + transfer_->taskID);
  transfer_->stop();
}

void UploadRun::compressionProgressed(const Error& error, double) {
  if (!error) task_->postProgress();
}

void UploadRun::compressed(const ZVUploadTaskInfoPtr&, const Error& error) {
  if (error.code == kVideoCompressCancelled) return end(interruption());
  if (error) {
    platform::logError(kModuleNone, "Compress Error : " + error.text);
    return end(error);
  }
  if (!owner_.save()) {
    // Nothing is announced: after a kill, the stored record might choose otherwise between the
    // original and the compressed file, and the cloud would get both.
    task_->setUploadQuality(ZVUploadQuality::compressed);
    task_->setCompressStatus(ZVCompressStatus::needed);
    return end({.domain = kVideoCompressErrorDomain, .code = kVideoCompressNoSpace});
  }
  hash();
}

void UploadRun::hash() {
  task_->setStatus(ZVTaskStatus::running);
  task_->setFile(fileToAnnounce(*task_));
  if (owner_.automatic && task_->uploadQuality() == ZVUploadQuality::original) {
    return hashed(owner_.automatic->digestsOfOriginal);
  }
  const ZVUploadUtil::ShaList prepared = ZVUploadUtil::preparedSHA(task_->fileId());
  if (!prepared.isEmpty()) return hashed(prepared);
  showPlaceholderProgress(100);
  ZVUploadUtil::asynCaclueteSHA(task_->fileId(), next(&UploadRun::hashed));
}

void UploadRun::hashed(const ZVUploadUtil::ShaList& list) {
  if (list.isEmpty() || task_->fileName().isNull()) {
    return end({.domain = ZelvarErrorDomain, .code = ZelvarErrorCode::sourceUnreadable});
  }
  if (!owner_.mayUseNetwork()) return end(interruption());
  shaList_ = list;
  task_->file()->setSha(list.last());
  // What only the phone has to know comes after the request, here and below: the line is not to
  // wait.
  checkFile();
  if (!transfer_) showPlaceholderProgress(500);
}

void UploadRun::checkFile() {
  // The answer is written into the file, also when it comes after the run has stopped.
  const ZelvarFilePtr file = copyOf(*task_->file());
  logStart(*task_, *file);
  if (file->name().isNull()) return end({.domain = "", .code = ZelvarErrorCode::sourceUnreadable});
  if (isAskedAhead(*file)) {
    if (ahead_.isAnswered) return checked(ahead_.file, {});
    ahead_.isAwaited = true;
    return;
  }
  const auto answered = [file, step = next(&UploadRun::checked)](const auto&, const Error& error) {
    step(file, error);
  };
  const auto& cloud = base::shared<ZelvarSDK>();
  switch (task_->uploadChannel()) {
    case ZVUploadChannel::backup:
      if (owner_.automatic) owner_.automatic->announced(file);
      return cloud->checkBackupFile(file, owner_.automatic.has_value(), answered);
    case ZVUploadChannel::shareAlbum: {
      const ZelvarDirPtr root = task_->rootDir() ? task_->rootDir() : std::make_shared<ZelvarDir>();
      const ZelvarUserPtr creator = root->createUser();
      return cloud->uploadShareAlbumFile(file, task_->batchID(), "", task_->total(), task_->index(),
                                         creator ? creator->uin() : 0, root->dirkey(), answered);
    }
    default:
      return cloud->checkUploadFile(file, answered);
  }
}

void UploadRun::checked(const ZelvarFilePtr& answer, const Error& error) {
  if (!error) {
    if (answer->name().isEmpty()) answer->setName(task_->file()->name());
    task_->setFile(answer);
    if (task_->uploadChannel() == ZVUploadChannel::backup) task_->setDirPath(answer->backupPath());
    if (!answer->file_exist()) transmit();
  }
  showPlaceholderProgress(2000);
  const ZVAssetInfoPtr asset = task_->assetInfo();
  if (asset) {
    asset->refreshAssetInfo();  // has no address once the file is another than was hashed
    ZVLocalFileManager::saveLink(*answer, asset->url());
  }
  if (error) return end(error);
  if (!owner_.automatic) ZVLocalFileManager::saveThumb(*answer, asset);
  if (answer->file_exist()) end({});
}

void UploadRun::transmit() {
  const ZelvarFilePtr file = task_->file();
  const int64_t uin =
      owner_.automatic ? owner_.automatic->uin : ZVUserManager::sharedInstance()->uin();
  transfer_ = RESTfulSDK::sharedInstance()->createUploadTask(
      uin, task_->fileId(), 0, co_hexString(file->check_key()), shaList_, file->server_name(),
      file->server_ip(), file->server_port(), file->channel_count() > 0, weak_from_this());
  if (!transfer_)
    return end({.domain = ZelvarErrorDomain, .code = ZelvarErrorCode::sourceUnreadable});
  transfer_->start();
  if (owner_.sending) owner_.sending();
}

void UploadRun::transmitted(uint64_t sent, uint64_t total, uint64_t speed, uint64_t exSpeed) {
  task_->setProgressOffset(sent, total, static_cast<double>(speed), static_cast<double>(exSpeed));
  if (owner_.automatic) owner_.automatic->progressed();
}

void UploadRun::end(const Error& error) {
  isOver_ = true;
  if (error && error != interruption()) {
    platform::logError(kModuleUpload, QString("上传失败 fileName:%1, error:%2")
                                          .arg(task_->fileName(), platform::describe(error)));
  }
  owner_.ended(error);
}

/// So that the row moves before the engine has anything to report.
void UploadRun::showPlaceholderProgress(uint64_t offset) {
  if (owner_.automatic || isOver_) return;
  const auto speed = static_cast<double>(409'600 + base::random().below(100) * 1024);
  task_->setProgressOffset(offset, task_->file()->size(), speed, speed / 5);
}

void UploadRun::uploadProgress(const std::shared_ptr<ZVUploadTask>&, uint64_t totalSize,
                               uint64_t uploadSize, uint64_t speed, uint64_t exSpeed) {
  next (&UploadRun::transmitted)(uploadSize, totalSize, speed, exSpeed);
}

void UploadRun::uploadFinished(const std::shared_ptr<ZVUploadTask>&, int64_t errCode,
                               const QString&) {
  next (&UploadRun::end)(
      errCode == 0 ? Error() : Error{.domain = "upload", .code = static_cast<int>(errCode)});
}

void UploadRun::uploadCancelled(const std::shared_ptr<ZVUploadTask>&) {
  next (&UploadRun::end)(interruption());
}
