#include "app/services/account/reports/ZVUserOperateNotifyUtils.h"

#include "app/common/LogModules.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

constexpr qsizetype kMostFiles = 200;

}  // namespace

void ZVUserOperateNotifyUtils::notifyOperateWithFiles(const ZelvarItemList& items, int opType) {
  ZelvarFileList files;
  for (auto item = items.crbegin(); item != items.crend() && files.size() < kMostFiles; ++item) {
    const auto file = std::dynamic_pointer_cast<ZelvarFile>(*item);
    if (file && fileInfoOK(*file)) files << file;
  }
  if (files.isEmpty()) return;
  base::shared<ZelvarSDK>()->notifyUserOperate(opType, files, [files](const auto& error) {
    if (!error) return;
    QStringList ids;
    for (const ZelvarFilePtr& file : files) ids << file->fid();
    platform::logError(
        kModuleView, "files " + ids.join(',') +
                         " upload user preview operation fail error:" + platform::describe(error));
  });
}

bool ZVUserOperateNotifyUtils::fileInfoOK(const ZelvarFile& file) {
  return !file.pdirkey().isNull() && !file.fid().isNull() && !file.name().isNull() &&
         !file.isShare();
}
