#include "samples/Photo.h"

#include <gtest/gtest.h>
#include <libexif/exif-data.h>

#include <map>
#include <set>

namespace samples {
namespace {

std::string exifValue(const std::string& jpeg, ExifIfd directory, int tag) {
  const std::unique_ptr<ExifData, decltype(&exif_data_unref)> data(
      exif_data_new_from_data(reinterpret_cast<const unsigned char*>(jpeg.data()), jpeg.size()),
      exif_data_unref);
  ExifEntry* const entry = exif_content_get_entry(data->ifd[directory], static_cast<ExifTag>(tag));
  char text[100];
  return entry ? exif_entry_get_value(entry, text, sizeof text) : "missing";
}

TEST(SamplePhoto, AnotherReaderFindsItsDateAndPlace) {
  const QDateTime taken({2026, 8, 3}, {6, 7, 8}, Qt::OffsetFromUTC, 8 * 3600);
  const std::string jpeg = Photo{7, {64, 48}, taken, Place{-33.857, 151.215}}.jpeg();
  EXPECT_EQ(QImage::fromData(QByteArray::fromStdString(jpeg)).size(), QSize(64, 48));
  EXPECT_EQ(exifValue(jpeg, EXIF_IFD_EXIF, EXIF_TAG_DATE_TIME_ORIGINAL), "2026:08:03 06:07:08");
  EXPECT_EQ(exifValue(jpeg, EXIF_IFD_GPS, EXIF_TAG_GPS_LATITUDE_REF), "S");
  EXPECT_EQ(exifValue(jpeg, EXIF_IFD_GPS, EXIF_TAG_GPS_LATITUDE), "33, 51, 25.20");
  EXPECT_EQ(exifValue(jpeg, EXIF_IFD_GPS, EXIF_TAG_GPS_LONGITUDE), "151, 12, 54.00");
}

/// The cloud keeps equal content once, and a backup skips it.
TEST(SamplePhoto, NoTwoAreTheSameAndEachIsReproducible) {
  std::set<std::string> files;
  for (int number = 0; number < 200; ++number) files.insert(Photo{number, {40, 30}}.jpeg());
  EXPECT_EQ(files.size(), 200u);
  EXPECT_TRUE(files.contains(Photo{17, {40, 30}}.jpeg()));
}

/// Also just after midnight, when most of the last hour belongs to yesterday.
TEST(SamplePhoto, AnOutingLiesWithinOneDay) {
  constexpr size_t kPerOuting = 7;
  for (const QTime& time :
       {QTime(0, 0), QTime(0, 16), QTime(1, 9, 59), QTime(1, 10), QTime(23, 59)}) {
    const QDateTime now({2027, 1, 1}, time, Qt::OffsetFromUTC, 8 * 3600);
    const std::vector<Photo> roll = cameraRoll(3 * kPerOuting, now.toUTC());
    std::map<QDate, size_t> days;
    for (const Photo& photo : roll) ++days[photo.taken.date()];
    EXPECT_EQ(days.size(), 3u) << time.toString().toStdString();
    for (const auto& [day, count] : days) EXPECT_EQ(count, kPerOuting);
    EXPECT_LT(roll.back().taken, now);
  }
}

}  // namespace
}  // namespace samples
