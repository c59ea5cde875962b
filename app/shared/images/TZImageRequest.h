#pragma once

#include <QSizeF>
#include <QString>
#include <functional>

#include "platform/foundation/Error.h"
#include "platform/ui/view/Image.h"

/// Names a picture: where it comes from, and the key under which it is kept. A value.
class TZImageRequest {
 public:
  /// Without a key, the digest of the URL is one.
  static TZImageRequest requestWithUrl(const QString& url, const QString& key = {});

  const QString& url() const { return url_; }
  const QString& key() const { return key_; }
  bool operator==(const TZImageRequest&) const = default;

 private:
  TZImageRequest(QString url, QString key) : url_(std::move(url)), key_(std::move(key)) {}
  QString url_;
  QString key_;
};

/// An image or an error is the final event; one with neither reports progress, from 0 to 1.
using TZImageCallback = std::function<void(const TZImageRequest& request, const ui::Image& image,
                                           const platform::Error& error, float progress)>;
