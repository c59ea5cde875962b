#include "app/services/tasks/records/ZVDownloadTaskInfo.h"

#include "app/common/text/ShortTexts.h"
#include "sdk/cloud/model/ModelTable.h"

const platform::RecordTable& ZVDownloadTaskInfo::fields() {
  return cloud::tableOf<Self>();
}

ZVDownloadTaskInfo::ZVDownloadTaskInfo(ZelvarFilePtr file, int32_t flags) {
  if (file) setFileSize(file->size());
  setFile(std::move(file));
  setDownloadFlag(flags);
}

QString ZVDownloadTaskInfo::fileName() const {
  const ZelvarFilePtr held = file();
  return held ? held->name() : QString();
}

void ZVDownloadTaskInfo::setForceTransfer(bool force) {
  setDownloadFlag(force ? downloadFlag() | allowCellular : downloadFlag() & ~allowCellular);
}

QString ZVDownloadTaskInfo::showInfo() const {
  switch (status()) {
    case ZVTaskStatus::waiting:
      return waitingInfo();
    case ZVTaskStatus::running: {
      const auto now = static_cast<int64_t>(weightSpeed());
      return now > 0 ? QString("正在下载 %1/s").arg(formatFileSize(now)) : "正在下载";
    }
    case ZVTaskStatus::paused:
      return "已暂停";
    case ZVTaskStatus::failed:
      return failureInfo("下载");
    case ZVTaskStatus::finished:
      return "下载到：本地";
    case ZVTaskStatus::succeeded:
      return "下载成功";
    default:
      return {};
  }
}

ZVTaskInfoPtr ZVDownloadTaskInfo::copy() const {
  const auto twin = std::static_pointer_cast<ZVDownloadTaskInfo>(ZVTaskInfo::copy());
  twin->setDownloadType(downloadType());
  return twin;
}
