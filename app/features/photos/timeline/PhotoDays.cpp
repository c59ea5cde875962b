#include "app/features/photos/timeline/PhotoDays.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "app/common/text/CloudDateFormatUtils.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace photos {
namespace {

constexpr double kNearDegrees = 0.05;  // about five kilometres

/// Where a photo was taken; all empty when it does not tell.
struct Spot {
  QString placeId;
  double longitude = 0;
  double latitude = 0;

  bool hasPosition() const { return longitude != 0 || latitude != 0; }
  bool isNear(const Spot& other) const {
    if (!placeId.isEmpty() || !other.placeId.isEmpty()) return placeId == other.placeId;
    return hasPosition() == other.hasPosition() &&
           std::abs(longitude - other.longitude) < kNearDegrees &&
           std::abs(latitude - other.latitude) < kNearDegrees;
  }
};

Spot spotOf(const ZelvarFile& file) {
  const ZelvarGPSPtr gps = file.gps();
  return gps ? Spot{gps->poi_id(), gps->longitude(), gps->latitude()} : Spot{};
}

struct Dated {
  int64_t time;
  const ZelvarFilePtr* file;
};

/// Midnight, by the same clock as the titles.
int64_t dayStart(int64_t time) {
  return CloudDateFormatUtils::todayDate(QDateTime::fromMSecsSinceEpoch(time, Qt::UTC))
      .toMSecsSinceEpoch();
}

/// Cameras tell whole seconds, so the photos of a burst go by the number in their name. The SDK's
/// lists have no order, and photos must not change places: the id decides last.
std::vector<Dated> newestFirst(const ZelvarFileList& files) {
  std::vector<Dated> dated;
  dated.reserve(files.size());
  for (const ZelvarFilePtr& file : files) dated.push_back({takenAt(*file), &file});
  std::ranges::sort(dated, [](const Dated& a, const Dated& b) {
    if (a.time != b.time) return a.time > b.time;
    const QString first = (*a.file)->name();
    const QString second = (*b.file)->name();
    return first != second ? first > second : (*a.file)->fid() < (*b.file)->fid();
  });
  return dated;
}

}  // namespace

int64_t takenAt(const ZelvarFile& file) {
  const uint64_t taken = file.ttime();
  return static_cast<int64_t>(taken != 0 ? taken : file.mtime());
}

bool isLocated(const ZelvarFile& file) {
  const Spot spot = spotOf(file);
  return spot.hasPosition() || !spot.placeId.isEmpty();
}

ListLoader::Content groupByDayAndPlace(const ZelvarFileList& files) {
  ListLoader::Content content;
  ListSections& sections = content.sections;
  int64_t start = std::numeric_limits<int64_t>::max();
  std::vector<Spot> spotsOfDay;  // those of the last sections
  for (const Dated& photo : newestFirst(files)) {
    if (photo.time < start) {
      start = dayStart(photo.time);
      spotsOfDay.clear();
    }
    const Spot spot = spotOf(**photo.file);
    const auto near =
        std::ranges::find_if(spotsOfDay, [&](const Spot& known) { return known.isNear(spot); });
    if (near != spotsOfDay.end()) {
      (sections.end() - (spotsOfDay.end() - near))->emplace_back(*photo.file);
    } else {
      spotsOfDay.push_back(spot);
      content.headers.emplace_back(titleOf(sections.emplace_back(1, *photo.file)));
    }
  }
  return content;
}

QString titleOf(const ListSection& section) {
  const int64_t time = takenAt(*section.front().as<ZelvarFile>());
  return CloudDateFormatUtils::formatedChineseSortedDate(static_cast<double>(time) / 1000);
}

}  // namespace photos
