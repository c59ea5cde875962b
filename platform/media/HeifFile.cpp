#include "platform/media/HeifFile.h"

#include <libheif/heif.h>

#include <QFile>
#include <QtEndian>

#include "platform/media/Exif.h"

namespace platform::media {
namespace {

constexpr size_t kMaxExifBytes = 1 << 20;

bool failed(const heif_error& error) {
  return error.code != heif_error_Ok;
}

QSize sizeOf(const heif_image_handle& picture) {
  return {heif_image_handle_get_width(&picture), heif_image_handle_get_height(&picture)};
}

std::shared_ptr<heif_context> makeContext() {
  // The library's own start on first use is not safe for two threads.
  [[maybe_unused]] static const heif_error started = heif_init(nullptr);
  return {heif_context_alloc(), heif_context_free};
}

}  // namespace

bool HeifFile::recognises(const QByteArray& start) {
  static const QByteArrayList brands{"heic", "heix", "heim", "heis", "mif1", "avif"};
  return start.mid(4, 4) == "ftyp" && brands.contains(start.mid(8, 4));
}

std::optional<HeifFile> HeifFile::open(const QString& path) {
  const auto context = makeContext();
  if (failed(heif_context_read_from_file(context.get(), QFile::encodeName(path), nullptr))) {
    return std::nullopt;
  }
  return mainPictureOf(context);
}

std::optional<HeifFile> HeifFile::fromBytes(const QByteArray& bytes) {
  const auto context = makeContext();
  if (failed(heif_context_read_from_memory(context.get(), bytes.data(), bytes.size(), nullptr))) {
    return std::nullopt;
  }
  return mainPictureOf(context);
}

std::optional<HeifFile> HeifFile::mainPictureOf(std::shared_ptr<heif_context> context) {
  heif_image_handle* picture = nullptr;
  if (failed(heif_context_get_primary_image_handle(context.get(), &picture))) return std::nullopt;
  HeifFile file;
  file.context_ = std::move(context);
  file.picture_ = {picture, heif_image_handle_release};
  return file;
}

MediaFacts HeifFile::facts() const {
  MediaFacts facts = readExif(exif());
  facts.pixelSize = size();
  return facts;
}

QImage HeifFile::decode(QSize least) const {
  const auto thumbnail = thumbnailOf(least);
  const auto& picture = thumbnail ? thumbnail : picture_;
  const QSize own = sizeOf(*picture);
  if (int64_t{own.width()} * own.height() > kMaxPixels) return {};
  heif_image* decoded = nullptr;
  if (failed(heif_decode_image(picture.get(), &decoded, heif_colorspace_RGB,
                               heif_chroma_interleaved_RGB, nullptr))) {
    return {};
  }
  const std::unique_ptr<heif_image, decltype(&heif_image_release)> image(decoded,
                                                                         heif_image_release);
  int stride = 0;
  const uint8_t* const pixels =
      heif_image_get_plane_readonly(decoded, heif_channel_interleaved, &stride);
  if (!pixels) return {};
  return QImage(pixels, heif_image_get_width(decoded, heif_channel_interleaved),
                heif_image_get_height(decoded, heif_channel_interleaved), stride,
                QImage::Format_RGB888)
      .convertToFormat(QImage::Format_RGB32);
}

QByteArray HeifFile::exif() const {
  heif_item_id id = 0;
  if (heif_image_handle_get_list_of_metadata_block_IDs(picture_.get(), "Exif", &id, 1) < 1) {
    return {};
  }
  const size_t length = heif_image_handle_get_metadata_size(picture_.get(), id);
  if (length < 4 || length > kMaxExifBytes) return {};
  QByteArray block(static_cast<qsizetype>(length), '\0');
  if (failed(heif_image_handle_get_metadata(picture_.get(), id, block.data()))) return {};
  // The first word tells how far behind it the tags begin.
  return QByteArray("Exif\0\0", 6) +
         block.mid(4 + qsizetype{qFromBigEndian<quint32>(block.data())});
}

/// Phones put a small picture beside the large one, which takes a second to decode.
std::shared_ptr<heif_image_handle> HeifFile::thumbnailOf(QSize least) const {
  heif_item_id id = 0;
  heif_image_handle* found = nullptr;
  if (heif_image_handle_get_list_of_thumbnail_IDs(picture_.get(), &id, 1) < 1 ||
      failed(heif_image_handle_get_thumbnail(picture_.get(), id, &found))) {
    return nullptr;
  }
  std::shared_ptr<heif_image_handle> thumbnail(found, heif_image_handle_release);
  const QSize own = sizeOf(*thumbnail);
  const bool isLarge = own.width() >= least.width() && own.height() >= least.height();
  // One of another shape may have bars, or lie on its side.
  const QSize shape = size().scaled(own, Qt::KeepAspectRatio);
  const bool isWhole = own.width() - shape.width() <= 2 && own.height() - shape.height() <= 2;
  return isLarge && isWhole ? thumbnail : nullptr;
}

QSize HeifFile::size() const {
  return sizeOf(*picture_);
}

}  // namespace platform::media
