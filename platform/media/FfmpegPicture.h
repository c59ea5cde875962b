#pragma once

#include <QIODevice>
#include <QImage>

namespace platform::media {

/// Decodes the picture formats that Qt brings no reader for: WebP ("webp") and TIFF ("tif"). Any
/// thread.
class FfmpegPicture {
 public:
  static bool decodes(const QString& extension);
  /// Null when the file is damaged or too large.
  static QImage decode(QIODevice& file, const QString& extension);
};

}  // namespace platform::media
