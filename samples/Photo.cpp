#include "samples/Photo.h"

#include <QBuffer>
#include <QFile>

#include "base/Files.h"
#include "samples/Exif.h"
#include "samples/Motifs.h"

namespace samples {
namespace {

constexpr int kChinaOffset = 8 * 3600;
constexpr int kFirstRollNumber = 5001;

struct Trip {
  const char* name;
  int year;
  int month;
  Place place;
};

constexpr Trip kTrips[] = {
    {"春节", 2024, 2, {39.908, 116.397}},     {"西湖", 2024, 4, {30.246, 120.144}},
    {"香港周末", 2024, 9, {22.293, 114.172}}, {"外滩", 2025, 1, {31.240, 121.490}},
    {"成都", 2025, 5, {30.670, 104.055}},     {"巴黎", 2025, 7, {48.858, 2.294}},
    {"柏林", 2025, 8, {52.516, 13.378}},      {"东京", 2026, 3, {35.715, 139.797}},
    {"悉尼", 2026, 8, {-33.857, 151.215}},    {"家里", 2026, 12, {39.999, 116.275}},
};

Photo photoOf(const Trip& trip, int number, const QDateTime& taken) {
  const bool isUpright = number % 5 == 0;
  return {number, isUpright ? QSize(900, 1200) : QSize(1200, 900), taken,
          Place{trip.place.latitude + 0.002 * (number % 5),
                trip.place.longitude + 0.002 * (number % 7)},
          trip.name};
}

}  // namespace

std::string Photo::fileName() const {
  return "IMG_" + std::to_string(number) + ".JPG";
}

QImage Photo::image() const {
  return paintMotif(number, size);
}

std::string Photo::jpeg() const {
  QByteArray bytes;
  QBuffer buffer(&bytes);
  if (!buffer.open(QIODevice::WriteOnly) || !image().save(&buffer, "JPG", 82)) return {};
  constexpr size_t kAfterStartMarker = 2;
  return bytes.toStdString().insert(kAfterStartMarker, exifSegment(taken, place));
}

std::vector<Photo> trips(int photosPerTrip, int firstNumber) {
  std::vector<Photo> photos;
  int number = firstNumber;
  for (const Trip& trip : kTrips) {
    const QDateTime morning({trip.year, trip.month, 1}, {9, 0}, Qt::OffsetFromUTC, kChinaOffset);
    for (int each = 0; each < photosPerTrip; ++each) {
      photos.push_back(photoOf(trip, number++, morning.addDays(each / 8).addSecs(each % 8 * 4111)));
    }
  }
  return photos;
}

std::vector<Photo> cameraRoll(int count, const QDateTime& now) {
  constexpr int kPerOuting = 7;
  constexpr int kBetweenPhotos = 600;
  constexpr int kOuting = kPerOuting * kBetweenPhotos;
  // An outing lies within one day of the cloud: soon after midnight the last one was yesterday.
  const QDateTime inChina = now.toOffsetFromUtc(kChinaOffset);
  const bool isEarly = inChina.time() < QTime(0, 0).addSecs(kOuting);
  const QDateTime end = isEarly ? inChina.addSecs(-kOuting) : inChina;
  std::vector<Photo> photos;
  for (int each = 0; each < count; ++each) {
    const int age = count - 1 - each;
    const int outing = age / kPerOuting;
    const Trip& trip = kTrips[std::size(kTrips) - 1 - outing % std::size(kTrips)];
    const QDateTime taken =
        end.addDays(-3 * outing).addSecs(-kBetweenPhotos * (1 + age % kPerOuting));
    photos.push_back(photoOf(trip, kFirstRollNumber + each, taken));
  }
  return photos;
}

bool saveInto(const std::filesystem::path& folder, const std::vector<Photo>& photos) {
  return std::ranges::all_of(photos, [&](const Photo& photo) {
    if (!base::replaceFile(folder / photo.fileName(), photo.jpeg())) return false;
    // As a camera leaves it: the picker groups by the file's date.
    QFile file(folder / photo.fileName());
    return !photo.taken.isValid() || (file.open(QIODevice::ReadOnly) &&
                                      file.setFileTime(photo.taken, QFile::FileModificationTime));
  });
}

}  // namespace samples
