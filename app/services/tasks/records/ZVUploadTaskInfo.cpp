#include "app/services/tasks/records/ZVUploadTaskInfo.h"

#include "app/common/LogModules.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/files/Coding.h"
#include "app/common/text/CloudDateFormatUtils.h"
#include "app/common/text/ShortTexts.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/CloudSettingManager.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/cloud/model/ModelTable.h"

using base::LogLevel;
using platform::Url;

namespace {

QString inventedName(const ZVAssetInfo& asset) {
  const bool isJpeg = asset.url().text().contains("JPG", Qt::CaseInsensitive);
  const char* const extension = asset.type() != ZVAssetInfo::Type::image ? "MOV"
                                : isJpeg                                 ? "JPG"
                                                                         : "PNG";
  return CloudDateFormatUtils::getDateString(platform::now(), "yyyy-MM-dd HHmmssSSS") + '.' +
         extension;
}

void ensureSha(ZVAssetInfo& asset) {
  const auto logAsset = [&](LogLevel level, const QString& event) {
    if (!base::logs(level)) return;
    const QString sha = asset.sha().isEmpty() ? "" : " sha:" + co_hexString(asset.sha());
    platform::log(level, kModuleGalleryBackup,
                  QString("%1name%2 path%3 size%4%5 localID%6")
                      .arg(event, asset.filename(), asset.url().text(),
                           QString::number(asset.size()), sha, asset.localID()));
  };
  if (!asset.sha().isEmpty()) return logAsset(LogLevel::info, "");
  logAsset(LogLevel::info, "SHA empty, recalc! ");
  asset.calculateSha() ? logAsset(LogLevel::info, "SHA empty, recalc! ")
                       : logAsset(LogLevel::error, "calc SHA failed! ");
}

template <class Number>
QString sizeText(Number bytes) {
  return formatFileSize(static_cast<int64_t>(bytes));
}

}  // namespace

const platform::RecordTable& ZVUploadTaskInfo::fields() {
  return cloud::tableOf<Self>();
}

ZVUploadTaskInfoPtr ZVUploadTaskInfo::uploadTaskInfoWithAssetInfo(const ZVAssetInfoPtr& asset) {
  if (!asset) return nullptr;
  const auto task = std::make_shared<ZVUploadTaskInfo>();
  const QString name = asset->filename();
  task->setFileName(name.isEmpty() ? inventedName(*asset) : name);
  if (asset->type() == ZVAssetInfo::Type::video &&
      CloudSettingManager::sharedManager()->compressVideoBackup()) {
    task->setCompressStatus(ZVCompressStatus::needed);
  }
  task->setFileSize(std::max<int64_t>(asset->size(), 0));
  task->setOriginalFileSize(task->fileSize());
  task->setUrl(asset->url());
  ensureSha(*asset);
  task->setAssetId(asset->localID());
  task->setAssetInfo(asset);
  return task;
}

bool ZVUploadTaskInfo::lacksFolder() const {
  using namespace ZelvarErrorCode;
  // The service chooses the folder of the backup.
  return uploadChannel() != ZVUploadChannel::backup && status() == ZVTaskStatus::failed &&
         (errorCode() == noSuchFolder || errorCode() == noSuchParent);
}

QString ZVUploadTaskInfo::taskId() const {
  if (const QString id = read(taskId_); !id.isEmpty()) return id;
  const QString fresh = ZVUtil::getUUID();
  const std::lock_guard lock(lock_);
  if (taskId_.isEmpty()) taskId_ = fresh;
  return taskId_;
}

QString ZVUploadTaskInfo::fileName() const {
  const QString given = ZVTaskInfo::fileName();
  const ZVAssetInfoPtr asset = assetInfo();
  return given.isEmpty() && asset ? asset->filename() : given;
}

QString ZVUploadTaskInfo::fileId() const {
  const ZVAssetInfoPtr asset = assetInfo();
  return asset && uploadQuality() == ZVUploadQuality::original ? asset->photoUploadIdentifier()
                                                               : url().text();
}

Url ZVUploadTaskInfo::url() const {
  const Url stored = read(url_);
  if (stored.isValid()) {
    const bool mayHaveMoved = stored.text().contains(u"/Documents") && stored.isFile();
    return mayHaveMoved ? Url::fromFile(platform::movedHome(stored.path())) : stored;
  }
  const ZVAssetInfoPtr asset = assetInfo();
  const Url original = asset ? asset->url() : Url();
  const std::lock_guard lock(lock_);
  if (!url_.isValid()) url_ = original;
  return url_;
}

double ZVUploadTaskInfo::progress() const {
  return status() == ZVTaskStatus::preparing ? compressProgress() : ZVTaskInfo::progress();
}

QString ZVUploadTaskInfo::showInfo() const {
  const QString verb = uploadChannel() == ZVUploadChannel::backup ? "备份" : "上传";
  switch (status()) {
    case ZVTaskStatus::waiting:
      return waitingInfo();
    case ZVTaskStatus::running: {
      const double now = speed();
      const QString line = verb + (now > 0 ? QString("中 %1/s").arg(sizeText(now)) : "中");
      if (!isShowTextProgress()) return line;
      return line + QString("     %1/%2").arg(sizeText(fileOffset()), sizeText(fileSize()));
    }
    case ZVTaskStatus::paused:
      return verb + "已暂停";
    case ZVTaskStatus::failed:
      return failureInfo(verb);
    case ZVTaskStatus::finished:
      return verb + "到：" + (dirPath().isNull() ? "Zelvar" : dirPath());
    case ZVTaskStatus::succeeded:
      return verb + "成功";
    case ZVTaskStatus::preparing:
      return QString("准备中 %1%").arg(static_cast<int>((compressProgress() + 0.005) * 100));
  }
  return {};
}

QString ZVUploadTaskInfo::exSpeedInfo() const {
  const bool isShown = exSpeed() != 0 && status() == ZVTaskStatus::running && speed() > 0;
  return isShown ? QString("+%1/s").arg(sizeText(exSpeed())) : "";
}
