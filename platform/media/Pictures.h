#pragma once

#include <QByteArray>
#include <QImage>

#include "platform/media/MediaFacts.h"

/// Picture files from outside: JPEG, PNG, GIF, BMP, HEIC, AVIF, WebP and TIFF, told apart by
/// content. Formats that can refer to other files, such as SVG, are never read. Any thread.
namespace platform::media {

/// How large a picture is wanted. It keeps its shape and is never enlarged.
struct Target {
  /// Invalid for the picture's own size.
  QSize pixels;
  /// Covers the pixels instead of fitting into them.
  bool fill = false;

  QSize sizeFor(QSize full) const;
  QImage shrink(const QImage& image) const;
};

/// Reads the file's head only, except of WebP and TIFF. nullopt when it is no picture.
std::optional<MediaFacts> probePicture(const QString& path);
Shot probeShot(const QString& path);

/// Upright; null when the data is damaged or too large.
QImage readPicture(const QString& path, const Target& target = {});
/// Whether a picture that cannot be read may be sound, but has too many pixels.
bool isTooLarge(const QString& path);
QImage decodePicture(const QByteArray& bytes, const Target& target = {});
/// A square for most pictures. A long one, such as the screenshot of a whole chat, gets as many
/// pixels as that holds, so that its text can be read.
Target readableTarget(const QString& path, int side);

/// The usual extension of the format in which the bytes begin; empty when they are no picture.
QString pictureExtension(const QByteArray& start);

}  // namespace platform::media
