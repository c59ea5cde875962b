#include "sdk/webnet/core/device/GaskBrowserInfo.h"

#include "platform/foundation/UserDefaults.h"
#include "sdk/webnet/core/device/RXFileUtils.h"
#include "sdk/webnet/core/device/RXInfo.h"

namespace webnet {
namespace {

const QString kBrowserInfoFile = QStringLiteral("GaskData/GaskBrowserInfo");
/// A copy that outlives the caches folder.
const QString kGuidKey = QStringLiteral("GUID_UserDefaultKey");
const QByteArray kNoGuid(GaskBrowserInfo::kGuidSize, '0');

bool isValid(const QByteArray& guid) {
  return guid.front() != 0 && guid != kNoGuid;
}

QByteArray hexOf(const QByteArray& guid) {
  return isValid(guid) ? guid.toHex() : kNoGuid + kNoGuid;
}

}  // namespace

GaskBrowserInfo::GaskBrowserInfo() {
  const QVariantMap stored = RXFileUtils::load(kBrowserInfoFile).toMap();
  listVersion_ = {stored["timestamp"].toLongLong(), stored["contentMd5"].toString()};
  guid_ = stored["GUID"].toByteArray();
  if (guid_.size() != kGuidSize) {
    guid_ = platform::UserDefaults::standard()->value(kGuidKey).toByteArray();
  }
  if (guid_.size() != kGuidSize) guid_ = kNoGuid;
  headerGuid_ = guid_;
}

QByteArray GaskBrowserInfo::guidData() const {
  const std::lock_guard lock(mutex_);
  return guid_;
}

bool GaskBrowserInfo::isGuidValid() const {
  return isValid(guidData());
}

QByteArray GaskBrowserInfo::hexGuidString() const {
  return hexOf(guidData());
}

QByteArray GaskBrowserInfo::getQGuid() const {
  const std::lock_guard lock(mutex_);
  return hexOf(headerGuid_);
}

void GaskBrowserInfo::setGuid(const QByteArray& guid) {
  if (guid.size() != kGuidSize) return;
  const std::lock_guard lock(mutex_);
  guid_ = guid;
  if (!isValid(headerGuid_)) headerGuid_ = guid;
}

GaskBrowserInfo::ListVersion GaskBrowserInfo::listVersion() const {
  const std::lock_guard lock(mutex_);
  return listVersion_;
}

void GaskBrowserInfo::setListVersion(const ListVersion& version) {
  const std::lock_guard lock(mutex_);
  listVersion_.timestamp = version.timestamp;
  if (!version.contentMd5.isEmpty()) listVersion_.contentMd5 = version.contentMd5;
}

void GaskBrowserInfo::saveToFile() {
  serialQueue_.async([guid = guidData(), version = listVersion()] {
    QVariantMap stored{{"UUID", RXInfo::getDeviceIdSafety()},
                       {"timestamp", qlonglong{version.timestamp}},
                       {"contentMd5", version.contentMd5}};
    if (isValid(guid)) {
      stored["GUID"] = guid;
      platform::UserDefaults::standard()->set(kGuidKey, guid);
    }
    RXFileUtils::save(stored, kBrowserInfoFile);
  });
}

}  // namespace webnet
