#include "platform/photos/Asset.h"

#include <QUuid>

#include "base/Digest.h"
#include "base/Process.h"
#include "platform/foundation/DeviceFacts.h"

namespace platform::photos {
namespace {

bool isNamedScreenshot(const std::string& path) {
  const QString name = QString::fromStdString(path);
  return name.contains(u"screenshot", Qt::CaseInsensitive) || name.contains(u"截屏") ||
         name.contains(u"截图");
}

}  // namespace

QString Asset::filename() const {
  return QString::fromStdString(file.relativePath.substr(file.relativePath.rfind('/') + 1));
}

MediaType mediaTypeOf(std::string_view fileName) {
  const size_t dot = fileName.rfind('.');
  if (dot == std::string_view::npos) return MediaType::unknown;
  const QLatin1String extension(fileName.data() + dot + 1, fileName.data() + fileName.size());
  const auto isOneOf = [&](std::initializer_list<const char*> known) {
    return std::ranges::any_of(known, [&](const char* each) {
      return extension.compare(QLatin1String(each), Qt::CaseInsensitive) == 0;
    });
  };
  if (isOneOf({"jpg", "jpeg", "png", "heic", "heif", "gif", "bmp", "webp", "tif", "tiff", "dng"})) {
    return MediaType::image;
  }
  if (isOneOf({"mov", "mp4", "m4v", "3gp", "mkv", "webm", "avi", "mts"})) return MediaType::video;
  return MediaType::unknown;
}

/// The cloud keeps the identifiers of all of a user's phones in one list, hence the device's.
QString identifierOf(const FileVersion& file) {
  struct Device {
    const std::string identifier = deviceIdentifier().toStdString();
  };
  const std::string digest =
      base::sha1(base::shared<Device>()->identifier + '\0' + file.relativePath + '\0' +
                 std::to_string(file.size) + '\0' + std::to_string(file.modifiedNs));
  const QUuid uuid = QUuid::fromRfc4122(QByteArrayView(digest.data(), 16));
  return uuid.toString(QUuid::WithoutBraces).toUpper() + "/L0/001";
}

AssetPtr makeAsset(const FileVersion& file, const media::MediaFacts& facts) {
  const MediaType type = mediaTypeOf(file.relativePath);
  const bool isScreenshot =
      type == MediaType::image && (facts.isScreenshot || isNamedScreenshot(file.relativePath));
  const QDateTime modified = QDateTime::fromMSecsSinceEpoch(file.modifiedNs / 1'000'000, Qt::UTC);
  return std::make_shared<const Asset>(Asset{
      .localIdentifier = identifierOf(file),
      .mediaType = type,
      .mediaSubtypes = isScreenshot ? Asset::kSubtypeScreenshot : 0,
      .pixelSize = facts.pixelSize,
      .creationDate = facts.taken.isValid() ? facts.taken.toUTC() : modified,
      .modificationDate = modified,
      .location = facts.location,
      .duration = facts.durationSeconds,
      .file = file,
  });
}

}  // namespace platform::photos
