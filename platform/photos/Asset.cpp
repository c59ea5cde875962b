#include "platform/photos/Asset.h"

#include <QUuid>

#include "base/Digest.h"
#include "base/Process.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/text/Convert.h"
#include "platform/foundation/text/Text.h"

namespace platform::photos {
namespace {

bool isNamedScreenshot(const std::string& path) {
  const QString name = textOfName(path);
  return name.contains(u"screenshot", Qt::CaseInsensitive) || name.contains(u"截屏") ||
         name.contains(u"截图");
}

bool hasExtension(std::string_view fileName, std::initializer_list<const char*> known) {
  const size_t dot = fileName.rfind('.');
  if (dot == std::string_view::npos) return false;
  const QLatin1String extension(fileName.data() + dot + 1, fileName.data() + fileName.size());
  return std::ranges::any_of(known, [&](const char* each) {
    return extension.compare(QLatin1String(each), Qt::CaseInsensitive) == 0;
  });
}

}  // namespace

QString Asset::filename() const {
  return textOfName(std::string_view(file.relativePath).substr(file.relativePath.rfind('/') + 1));
}

QString textOfName(std::string_view name) {
  const QByteArray bytes = bytesOf(name);
  if (const QString text = textFromUtf8(bytes); !text.isNull()) return text;
  const QString text = textFromGb18030(bytes);
  return text.isNull() ? QString::fromLatin1(bytes) : text;
}

MediaType mediaTypeOf(std::string_view fileName) {
  // Also what nobody here can show: it is the user's, and has to be backed up.
  if (isRawPicture(fileName) || hasExtension(fileName, {"jpg", "jpeg", "png", "heic", "heif", "gif",
                                                        "bmp", "webp", "tif", "tiff", "avif"})) {
    return MediaType::image;
  }
  if (hasExtension(fileName, {"mov", "mp4", "m4v", "3gp", "3g2", "mkv", "webm", "avi", "mts",
                              "m2ts", "mpg", "mpeg", "wmv", "flv", "vob"})) {
    return MediaType::video;
  }
  return MediaType::unknown;
}

bool isRawPicture(std::string_view fileName) {
  return hasExtension(fileName,
                      {"dng", "cr2", "cr3", "nef", "arw", "orf", "rw2", "raf", "pef", "srw"});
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

AssetPtr makeAsset(const FileVersion& file, const KnownFile& known) {
  const media::MediaFacts& facts = known.facts;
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
      .changedNs = known.changedNs,
      .isRewritten = known.isRewritten,
  });
}

}  // namespace platform::photos
