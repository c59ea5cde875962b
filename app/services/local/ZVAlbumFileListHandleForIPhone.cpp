#include "app/services/local/ZVAlbumFileListHandleForIPhone.h"

#include <limits>

#include "app/common/text/CloudDateFormatUtils.h"

namespace {

constexpr int64_t kNoDate = std::numeric_limits<int64_t>::min();

/// With its date at hand, so that sorting takes no record's lock.
struct DatedAsset {
  int64_t ms;
  const ZVAssetInfoPtr* asset;
};

}  // namespace

ZVAlbumFileListHandleForIPhone::Days ZVAlbumFileListHandleForIPhone::fileList() const {
  return fileListWithCondition([this](const ZVAssetInfo& asset) {
    return filterType_ == ZVAssetFilterType::both ||
           static_cast<int>(asset.type()) == static_cast<int>(filterType_);
  });
}

ZVAlbumFileListHandleForIPhone::Days ZVAlbumFileListHandleForIPhone::fileListWithCondition(
    const std::function<bool(const ZVAssetInfo&)>& condition) const {
  std::vector<DatedAsset> sorted;
  for (const ZVAssetInfoPtr& asset : assetInfos_) {
    if (!condition(*asset)) continue;
    const QDateTime date = asset->takenDate();
    sorted.push_back({date.isValid() ? date.toMSecsSinceEpoch() : kNoDate, &asset});
  }
  std::ranges::stable_sort(sorted, std::greater(), &DatedAsset::ms);

  const auto format = CloudDateFormatUtils::getDateFormatter("yyyy年MM月dd日");
  const QString thisYear = CloudDateFormatUtils::getDateString(platform::now(), "yyyy年");
  Days days;
  int64_t dayStartMs = std::numeric_limits<int64_t>::max();
  for (const auto& [ms, asset] : sorted) {
    if (ms < dayStartMs) {
      const QDateTime date = (*asset)->takenDate();
      const QString text = format->text(date);
      dayStartMs =
          text.isEmpty() ? kNoDate + 1 : CloudDateFormatUtils::todayDate(date).toMSecsSinceEpoch();
      days.titles << (text.isEmpty() ? " "
                                     : text.mid(text.startsWith(thisYear) ? thisYear.size() : 0));
      days.sections.emplace_back();
    }
    days.sections.back().push_back(*asset);
  }
  return days;
}
