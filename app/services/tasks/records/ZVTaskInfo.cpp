#include "app/services/tasks/records/ZVTaskInfo.h"

#include <numeric>

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "base/Clock.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/cloud/model/ModelTable.h"

const platform::RecordTable& ZVTaskInfo::fields() {
  return cloud::tableOf<Self>();
}

QString ZVTaskInfo::taskId() const {
  const ZelvarFilePtr held = file();
  return held ? held->fid() : QString();
}

ZelvarFilePtr ZVTaskInfo::storedFile() const {
  const ZelvarFilePtr held = file();
  if (!held || (held->cookieValue().isNull() && held->downloadUrl().isNull() &&
                held->videoUrl().isNull() && held->check_key().isNull())) {
    return held;
  }
  const ZelvarFilePtr bare = copyOf(*held);
  bare->setCookieName({});
  bare->setCookieValue({});
  bare->setDownloadUrl({});
  bare->setVideoUrl({});
  bare->setCheck_key({});
  return bare;
}

void ZVTaskInfo::setStatus(ZVTaskStatus status) {
  if (status == this->status()) return;
  if (status == ZVTaskStatus::finished) setSuccessTimeMs(base::clock().wallMs());
  if (status == ZVTaskStatus::running) {
    setSpeed(0);
    lastProgressTime_.reset();
    blockSize_ = 0;
  }
  onlySetStatus(status);
  ZVNotification::postNotificationName(kCloudTaskStatusChangedNotification, copy());
}

bool ZVTaskInfo::isActive() const {
  const ZVTaskStatus now = status();
  return now == ZVTaskStatus::running || now == ZVTaskStatus::preparing;
}

QDateTime ZVTaskInfo::successTime() const {
  const auto ms = read(successTimeMs_);
  return ms ? QDateTime::fromMSecsSinceEpoch(*ms) : QDateTime();
}

double ZVTaskInfo::progress() const {
  return static_cast<double>(fileOffset()) / static_cast<double>(fileSize());
}

void ZVTaskInfo::setProgressOffset(uint64_t offset, uint64_t total) {
  const uint64_t before = fileOffset();
  if (offset == before && total == fileSize()) return;
  const int64_t now = base::clock().monotonicMs();
  const bool startsAnew = offset < before;
  blockSize_ = startsAnew ? 0 : blockSize_ + (offset - before);
  if (startsAnew || !lastProgressTime_) lastProgressTime_ = now;
  setFileSize(total);
  setFileOffset(offset);

  const double elapsed = static_cast<double>(now - *lastProgressTime_) / 1000;
  if (elapsed < 1) return;
  setSpeed(static_cast<double>(std::exchange(blockSize_, 0)) / elapsed);
  lastProgressTime_ = now;
  postProgress();
}

void ZVTaskInfo::setProgressOffset(uint64_t offset, uint64_t total, double speed, double exSpeed) {
  if (offset == fileOffset() && total == fileSize()) return;
  setFileSize(total);
  setFileOffset(offset);
  setSpeed(speed);
  setExSpeed(exSpeed);
  postProgress();
}

void ZVTaskInfo::postProgress() const {
  ZVNotification::postNotificationName(kCloudTaskProgressChangedNotification, copy());
}

void ZVTaskInfo::setSpeed(double speed) {
  const std::lock_guard lock(lock_);
  speeds_.last = speed;
  speeds_.measuredMs = base::clock().monotonicMs();
  speeds_.speedWeight[speeds_.currentSpeedCount++ % speeds_.speedWeight.size()] = speed;
}

bool ZVTaskInfo::Speeds::isOutdated() const {
  constexpr int64_t kStandsMs = 3000;
  return base::clock().monotonicMs() - measuredMs > kStandsMs;
}

double ZVTaskInfo::speed() const {
  const Speeds speeds = read(speeds_);
  return speeds.isOutdated() ? 0 : speeds.last;
}

void ZVTaskInfo::setExSpeed(double speed) {
  write(speeds_.extra, speed);
}

double ZVTaskInfo::weightSpeed() const {
  const Speeds speeds = read(speeds_);
  const auto& ring = speeds.speedWeight;
  const uint64_t count = std::min(speeds.currentSpeedCount, ring.size());
  if (speeds.isOutdated()) return 0;
  if (count == 0) return speeds.last;
  return std::accumulate(ring.begin(), ring.end(), 0.0) / static_cast<double>(count);
}

QString ZVTaskInfo::waitingInfo() const {
  const int64_t network = CloudDeviceManager::sharedManager()->netStatus();
  if (network == platform::NetworkFacts::cellular && !forceTransfer()) {
    return "非WiFi网络下暂停传输";
  }
  return network == platform::NetworkFacts::none ? "等待网络中" : "等待中...";
}

QString ZVTaskInfo::failureInfo(const QString& verb) const {
  const QString message = ZelvarErrorMessage::errorMessgeForCode(errorCode());
  return message.isEmpty() ? QString("(%1)%2失败").arg(errorCode()).arg(verb) : message;
}

ZVTaskInfoPtr ZVTaskInfo::copy() const {
  const ZVTaskInfoPtr twin = copyOf(*this);
  twin->file_ = file();
  twin->successTimeMs_ = read(successTimeMs_);
  twin->speeds_ = read(speeds_);
  return twin;
}

QString ZVTaskInfo::description() const {
  const ZelvarFilePtr held = file();
  return QString("<%1>\n taskId : %2, fileName : %3 fid:%4")
      .arg(QString::fromStdString(recordTable().name()), taskId(), fileName(),
           held ? held->fid() : QString());
}

bool ZVTaskInfo::isEqual(const platform::Model& other) const {
  if (this == &other) return true;
  const auto* const task = dynamic_cast<const ZVTaskInfo*>(&other);
  const bool isOfMyClass =
      task && (typeid(*task) == typeid(*this) || typeid(*this) == typeid(ZVTaskInfo));
  return isOfMyClass && !taskId().isEmpty() && taskId() == task->taskId();
}

size_t ZVTaskInfo::hash() const {
  const QString id = taskId();
  return id.isNull() ? Model::hash() : qHash(id);
}
