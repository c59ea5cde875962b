#include "platform/media/Exif.h"

#include <libexif/exif-data.h>

#include <QTimeZone>
#include <cmath>
#include <memory>

namespace platform::media {
namespace {

class ExifReader {
 public:
  explicit ExifReader(const QByteArray& bytes)
      : data_(exif_data_new_from_data(reinterpret_cast<const unsigned char*>(bytes.constData()),
                                      static_cast<unsigned>(bytes.size())),
              exif_data_unref) {}

  QByteArray bytes(ExifIfd directory, int tag) const {
    const ExifEntry* const found = entry(directory, tag);
    return found ? QByteArray(reinterpret_cast<const char*>(found->data), found->size)
                 : QByteArray();
  }

  QString text(ExifIfd directory, int tag) const {
    return QString::fromLatin1(bytes(directory, tag).constData());
  }

  /// 0 when there is none.
  double number(int tag) const {
    const ExifEntry* const found = entry(EXIF_IFD_EXIF, tag);
    if (found && found->format == EXIF_FORMAT_SHORT && found->size >= 2) {
      return exif_get_short(found->data, byteOrder());
    }
    if (!found || found->format != EXIF_FORMAT_RATIONAL || found->size < kRationalSize) return 0;
    const ExifRational value = exif_get_rational(found->data, byteOrder());
    return value.denominator == 0 ? 0 : double(value.numerator) / value.denominator;
  }

  /// Degrees, minutes and seconds as one number.
  std::optional<double> angle(int tag, int sideTag, QChar negativeSide, double limit) const {
    const ExifEntry* const found = entry(EXIF_IFD_GPS, tag);
    if (!found || found->format != EXIF_FORMAT_RATIONAL || found->size < 3 * kRationalSize) {
      return std::nullopt;
    }
    double degrees = 0;
    for (int i = 0; i < 3; ++i) {
      const ExifRational part = exif_get_rational(found->data + i * kRationalSize, byteOrder());
      if (part.denominator == 0) return std::nullopt;
      degrees += double(part.numerator) / part.denominator / std::pow(60, i);
    }
    if (degrees > limit) return std::nullopt;
    return text(EXIF_IFD_GPS, sideTag).startsWith(negativeSide) ? -degrees : degrees;
  }

 private:
  static constexpr size_t kRationalSize = 8;

  ExifByteOrder byteOrder() const { return exif_data_get_byte_order(data_.get()); }

  const ExifEntry* entry(ExifIfd directory, int tag) const {
    if (!data_) return nullptr;
    const ExifEntry* const found =
        exif_content_get_entry(data_->ifd[directory], static_cast<ExifTag>(tag));
    return found && found->data ? found : nullptr;
  }

  const std::unique_ptr<ExifData, decltype(&exif_data_unref)> data_;
};

/// By the phone's clock. When summer time begins that skips an hour, which a camera set for
/// elsewhere does not: then by winter time.
QDateTime localDate(const QString& iso) {
  const QDateTime date = QDateTime::fromString(iso, Qt::ISODate);
  if (date.isValid()) return date;
  const QDateTime utc = QDateTime::fromString(iso + 'Z', Qt::ISODate);
  return utc.isValid() ? utc.addSecs(-QTimeZone::systemTimeZone().standardTimeOffset(utc)) : utc;
}

QDateTime takenDate(const ExifReader& exif) {
  QString text = exif.text(EXIF_IFD_EXIF, EXIF_TAG_DATE_TIME_ORIGINAL);
  if (text.isEmpty()) text = exif.text(EXIF_IFD_0, EXIF_TAG_DATE_TIME);
  // "2017:05:01 12:30:00"
  const QString iso = text.left(10).replace(':', '-') + 'T' + text.mid(11, 8);
  const QString zone = exif.text(EXIF_IFD_EXIF, EXIF_TAG_OFFSET_TIME_ORIGINAL).trimmed();
  const QDateTime zoned = QDateTime::fromString(iso + zone, Qt::ISODate);
  return zoned.isValid() ? zoned : localDate(iso);
}

QString deviceOf(const ExifReader& exif) {
  const QString maker = exif.text(EXIF_IFD_0, EXIF_TAG_MAKE).trimmed();
  const QString model = exif.text(EXIF_IFD_0, EXIF_TAG_MODEL).trimmed();
  // Most models begin with their maker's name, which may be longer: "NIKON CORPORATION".
  const bool isNamed = model.startsWith(maker.section(' ', 0, 0), Qt::CaseInsensitive);
  return isNamed ? model : (maker + ' ' + model).trimmed();
}

/// With one decimal at most, between the texts; null for 0.
QString measure(const char* before, double value, const char* after) {
  if (value <= 0) return {};
  return before + QString::number(std::round(value * 10) / 10) + after;
}

QString exposureOf(double seconds) {
  constexpr double kLongestFraction = 0.3;
  return seconds > 0 && seconds < kLongestFraction
             ? "1/" + QString::number(std::round(1 / seconds)) + 's'
             : measure("", seconds, "s");
}

}  // namespace

Shot shotOf(const QByteArray& bytes) {
  const ExifReader exif(bytes);
  return {.device = deviceOf(exif),
          .iso = measure("", exif.number(EXIF_TAG_ISO_SPEED_RATINGS), ""),
          .aperture = measure("f/", exif.number(EXIF_TAG_FNUMBER), ""),
          .focalLength = measure("", exif.number(EXIF_TAG_FOCAL_LENGTH), "mm"),
          .exposure = exposureOf(exif.number(EXIF_TAG_EXPOSURE_TIME))};
}

MediaFacts readExif(const QByteArray& bytes) {
  const ExifReader exif(bytes);
  MediaFacts facts;
  facts.taken = takenDate(exif);
  facts.isScreenshot = exif.bytes(EXIF_IFD_EXIF, EXIF_TAG_USER_COMMENT).contains("Screenshot");
  const auto latitude = exif.angle(EXIF_TAG_GPS_LATITUDE, EXIF_TAG_GPS_LATITUDE_REF, 'S', 90);
  const auto longitude = exif.angle(EXIF_TAG_GPS_LONGITUDE, EXIF_TAG_GPS_LONGITUDE_REF, 'W', 180);
  if (latitude && longitude) facts.location = Location{*latitude, *longitude};
  return facts;
}

}  // namespace platform::media
