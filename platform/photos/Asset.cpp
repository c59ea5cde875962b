#include "platform/photos/Asset.h"

#include <QUuid>

#include "base/Digest.h"
#include "base/Process.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/text/Convert.h"
#include "platform/foundation/text/Text.h"
#include "platform/media/MediaNames.h"

namespace platform::photos {
namespace {

bool isNamedScreenshot(const std::string& path) {
  const QString name = textOfName(path);
  return name.contains(u"screenshot", Qt::CaseInsensitive) || name.contains(u"截屏") ||
         name.contains(u"截图");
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
  if (media::isPictureName(fileName)) return MediaType::image;
  return media::isVideoName(fileName) ? MediaType::video : MediaType::unknown;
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
