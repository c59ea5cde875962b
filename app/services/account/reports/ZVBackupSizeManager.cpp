#include "app/services/account/reports/ZVBackupSizeManager.h"

#include <mutex>

#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/CommonSources.h"
#include "base/Process.h"

namespace {

using Defaults = CloudUserDefaultsUtils;

const QString kTotalBackupPhotoSize = QStringLiteral("__kTotalBackupPhotoSize");

struct TotalLock : std::mutex {};

}  // namespace

int64_t ZVBackupSizeManager::uploadImageSize() {
  return Defaults::integerForUserKey(kTotalBackupPhotoSize);
}

void ZVBackupSizeManager::addUploadImageSize(int64_t bytes) {
  addUploadImageSize(bytes, CommonSources::currentUin());
}

void ZVBackupSizeManager::addUploadImageSize(int64_t bytes, int64_t uin) {
  const QString key = Defaults::getUserCfgKey(kTotalBackupPhotoSize, uin);
  const std::lock_guard lock(*base::shared<TotalLock>());
  Defaults::setInteger(Defaults::integerForKey(key) + bytes, key);
}

void ZVBackupSizeManager::cleanUploadImageSize() {
  const std::lock_guard lock(*base::shared<TotalLock>());
  Defaults::setUserInteger(0, kTotalBackupPhotoSize);
}
