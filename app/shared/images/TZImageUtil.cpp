#include "app/shared/images/TZImageUtil.h"

#include "app/shared/images/TZImageRequest.h"

TZImageRequest TZImageRequest::requestWithUrl(const QString& url, const QString& key) {
  return {url, key.isNull() ? md5Hash(url) : key};
}

const TZImageCacheFiter& TZImageUtil::intelligentFiter() {
  static const TZImageCacheFiter filter = [](const TZSizedImages& images, QSizeF requested,
                                             QSizeF source) {
    ui::Image best;
    for (const auto& [size, image] : images) {
      const bool larger =
          size.width() > best.size().width() && size.height() > best.size().height();
      if (!best || larger) best = image;
    }
    if (!best) return best;
    const QSizeF size = best.size();
    const bool asGoodAsSource = size.width() >= source.width() && size.height() > source.height();
    const bool largeEnough =
        size.width() >= requested.width() && size.height() >= requested.height();
    return asGoodAsSource || largeEnough ? best : ui::Image();
  };
  return filter;
}

QRectF TZImageUtil::resultRectFromInteralSize(QSizeF imageSize, QSizeF clipSize, int scaleMode,
                                              QPointF focus) {
  const double clipWidth = clipSize.width();
  const double clipHeight = clipSize.height();
  if (scaleMode == kScaleStretch || scaleMode == kScaleStretchToo) return {QPointF(), clipSize};
  if (scaleMode != kScaleAspectFit && scaleMode != kScaleAspectFill) return {};

  // Single precision, so that equal shapes compare as equal.
  const auto ratio = static_cast<float>(imageSize.height() / imageSize.width());
  const auto clipRatio = static_cast<float>(clipHeight / clipWidth);
  const bool byHeight = scaleMode == kScaleAspectFit ? ratio > clipRatio : ratio < clipRatio;
  if (byHeight) {
    const auto width = static_cast<float>(clipHeight / ratio);
    const auto x = static_cast<float>(focus.x() * (clipWidth - width));
    return {x, 0, width, static_cast<float>(clipHeight)};
  }
  const auto height = static_cast<float>(clipWidth * ratio);
  const auto y = static_cast<float>(focus.y() * (clipHeight - height));
  return {0, y, static_cast<float>(clipWidth), height};
}
