#include "app/services/local/LocalMedia.h"

#include "app/common/files/ZVFileUtils.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/media/Videos.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/RecentThumbnails.h"
#include "sdk/cloud/model/ZelvarFile.h"

using Type = ZVAssetInfo::Type;

namespace {

constexpr int64_t kQuickBytes = 4 << 20;

/// A phone's own HEIC photo takes a second.
bool isQuickToDecode(const platform::photos::Asset& asset) {
  const QString name = asset.filename();
  return asset.file.size <= kQuickBytes && !name.endsWith(".heic", Qt::CaseInsensitive) &&
         !name.endsWith(".heif", Qt::CaseInsensitive);
}

}  // namespace

Type albumTypeOf(const QString& name) {
  if (ZVFileUtils::isImageFile(name)) return Type::image;
  if (ZVFileUtils::isVideoFile(name)) return Type::video;
  // The cloud's table is older than HEIC, in which phones photograph today.
  return platform::photos::mediaTypeOf(name.toStdString());
}

void saveFileToPhotoAlbum(const ZelvarFile& file, ZVAlbumsManager::Completion completion) {
  const QString path = ZVLocalFileManager::localFilePathWithExtention(file);
  if (path.isEmpty()) return;
  const Type type = albumTypeOf(file.name());
  if (type == Type::unknown) {
    // Without asking the person for access to a library that would refuse the file.
    if (completion)
      completion(false, {platform::photos::kPhotosErrorDomain, platform::photos::kNoMedia});
    return;
  }
  // The copy on the phone is named after its digest.
  ZVAlbumsManager::saveFileToPhotoAlbum(platform::Url::fromFile(path), type, std::move(completion),
                                        !file.isShare(), file.name());
}

void saveImageToPhotoAlbum(const ui::Image& image, ZVAlbumsManager::Completion completion) {
  ZVAlbumsManager::saveImageToPhotoAlbum(image, std::move(completion));
}

ui::Image quickScreenImage(const ZVAssetInfo& asset) {
  const auto held = asset.phasset();
  return held && isQuickToDecode(*held) ? asset.fullScreenImage() : ui::Image();
}

ui::Image recentThumbnail(const ZVAssetInfo& asset) {
  return ui::Image(base::shared<platform::photos::RecentThumbnails>()->find(asset.localID()));
}

bool isAudioPlayable(const QString& path) {
  return !platform::files::exists(path) || platform::media::hasPlayableAudio(path);
}
