#include "app/services/tasks/upload/ZelvarUploadContext.h"

#include "app/common/LogModules.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/text/Strings.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

namespace {

constexpr int64_t kLargestHeldPhoto = 64 << 20;

void tellNetType() {
  const uint64_t type = CloudNetworkUtils::getNetType();
  RESTfulSDK::sharedInstance()->setNetType(type <= 4 ? static_cast<int>(type) : 0);
}

/// Null when the disk fails.
QByteArray readSlice(const base::File& file, uint64_t offset, uint64_t size) {
  const int64_t length = file.size();
  if (length < 0) return {};
  const uint64_t left = static_cast<uint64_t>(length) - std::min<uint64_t>(offset, length);
  QByteArray slice(static_cast<qsizetype>(std::min(size, left)), Qt::Uninitialized);
  const auto count = file.readAt(static_cast<int64_t>(offset), slice.data(), slice.size());
  if (!count) return {};
  slice.truncate(static_cast<qsizetype>(*count));
  return slice;
}

/// Null for an offset beyond the end.
QByteArray cutSlice(const QByteArray& data, uint64_t offset, uint64_t size) {
  const auto length = static_cast<uint64_t>(data.size());
  if (offset > length) return {};
  return data.sliced(static_cast<qsizetype>(offset),
                     static_cast<qsizetype>(std::min(size, length - offset)));
}

}  // namespace

const std::shared_ptr<ZelvarUploadContext>& ZelvarUploadContext::sharedInstance() {
  return base::shared<ZelvarUploadContext>();
}

ZelvarUploadContext::ZelvarUploadContext() {
  observer_.observe(kCloudNetworkStatusChange,
                    [queue = networkQueue_](const auto&) { queue.async(tellNetType); });
}

void ZelvarUploadContext::registerWithEngine() {
  RESTfulSDK::sharedInstance()->registContext(
      ZVFileManager::registContextLocalPath(), ZVUtil::getOSName(), ZVUtil::getOSVersion(),
      ZVUtil::getAppVersion(), ZVUtil::getPUV(), sharedInstance());
}

ZelvarUploadContext::Source ZelvarUploadContext::open(const QString& fileID) {
  QString link = fileID;
  if (ZVAssetInfo::isPhotoUploadIdentifier(fileID)) {
    const auto asset =
        ZVAlbumsManager::sharedInstance()->assetInfoWithPhotoUploadIdentifier(fileID);
    using Type = ZVAssetInfo::Type;
    const Type type = asset ? asset->type() : Type::unknown;
    if (type == Type::image && asset->size() <= kLargestHeldPhoto)
      return {.data = asset->rawData()};
    if (type != Type::image && type != Type::video) return {};
    link = asset->url().text();
  }
  const QString path = encodingFileHandlePath(link);
  if (!platform::files::isFile(path)) return {};
  auto file = platform::files::open(path, base::FileMode::read);
  if (!file) return {};
  return {.file = std::make_shared<const base::File>(std::move(*file))};
}

bool ZelvarUploadContext::openFile(const QString& fileID, int64_t) {
  Source source = open(fileID);
  if (!source) return false;
  const std::lock_guard lock(mutex_);
  Source& stored = cacheDict_[fileID];
  source.retainCount = stored.retainCount + 1;
  std::swap(stored, source);
  return true;
}

bool ZelvarUploadContext::closeFile(const QString& fileID, int64_t) {
  const std::lock_guard lock(mutex_);
  const auto found = cacheDict_.find(fileID);
  if (found != cacheDict_.end() && --found->retainCount == 0) cacheDict_.erase(found);
  return true;
}

ZelvarUploadContext::Source ZelvarUploadContext::sourceOf(const QString& fileID) {
  const std::lock_guard lock(mutex_);
  return cacheDict_.value(fileID);
}

uint64_t ZelvarUploadContext::getFileLength(const QString& fileID, int64_t) {
  const Source source = sourceOf(fileID);
  return std::max<int64_t>(source.file ? source.file->size() : source.data.size(), 0);
}

QByteArray ZelvarUploadContext::getData(const QString& fileID, int64_t, uint64_t offset,
                                        uint64_t sliceSize) {
  const Source source = sourceOf(fileID);
  if (!source) return {};
  const QByteArray slice = source.file ? readSlice(*source.file, offset, sliceSize)
                                       : cutSlice(source.data, offset, sliceSize);
  if (slice.isNull()) {
    platform::logError(
        kModuleUpload,
        QString("exception : %1, fileID:%2, offset:%3, sliceSize:%4, fileHandle:%5")
            .arg(source.file ? "read error" : "out of range", fileID, QString::number(offset),
                 QString::number(sliceSize), source.file ? "file" : "data"));
  }
  return slice;
}

int64_t ZelvarUploadContext::getAPN() {
  return NewQelSdkHelper::sharedInstance()->getQelCarrierType();
}

void ZelvarUploadContext::traceLog(int level, const char* file, const char* function, int line,
                                   const QString& msg) {
  const auto known = static_cast<base::LogLevel>(std::clamp(level, 0, 3));
  if (!base::logs(known)) return;
  // Put together by hand: there are some thirty lines for each file.
  const std::string_view path(file);
  const std::string_view name = path.substr(path.rfind('/') + 1);
  QString text = QString::fromUtf8(name.data(), std::ssize(name));
  text += ':' + QString::number(line) + ' ' + QLatin1String(function) + ' ' + msg;
  platform::log(known, "RESTfulSDK", text);
}
