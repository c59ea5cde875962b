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

  /// Degrees, minutes and seconds as one number.
  std::optional<double> angle(int tag, int sideTag, QChar negativeSide, double limit) const {
    constexpr size_t kRationalSize = 8;
    const ExifEntry* const found = entry(EXIF_IFD_GPS, tag);
    if (!found || found->format != EXIF_FORMAT_RATIONAL || found->size < 3 * kRationalSize) {
      return std::nullopt;
    }
    double degrees = 0;
    for (int i = 0; i < 3; ++i) {
      const ExifRational part =
          exif_get_rational(found->data + i * kRationalSize, exif_data_get_byte_order(data_.get()));
      if (part.denominator == 0) return std::nullopt;
      degrees += double(part.numerator) / part.denominator / std::pow(60, i);
    }
    if (degrees > limit) return std::nullopt;
    return text(EXIF_IFD_GPS, sideTag).startsWith(negativeSide) ? -degrees : degrees;
  }

 private:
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

}  // namespace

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
