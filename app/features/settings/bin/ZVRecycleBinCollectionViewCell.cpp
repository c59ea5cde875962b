#include "app/features/settings/bin/ZVRecycleBinCollectionViewCell.h"

#include "app/common/files/ZVFileUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/views/Colors.h"
#include "platform/foundation/text/Dates.h"
#include "platform/ui/view/Label.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

constexpr int64_t kHourMs = 3'600'000;
constexpr int64_t kDayMs = 24 * kHourMs;
constexpr int64_t kUrgentMs = 7 * kDayMs;
constexpr int kThumbSize = 128;

/// Empty for a file without a thumbnail.
QString thumbnailUrl(const ZelvarFile& file) {
  const QString url = file.thumbUrl();
  if (url.isEmpty()) return {};
  if (isVideoFile(file)) return url + "/128";
  return isImageFile(file) ? url + (url.contains('?') ? '&' : '?') + "size=128*128" : QString();
}

}  // namespace

auto ZVRecycleBinCollectionViewCell::detailFor(BinOrder order, int64_t ttl, int64_t dtime,
                                               int64_t now) -> Detail {
  const int64_t left = ttl > now ? ttl - now : 1;
  const auto begun = [left](int64_t unit) { return (left - 1) / unit + 1; };
  const bool isUrgent = left < kUrgentMs;
  if (order == BinOrder::deletionTime) {
    const auto format = platform::DateFormat::of("yyyy/MM/dd HH:mm");
    return {format->text(QDateTime::fromSecsSinceEpoch(dtime / 1000)), isUrgent};
  }
  if (begun(kDayMs) < 2) return {QString("%1小时后自动删除").arg(begun(kHourMs)), isUrgent};
  return {QString("%1天后自动删除").arg(begun(kDayMs)), isUrgent};
}

/// The service deletes by its own clock. By a phone's that is wrong, all would seem to go at once.
void ZVRecycleBinCollectionViewCell::showTime(BinOrder order) {
  const int64_t now = ZVUserManager::sharedInstance()->serverTime();
  const auto show = [&](const auto& item) {
    if (!item) return;
    const Detail detail = detailFor(order, static_cast<int64_t>(item->ttlInMs()),
                                    static_cast<int64_t>(item->dtimeInMs()), now);
    detailTextLabel()->setText(detail.text);
    detailTextLabel()->setTextColor(detail.isUrgent ? QColor(Qt::red) : colors::detail);
  };
  show(currentCellItem().as<ZelvarRecycleDir>());
  show(currentCellItem().as<ZelvarRecycleFile>());
}

void ZVRecycleBinCollectionViewCell::reloadThumbImageView() {
  ZVThumbImageView& view = *imageView();
  view.cleran();
  const auto file = currentCellItem().as<ZelvarFile>();
  if (!file) return ZVBaseListCollectionViewCell::reloadThumbImageView();
  view.loadingImage = view.failureImage = ZVFileUtils::getFileIcon(file->name(), sizeMode());
  const QString url = thumbnailUrl(*file);
  if (url.isEmpty()) return view.setImage(view.loadingImage);
  view.setRequest(
      TZImageRequest::requestWithUrl(url, cacheKeyForUrlString(*file, url, kThumbSize)));
}
