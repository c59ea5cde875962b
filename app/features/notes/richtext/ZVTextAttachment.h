#pragma once

#include <QVariantMap>

#include "platform/ui/view/Image.h"

/// A picture in attributed text, with bounds that fit the screen. Main thread.
/// The app does not use it yet.
struct ZVTextAttachment {
  /// Empty without an image.
  static ZVTextAttachment attachmentWithImage(const ui::Image& image, QSizeF size,
                                              const QVariantMap& userInfo, double margin = 20);
  /// The divisor that makes the size fit inside the margins; at least 1.
  static double imageScaleWithSize(QSizeF size, double margin);

  ui::Image image;
  QRectF bounds;
  QVariantMap userInfo;
};
