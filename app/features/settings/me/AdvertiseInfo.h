#pragma once

#include <QString>
#include <vector>

/// What the service advertises on the Me tab. A value.
struct AdvertiseInfo {
  struct Banner {
    QString title;
    QString url;
    bool operator==(const Banner&) const = default;
  };

  /// From "unused|share links URL|{title}URL|{title}URL".
  static AdvertiseInfo parse(const QString& text);

  QString shareLinksManagerURL;
  std::vector<Banner> banners;
};
