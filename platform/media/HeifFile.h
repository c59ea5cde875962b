#pragma once

#include <QByteArray>
#include <QImage>
#include <memory>

#include "platform/media/MediaFacts.h"

struct heif_context;
struct heif_image_handle;

namespace platform::media {

/// The main picture of a HEIC or AVIF file, which Qt cannot read. For one thread at a time.
class HeifFile {
 public:
  /// Judged by the first twelve bytes.
  static bool recognises(const QByteArray& start);

  /// Reads the file's description only. nullopt when it is damaged.
  static std::optional<HeifFile> open(const QString& path);
  static std::optional<HeifFile> fromBytes(const QByteArray& bytes);

  MediaFacts facts() const;
  /// For readExif(); empty when there is none.
  QByteArray exif() const;
  QSize size() const;
  /// Upright, and at least of that size unless the picture is smaller; null when the data is
  /// damaged or too large.
  QImage decode(QSize least) const;

 private:
  static std::optional<HeifFile> mainPictureOf(std::shared_ptr<heif_context> context);
  std::shared_ptr<heif_image_handle> thumbnailOf(QSize least) const;

  std::shared_ptr<heif_context> context_;
  std::shared_ptr<heif_image_handle> picture_;
};

}  // namespace platform::media
