#include "app/shared/images/ItemPictures.h"

#include "app/common/files/ZVFileUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/services/local/ZVAssetInfo.h"
#include "app/shared/images/TZImageDataSource.h"
#include "sdk/transfer/download/DownloadCache.h"

namespace {

constexpr int kLargeSize = 256;
constexpr int kWideSize = 640;  // as wide as the screen

TZImageRequest thumbRequest(const ZelvarFile& file, int size) {
  const QString url = thumbURLWithSize(file, size);
  return TZImageRequest::requestWithUrl(url, cacheKeyForUrlString(file, url, size));
}

void load(TZImageView& view, const TZImageRequest& request) {
  view.setKey({});
  view.setRequest(request);
}

ui::Image iconOf(const ZelvarFile& file, int size, bool thumbIcon) {
  if (thumbIcon) {
    return ZVFileUtils::thumbIconWithExtension(
        isNote(file) ? "note" : ZVFileUtils::getFileExtensionByName(file.name()));
  }
  return isNote(file) ? ZVFileUtils::listIconWithExtension("note", size)
                      : ZVFileUtils::getFileIcon(file.name(), size);
}

}  // namespace

ui::Image defaultImage(int size) {
  if (size == kWideSize) return ui::Image::named("ic_default_photo_xl");
  return ui::Image::named(size < kLargeSize ? "ic_default_photo_s" : "ic_default_photo_l");
}

void setImageWithZelvarFile(TZImageView& view, const ZelvarFile& file, int size) {
  if (file.thumbUrl().isEmpty()) return view.setImage(defaultImage(size));
  view.failureImage = defaultImage(size);
  load(view, thumbRequest(file, size));
}

void setImageWithZelvarDir(TZImageView& view, const ZelvarDir& dir, int size) {
  if (const ZelvarFilePtr cover = dir.coverFile())
    return setImageWithZelvarFile(view, *cover, size);
  view.setImage(ZVFileUtils::listIconWithExtension("folder", size));
}

void setImageWithZelvarItem(TZImageView& view, const ZelvarItem& item, int size, bool thumbIcon) {
  if (const auto* dir = dynamic_cast<const ZelvarDir*>(&item)) {
    if (dir->coverFile() || !thumbIcon) return setImageWithZelvarDir(view, *dir, size);
    return view.setImage(ZVFileUtils::thumbIconWithExtension("folder"));
  }
  const auto* file = dynamic_cast<const ZelvarFile*>(&item);
  if (!file) return;
  if (isThumbType(*file)) return setImageWithZelvarFile(view, *file, size);
  // This also ends what the view still loads for the item before, which would cover the icon.
  view.setImage(iconOf(*file, size, thumbIcon));
}

void setImageWithZVAssetInfo(TZImageView& view, const ZVAssetInfo& asset) {
  if (asset.localID().isEmpty()) return;
  view.failureImage = defaultImage(kLargeSize);
  load(view, TZImageRequest::requestWithUrl("phasset://" + asset.localID(), asset.localID()));
}

ui::Image thumbWithSize(const ZelvarFile& file, int size) {
  return decodePicture(DownloadKeyCache::sharedInstance().cacheForURL(cacheKeyWithSize(file, size)),
                       {});
}

void thumbWithSize(const ZelvarFile& file, int size,
                   std::function<void(const ui::Image&)> completion) {
  // Without an address, what is left of it would be taken for the name of a picture.
  if (file.thumbUrl().isEmpty()) return completion(thumbWithSize(file, size));
  TZImageManager::shareInstance()->imageWithRequest(
      thumbRequest(file, size), QSizeF(size, size), {},
      [completion = std::move(completion)](const TZImageRequest&, const ui::Image& image,
                                           const platform::Error& error, float) {
        if (image || error) completion(image);
      });
}
