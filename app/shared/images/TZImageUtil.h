#pragma once

#include <QPointF>
#include <QRectF>
#include <functional>
#include <utility>
#include <vector>

#include "app/common/files/Coding.h"
#include "platform/foundation/Error.h"
#include "platform/ui/view/Image.h"

/// How a picture lies in the room it gets.
enum TZImageScaleMode {
  kScaleStretch = 0,
  kScaleNothing = 1,
  kScaleStretchToo = 2,
  kScaleAspectFit = 3,
  kScaleAspectFill = 4,
};

/// Images that are kept under one key, each with the size it was stored for.
using TZSizedImages = std::vector<std::pair<QSizeF, ui::Image>>;

/// Picks one that will do for the requested size, if any. The source size is empty when nobody
/// knows it.
using TZImageCacheFiter =
    std::function<ui::Image(const TZSizedImages& images, QSizeF requested, QSizeF source)>;

/// Rules that the whole picture pipeline shares. Any thread.
class TZImageUtil {
 public:
  static QString MD5(const QString& text) { return md5Hash(text); }

  /// Takes the largest one if it is as good as the source, or large enough.
  static const TZImageCacheFiter& intelligentFiter();

  /// Where a picture of the first size lies in the second. The focus says which part of it stays
  /// when it is cut, and where it lies when there is room: 0 is left or top, 1 right or bottom.
  static QRectF resultRectFromInteralSize(QSizeF imageSize, QSizeF clipSize, int scaleMode,
                                          QPointF focus = {0.5, 0.5});

  /// Errors of the pipeline are told apart by their domain alone.
  static platform::Error error(const QString& text) { return {text, 0, {}, {}}; }
};
