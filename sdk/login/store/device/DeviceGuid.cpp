#include "sdk/login/store/device/DeviceGuid.h"

#include "platform/foundation/Pasteboard.h"
#include "sdk/login/wire/Primitives.h"

namespace {

constexpr qsizetype kGuidSize = 16;
constexpr qsizetype kMostListed = 8;
constexpr uint8_t kIdentifierChanged = 8;
const QString kGuidKey = QStringLiteral("GUID");
const QString kIdentifierKey = QStringLiteral("DEVID");
const QString kGuidListName = QStringLiteral("com.marvane.authex.guidlist");
const QString kGuidListType = QStringLiteral("com.marvane.authex.guidlist.data");

/// The oldest first; none when the list is damaged.
std::optional<QByteArrayList> readGuidArrayFromPasteBoard() {
  const QByteArray bytes = platform::Pasteboard(kGuidListName).data(kGuidListType);
  if (bytes.size() % kGuidSize != 0) return std::nullopt;
  QByteArrayList guids;
  for (qsizetype at = 0; at < bytes.size(); at += kGuidSize) guids << bytes.mid(at, kGuidSize);
  return guids;
}

void writeGuidToPasteBoard(const QByteArray& guid) {
  const auto listed = readGuidArrayFromPasteBoard();
  if (!listed || listed->size() >= kMostListed || listed->contains(guid)) return;
  platform::Pasteboard(kGuidListName).setData(kGuidListType, listed->join() + guid);
}

}  // namespace

DeviceGuid::DeviceGuid(const LoginDevice& device, AuthexConfig& config, ReadFailures& failures)
    : config_(config) {
  flags_.cIsNew = config.isNew();
  genGuid(device, failures);
  checkDevice(device);
}

void DeviceGuid::genGuid(const LoginDevice& device, ReadFailures& failures) {
  if (const auto stored = config_.configObjectForKey(kGuidKey).toByteArray();
      stored.size() == kGuidSize) {
    guid_ = stored;
    flags_.cGUIDSrc = Source::config;
  } else {
    if (!config_.isNew()) failures |= ReadFailure::guidInConfig;
    const auto listed = readGuidArrayFromPasteBoard();
    if (!listed) failures |= ReadFailure::guidList;
    if (listed && !listed->isEmpty()) {
      guid_ = listed->front();
      flags_.cGUIDSrc = Source::pasteboard;
    }
  }

  flags_.cIsGetGuid = !device.identifier.isEmpty();
  const QByteArray computed = flags_.cIsGetGuid ? AuthexMd5HashBuffer(device.identifier.toUtf8())
                                                : AuthexRandStr(kGuidSize);
  flags_.cIsDiff = computed != guid_;
  if (guid_.isEmpty()) {
    guid_ = computed;
    const Source kind = device.identifierIsMac ? Source::macAddress : Source::vendor;
    flags_.cGUIDSrc = flags_.cIsGetGuid ? kind : Source::random;
  }
  config_.setConfigObject(guid_, kGuidKey);
  writeGuidToPasteBoard(guid_);
}

void DeviceGuid::checkDevice(const LoginDevice& device) {
  const QByteArray digest = AuthexMd5HashBuffer(device.identifier.toUtf8());
  const QByteArray stored = config_.configObjectForKey(kIdentifierKey).toByteArray();
  if (!stored.isEmpty() && stored != digest) flags_.cDevChgFlag = kIdentifierChanged;
  config_.setConfigObject(digest, kIdentifierKey);
}

QByteArray DeviceGuid::guid() const {
  const std::lock_guard lock(mutex_);
  return guid_;
}

bool DeviceGuid::replace(const QByteArray& guid) {
  if (guid.size() != kGuidSize) return false;
  {
    const std::lock_guard lock(mutex_);
    guid_ = guid;
  }
  return config_.setConfigObject(guid, kGuidKey);
}
