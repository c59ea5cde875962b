#include "platform/media/RawPicture.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "base/Bytes.h"

namespace platform::media {
namespace {

constexpr uint32_t kMostPictures = 16;

/// One picture of a TIFF file, as its directory describes it.
struct TiffPicture {
  bool isThumbnail = false;
  bool isTurned = false;
  QSize size{0, 0};
  std::vector<uint32_t> others;  // where the directories of pictures below this one begin
};

class TiffReader {
 public:
  explicit TiffReader(QIODevice& file) : file_(file) {}

  std::optional<TiffPicture> first() {
    order_ = bytesAt(0, 2) == "II" ? base::ByteOrder::little : base::ByteOrder::big;
    return pictureAt(numberAt<uint32_t>(4));
  }

  std::optional<TiffPicture> pictureAt(uint32_t place) {
    enum Tag { subfileType = 254, width = 256, height = 257, orientation = 274, below = 330 };
    constexpr size_t kFieldSize = 12;
    constexpr uint16_t kMostFields = 1000;
    const auto count = numberAt<uint16_t>(place);
    if (count == 0 || count > kMostFields) return std::nullopt;
    const std::string bytes = bytesAt(place + 2, count * kFieldSize);
    base::ByteReader fields(bytes, order_);
    TiffPicture picture;
    while (!fields.atEnd()) {
      const auto tag = fields.read<uint16_t>();
      const bool isShort = fields.read<uint16_t>() == 3;
      const auto values = fields.read<uint32_t>();
      base::ByteReader inside(fields.take(4), order_);
      const uint32_t value = isShort ? inside.read<uint16_t>() : inside.read<uint32_t>();
      if (tag == subfileType) picture.isThumbnail = value & 1;
      if (tag == width) picture.size.setWidth(static_cast<int>(value));
      if (tag == height) picture.size.setHeight(static_cast<int>(value));
      if (tag == orientation) picture.isTurned = value > 4;
      if (tag == below) picture.others = values == 1 ? std::vector{value} : places(value, values);
    }
    return fields.ok() ? std::optional(picture) : std::nullopt;
  }

 private:
  std::vector<uint32_t> places(uint32_t at, uint32_t count) {
    const std::string bytes = bytesAt(at, std::min(count, kMostPictures) * sizeof(uint32_t));
    base::ByteReader reader(bytes, order_);
    std::vector<uint32_t> all;
    while (!reader.atEnd()) all.push_back(reader.read<uint32_t>());
    return all;
  }

  template <class Number>
  Number numberAt(uint32_t place) {
    const std::string bytes = bytesAt(place, sizeof(Number));
    return base::ByteReader(bytes, order_).read<Number>();
  }

  std::string bytesAt(uint32_t place, size_t size) {
    return file_.seek(place) ? file_.read(static_cast<qint64>(size)).toStdString() : std::string();
  }

  QIODevice& file_;
  base::ByteOrder order_ = base::ByteOrder::big;
};

}  // namespace

QSize rawPictureSize(QIODevice& file) {
  TiffReader reader(file);
  const auto thumbnail = reader.first();
  if (!thumbnail || !thumbnail->isThumbnail) return {};
  QSize largest(0, 0);
  for (const uint32_t place : thumbnail->others) {
    const auto picture = reader.pictureAt(place);
    if (picture && picture->size.width() > largest.width()) largest = picture->size;
  }
  return thumbnail->isTurned ? largest.transposed() : largest;
}

}  // namespace platform::media
