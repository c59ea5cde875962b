#pragma once

#include "platform/ui/view/Image.h"

/// Makes QR codes, with the highest error correction so that a logo may lie on them. Any thread.
class ZVQRCodeHandler {
 public:
  /// A square of the size's longer side, one pixel to a point. Null when the text is empty, too
  /// long or not Latin-1.
  static ui::Image encodeText(const QString& text, QSize imageSize);
};
