#include "samples/Exif.h"

#include <cmath>

#include "base/Bytes.h"

namespace samples {
namespace {

enum Type : uint16_t { kText = 2, kShort = 3, kLong = 4, kRational = 5 };
enum Tag : uint16_t {
  kLatitudeSide = 1,
  kLatitude = 2,
  kLongitudeSide = 3,
  kLongitude = 4,
  kMaker = 0x10F,
  kModel = 0x110,
  kExposureTime = 0x829A,
  kAperture = 0x829D,
  kSensitivity = 0x8827,
  kExifDirectory = 0x8769,
  kGpsDirectory = 0x8825,
  kDateTimeOriginal = 0x9003,
  kOffsetTimeOriginal = 0x9011,
  kFocalLength = 0x920A,
};
constexpr size_t kHeaderSize = 8;

struct Entry {
  Tag tag;
  Type type;
  uint32_t count;
  std::string value;
};

base::ByteWriter writer() {
  return base::ByteWriter(base::ByteOrder::big);
}

Entry text(Tag tag, const QString& value) {
  return {tag, kText, static_cast<uint32_t>(value.size() + 1), value.toStdString() + '\0'};
}

Entry fraction(Tag tag, uint32_t above, uint32_t below) {
  return {tag, kRational, 1, writer().write<uint32_t>(above).write<uint32_t>(below).bytes()};
}

Entry offset(Tag tag, size_t value) {
  return {tag, kLong, 1, writer().write<uint32_t>(value).bytes()};
}

/// Degrees, minutes and hundredths of seconds.
Entry angle(Tag tag, double degrees) {
  const auto total = static_cast<uint32_t>(std::lround(std::abs(degrees) * 360'000));
  auto value = writer();
  for (const uint32_t number : {total / 360'000, 1u, total / 6000 % 60, 1u, total % 6000, 100u}) {
    value.write<uint32_t>(number);
  }
  return {tag, kRational, 3, value.bytes()};
}

/// The table of entries, followed by the values that are too long for it.
std::string directory(const std::vector<Entry>& entries, size_t start) {
  const size_t valuesStart = start + 2 + entries.size() * 12 + 4;
  auto table = writer();
  std::string values;
  table.write<uint16_t>(entries.size());
  for (const Entry& entry : entries) {
    table.write<uint16_t>(entry.tag).write<uint16_t>(entry.type).write<uint32_t>(entry.count);
    if (entry.value.size() <= 4) {
      table.write(entry.value + std::string(4 - entry.value.size(), '\0'));
    } else {
      table.write<uint32_t>(valuesStart + values.size());
      values += entry.value + std::string(entry.value.size() % 2, '\0');
    }
  }
  return table.write<uint32_t>(0).write(values).bytes();
}

}  // namespace

std::string exifSegment(const QDateTime& taken, const std::optional<Place>& place) {
  // The inner directories come first, so that the root knows where they are.
  std::string body;
  std::vector<Entry> root{text(kMaker, "Zelvar"), text(kModel, "Zelvar One")};
  const auto add = [&](Tag tag, const std::vector<Entry>& entries) {
    root.push_back(offset(tag, kHeaderSize + body.size()));
    body += directory(entries, kHeaderSize + body.size());
  };
  if (taken.isValid()) {
    const int zone = taken.offsetFromUtc();
    const QString hours = QTime(0, 0).addSecs(std::abs(zone)).toString("HH:mm");
    add(kExifDirectory, {fraction(kExposureTime, 1, 120),
                         fraction(kAperture, 18, 10),
                         {kSensitivity, kShort, 1, writer().write<uint16_t>(100).bytes()},
                         text(kDateTimeOriginal, taken.toString("yyyy:MM:dd HH:mm:ss")),
                         text(kOffsetTimeOriginal, (zone < 0 ? '-' : '+') + hours),
                         fraction(kFocalLength, 42, 10)});
  }
  if (place) {
    add(kGpsDirectory,
        {text(kLatitudeSide, place->latitude < 0 ? "S" : "N"), angle(kLatitude, place->latitude),
         text(kLongitudeSide, place->longitude < 0 ? "W" : "E"),
         angle(kLongitude, place->longitude)});
  }
  if (body.empty()) return {};
  const size_t rootStart = kHeaderSize + body.size();
  const std::string content = writer()
                                  .write(std::string_view("Exif\0\0MM\0*", 10))
                                  .write<uint32_t>(rootStart)
                                  .write(body + directory(root, rootStart))
                                  .bytes();
  return writer()
      .write<uint16_t>(0xFFE1)
      .write<uint16_t>(content.size() + 2)
      .write(content)
      .bytes();
}

}  // namespace samples
