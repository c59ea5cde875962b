#include "app/services/local/ZVAssetInfo.h"

#include "app/common/LogModules.h"
#include "app/common/files/CloudDiskFileHandle.h"
#include "base/Wait.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/photos/PhotoLibrary.h"

using base::LogLevel;
using platform::logDebug;
using platform::logError;
using platform::logInfo;
using platform::photos::Asset;
using platform::photos::AssetPtr;
using platform::photos::PhotoLibrary;

namespace {

const QString kUploadMarker = QStringLiteral("PhassetID://");
constexpr int64_t kLowQualityPixels = 70'000;
constexpr base::Millis kVideoRetryDelay{10'000};

}  // namespace

ZVAssetInfoPtr ZVAssetInfo::assetInfoWithPHAsset(AssetPtr asset) {
  auto info = std::make_shared<ZVAssetInfo>();
  info->localID_ = asset->localIdentifier;
  info->asset_ = std::move(asset);
  return info;
}

ZVAssetInfoPtr ZVAssetInfo::assetInfoWithPHAssetId(const QString& localID) {
  if (localID.isEmpty()) return nullptr;
  AssetPtr asset = PhotoLibrary::shared()->snapshot()->assetWithIdentifier(localID);
  return asset ? assetInfoWithPHAsset(std::move(asset)) : nullptr;
}

void ZVAssetInfo::reloadPHAssetInfoWithPHAsset(AssetPtr asset) {
  std::lock_guard lock(mutex_);
  if (asset_ && asset_->changedNs != asset->changedNs) sha_.clear();
  asset_ = std::move(asset);
  source_.size = -1;
}

QString ZVAssetInfo::contentID() const {
  const std::lock_guard lock(mutex_);
  return currentContentID();
}

QString ZVAssetInfo::currentContentID() const {
  const bool isRewritten = asset_ && asset_->isRewritten;
  return isRewritten ? localID_ + '@' + QString::number(asset_->changedNs) : localID_;
}

AssetPtr ZVAssetInfo::phasset() const {
  {
    std::lock_guard lock(mutex_);
    if (asset_) return asset_;
  }
  if (localID_.isEmpty()) {
    logInfo(kModuleAlbumManager, "关键属性为空了,localID 和 phasset不能同时为空");
    return nullptr;
  }
  const AssetPtr found = PhotoLibrary::shared()->snapshot()->assetWithIdentifier(localID_);
  if (!found) logInfo(kModuleAlbumManager, "关键属性为空了，" + localID_);
  std::lock_guard lock(mutex_);
  if (!asset_) asset_ = found;
  return asset_;
}

AssetPtr ZVAssetInfo::heldAsset() const {
  static const AssetPtr empty = std::make_shared<const Asset>();
  std::lock_guard lock(mutex_);
  return asset_ ? asset_ : empty;
}

bool ZVAssetInfo::isScreenshot() const {
  return type() == Type::image && heldAsset()->mediaSubtypes == Asset::kSubtypeScreenshot;
}

QString ZVAssetInfo::filename() const {
  const AssetPtr asset = phasset();
  return asset ? asset->filename() : QString();
}

bool ZVAssetInfo::isLowQuality() const {
  const AssetPtr asset = phasset();
  // A format that we cannot measure may well be a large photo: the backup must not leave it out.
  if (!asset || asset->pixelSize.isEmpty()) return false;
  return int64_t{asset->pixelSize.width()} * asset->pixelSize.height() < kLowQualityPixels;
}

platform::Url ZVAssetInfo::url() const {
  Source known = source();
  if (known.path.isNull()) known = querySource();
  return known.path.isNull() ? platform::Url() : platform::Url::fromFile(known.path);
}

bool ZVAssetInfo::iCloudOptimizedPhoto() const {
  std::lock_guard lock(mutex_);
  return source_.isInCloud;
}

void ZVAssetInfo::refreshAssetInfo() const {
  querySource();
}

ZVAssetInfo::Source ZVAssetInfo::source() const {
  {
    std::lock_guard lock(mutex_);
    if (source_.size >= 0) return source_;
  }
  return querySource();
}

ZVAssetInfo::Source ZVAssetInfo::querySource() const {
  const AssetPtr asset = phasset();
  if (!asset) {
    logError(kModuleAlbumManager, "关键PHAsset为空:" + localID_);
    return {};
  }
  const auto answer = PhotoLibrary::shared()->source(*asset);
  Source found{answer.path, answer.size, answer.path.isNull()};
  if (found.isInCloud && asset->mediaType == Type::video) {
    logError(kModuleAsset, QString("getPHAssetVideoInfo error! iCloudOptimizedPhoto:%1 asset%2")
                               .arg(int{answer.isInCloud})
                               .arg(localID_));
  } else if (found.isInCloud) {
    found.size = -1;
    if (!answer.isInCloud) logDebug(kModuleAlbumManager, "iOS8上获取照片关键信息失败:" + localID_);
  }
  found.fastFilterString = QString::number(asset->creationDate.toMSecsSinceEpoch() / 1000) + '+' +
                           QString::number(found.size);
  std::lock_guard lock(mutex_);
  return source_ = found;
}

QByteArray ZVAssetInfo::sha() const {
  std::lock_guard lock(mutex_);
  return sha_;
}

bool ZVAssetInfo::calculateSha() {
  const AssetPtr asset = phasset();
  if (!asset) return false;
  const bool isVideo = asset->mediaType == Type::video;
  const auto path = [&] { return PhotoLibrary::shared()->source(*asset, !isVideo).path; };
  auto file = CloudDiskFileHandle::fileHandleForReadingAtPath(path());
  if (!file && isVideo) {
    base::pause(kVideoRetryDelay);
    file = CloudDiskFileHandle::fileHandleForReadingAtPath(path());
  }
  if (!file) {
    logError(kModuleAlbumManager, QString("assetinfo calculateSha error, name:%1, url:%2, size:%3")
                                      .arg(filename(), url().text(), QString::number(size())));
    return false;
  }
  QByteArray digest;
  if (!file->calculateMD5(nullptr, &digest) || path().isNull()) return false;
  refreshAssetInfo();
  const std::lock_guard lock(mutex_);
  // What is read now may not be what was read.
  if (asset_ && asset_->changedNs != asset->changedNs) return false;
  sha_ = digest;
  return true;
}

bool ZVAssetInfo::setSha(const QByteArray& sha, const QString& contentID) {
  const std::lock_guard lock(mutex_);
  if (currentContentID() != contentID) return false;
  sha_ = sha;
  return true;
}

ui::Image ZVAssetInfo::image(QSize pixels, bool fill) const {
  const AssetPtr asset = phasset();
  const ui::Image image(asset ? PhotoLibrary::shared()->image(*asset, {pixels, fill}) : QImage());
  if (!image) {
    logDebug(kModuleAlbumManager, QString("imageFromAssetWithSize error %1, size:{%2, %3}")
                                      .arg(localID_)
                                      .arg(pixels.width())
                                      .arg(pixels.height()));
  }
  return image;
}

QByteArray ZVAssetInfo::rawData() const {
  const AssetPtr asset = phasset();
  const QString path = asset ? PhotoLibrary::shared()->source(*asset, true).path : QString();
  const auto bytes = path.isNull() ? std::nullopt : platform::files::read(path);
  if (!bytes) logDebug(kModuleAlbumManager, "rawData error " + localID_);
  return bytes.value_or(QByteArray());
}

ZVAssetInfo::ImageRequest ZVAssetInfo::requestImageForZVAssetType(ZVThubmType type,
                                                                  ImageHandler handler) const {
  return requestImage(sizeWithZVThubmType(type), type != ZVThubmType::screen, std::move(handler));
}

ZVAssetInfo::ImageRequest ZVAssetInfo::requestImageForSize(QSize pixels,
                                                           ImageHandler handler) const {
  return requestImage(pixels, true, std::move(handler));
}

ZVAssetInfo::ImageRequest ZVAssetInfo::requestImage(QSize pixels, bool fill,
                                                    ImageHandler handler) const {
  return PhotoLibrary::shared()->requestImage(
      localID_, {pixels, fill},
      [handler = std::move(handler)](const QImage& image) { handler(ui::Image(image)); });
}

QSize ZVAssetInfo::sizeWithZVThubmType(ZVThubmType type) {
  if (type == ZVThubmType::small) return {128, 128};
  if (type == ZVThubmType::middle) return {256, 256};
  const auto device = platform::DeviceFacts::current();
  return QSize(device.screenWidth, device.screenHeight) * device.screenScale;
}

QString ZVAssetInfo::photoUploadIdentifier() const {
  return kUploadMarker + localID_;
}

bool ZVAssetInfo::isPhotoUploadIdentifier(const QString& text) {
  return text.contains(kUploadMarker);
}

QString ZVAssetInfo::phassetIdWithPhotoUploadId(const QString& text) {
  return text.section(kUploadMarker, -1);
}

QString ZVAssetInfo::description() const {
  const QString name = filename();
  const auto place = location();
  return QString("ZVAssetInfo: 0x%1\n{Name: %2\nURL: %3\ntakenDate: %4\nSize: %5\n")
             .arg(QString::number(reinterpret_cast<quintptr>(this), 16), name, url().text(),
                  takenDate().toString(Qt::ISODate), QString::number(size())) +
         QString("location: %1\nlocalId: %2\nvideoDuration: %3\niCloud: %4\ntype: %5\n}\n\n")
             .arg(place ? QString("%1,%2").arg(place->latitude).arg(place->longitude) : QString(),
                  localID_, QString::number(videoDuration(), 'f'),
                  iCloudOptimizedPhoto() ? "YES" : "NO", QString::number(static_cast<int>(type())));
}

const platform::RecordTable& ZVAssetInfo::fields() {
  static const auto table = platform::RecordTable::of<ZVAssetInfo>(
      "ZVAssetInfo", nullptr, {platform::field<&ZVAssetInfo::localID_>("self.localID")});
  return table;
}
