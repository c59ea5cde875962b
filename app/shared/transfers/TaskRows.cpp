#include "app/shared/transfers/TaskRows.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/text/ShortTexts.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/views/Colors.h"
#include "platform/foundation/text/Dates.h"
#include "platform/photos/PhotoLibrary.h"

namespace transfers {
namespace {

using Button = RowContent::Button;
using Status = ZVAlbumBackupManager::Status;

const QColor kSuccessColor(83, 180, 13);

ZVAlbumBackupManager& backup() {
  return *ZVAlbumBackupManager::sharedInstance();
}

Button buttonFor(ZVTaskStatus status) {
  switch (status) {
    case ZVTaskStatus::running:
    case ZVTaskStatus::preparing:
      return Button::pause;
    case ZVTaskStatus::succeeded:
      return Button::done;
    case ZVTaskStatus::finished:
      return Button::none;
    default:
      return Button::play;
  }
}

bool isFilterWaiting() {
  return ZVPhotoFilterManager::sharedInstance()->filterStatus() ==
         ZVPhotoFilterManager::Status::waiting;
}

bool lacksWifi() {
  return !CloudSettingManager::sharedManager()->autoBackupAllNet() && !CloudNetworkUtils::isWifi();
}

QString waitingText() {
  if (lacksWifi()) return "等待WiFi...";
  return CloudNetworkUtils::isNetworkEnable() ? "等待中..." : "等待网络...";
}

void describeWaiting(RowContent& row) {
  row.button = Button::pause;
  if (backup().getStatus() == Status::finished) row.button = Button::none;  // nothing to pause
  if (!ZVAlbumsManager::albumLibraryAccessible()) {
    row.detail = "没有访问照片的权限";
    row.detailColor = colors::error;
  } else if (isFilterWaiting()) {
    row.detail = "正在等待扫描";
  } else if (const platform::Error error = backup().backupError()) {
    row.detail = error.text;
    row.detailColor = colors::error;
  } else {
    row.detail = waitingText();
  }
}

void describeBackingUp(RowContent& row) {
  row.button = Button::pause;
  const auto task = backup().backupingTaskInfo();
  if (task && task->status() == ZVTaskStatus::preparing) {
    row.detail =
        QString("准备中 %1%").arg(static_cast<int>((task->compressProgress() + 0.005) * 100));
    return;
  }
  row.progress = task ? task->progress() : 0;
  row.detail = "准备中";
  if (!task || task->status() != ZVTaskStatus::running) return;
  row.detail = "正在备份";
  // Small photos go by before there is anything to measure.
  const auto speed = static_cast<int64_t>(task->speed());
  if (speed > 0) row.detail += ' ' + formatFileSize(speed) + "/s";
  row.exSpeed = task->exSpeedInfo();
}

void describeFinished(RowContent& row) {
  const qsizetype failed = backup().failedAssetItems().size();
  row.detailColor = failed > 0 ? colors::error : kSuccessColor;
  if (failed > 0) {
    row.button = Button::play;
    row.detail = QString("成功%1个, 失败%2个").arg(backup().successAssetItems().size()).arg(failed);
  } else if (const QDateTime date = backup().backupDate(); date.isValid()) {
    row.detail = "成功时间 " + platform::DateFormat::of("MM/dd HH:mm")->text(date);
  }
}

}  // namespace

RowContent rowOf(const ZVTaskInfo& task) {
  const ZVTaskStatus status = task.status();
  return {
      .name = task.fileName(),
      .detail = task.showInfo(),
      .detailColor = status == ZVTaskStatus::failed ? colors::error : colors::detail,
      .prefixIcon = task.iconName(),
      .exSpeed = task.exSpeedInfo(),
      .button = buttonFor(status),
      .progress = status == ZVTaskStatus::running ? std::optional(task.progress()) : std::nullopt};
}

RowContent rowOf(const ZVBackupAssetItem& item) {
  RowContent row{.name = item.assetInfo() ? item.assetInfo()->filename() : QString()};
  if (row.name.isNull()) row.name = item.fileName();
  switch (item.state()) {
    case ZVBackupItemState::queued:
      row.detail = waitingText();
      break;
    case ZVBackupItemState::uploading:
      if (lacksWifi() && CloudNetworkUtils::is3G()) {
        row.detail = "等待WiFi...";
      } else if (const auto task = backup().backupingTaskInfo()) {
        row.detail = task->showInfo();
      }
      break;
    case ZVBackupItemState::backedUp:
      row.detail = "上传到：" + (item.dirPath().isNull() ? "照片" : item.dirPath());
      break;
    case ZVBackupItemState::failed:
      row.detail = ZelvarErrorMessage::errorMessgeForCode(item.errorCode());
      if (row.detail.isEmpty()) row.detail = QString("(%1)上传失败").arg(item.errorCode());
      row.detailColor = colors::error;
      row.button = Button::play;
      break;
  }
  return row;
}

bool isBackupComplete() {
  return backup().getStatus() == Status::finished && !isFilterWaiting();
}

RowContent backupSummaryRow() {
  RowContent row{.name = "自动备份", .detailColor = colors::faint};
  if (const qsizetype left = backup().backupAssetItems().size()) {
    row.name += QString("(剩余%1个)").arg(left);
  } else if (const size_t filtered = FilteredCounts::current().total()) {
    row.nameSuffix = QString("(过滤了%1张照片)").arg(filtered);
  }
  const Status status = backup().getStatus();
  if (!ZVAlbumBackupManager::enableAutoBackup()) {
    row.detail = "未开启自动备份";
  } else if (status == Status::backingUp) {
    describeBackingUp(row);
  } else if (status == Status::paused) {
    row.detail = "已暂停";
    row.button = Button::play;
  } else if (isBackupComplete()) {
    describeFinished(row);
  } else if (status != Status::off) {
    describeWaiting(row);
  }
  return row;
}

FilteredCounts FilteredCounts::current() {
  if (!CloudSettingManager::sharedManager()->intelligentFilter()) return {};
  const auto result = ZVPhotoFilterManager::sharedInstance()->result();
  return {result->screenshotAssetInfos.size(), result->lowQualityAssetInfos.size()};
}

ZVAssetInfoPtr onPhone(const ZVAssetInfoPtr& asset) {
  const auto library = platform::photos::PhotoLibrary::shared()->snapshot();
  const bool isThere = asset && library->assetWithIdentifier(asset->localID()) && asset->phasset();
  return isThere ? asset : nullptr;
}

}  // namespace transfers
