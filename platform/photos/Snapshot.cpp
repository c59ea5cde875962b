#include "platform/photos/Snapshot.h"

#include <algorithm>
#include <map>

namespace platform::photos {
namespace {

template <class Test>
Assets filtered(const Assets& assets, Test test) {
  Assets kept;
  std::ranges::copy_if(assets, std::back_inserter(kept),
                       [&](const AssetPtr& asset) { return test(*asset); });
  return kept;
}

AlbumPtr smartAlbum(Album::Subtype subtype, const QString& title, Assets assets) {
  return std::make_shared<const Album>(Album{QString("smart/%1").arg(static_cast<int>(subtype)),
                                             title, Album::Type::smart, subtype,
                                             std::move(assets)});
}

std::map<std::string, Assets> byTopFolder(const Assets& assets) {
  std::map<std::string, Assets> folders;
  for (const AssetPtr& asset : assets) {
    const std::string& path = asset->file.relativePath;
    const size_t slash = path.find('/');
    if (slash != std::string::npos) folders[path.substr(0, slash)].push_back(asset);
  }
  return folders;
}

}  // namespace

int64_t Album::countOf(MediaType mediaType) const {
  return std::ranges::count(assets, mediaType, &Asset::mediaType);
}

Snapshot::Snapshot(Assets assets) {
  std::ranges::sort(assets, [](const AssetPtr& a, const AssetPtr& b) {
    const int64_t first = a->creationDate.toMSecsSinceEpoch();
    const int64_t second = b->creationDate.toMSecsSinceEpoch();
    return first != second ? first < second : a->file < b->file;
  });
  byId_.reserve(std::ssize(assets));
  for (const AssetPtr& asset : assets) byId_.insert(asset->localIdentifier, asset);

  const auto isVideo = [](const Asset& asset) { return asset.mediaType == MediaType::video; };
  const auto isScreenshot = [](const Asset& asset) {
    return (asset.mediaSubtypes & Asset::kSubtypeScreenshot) != 0;
  };
  albums_ = {smartAlbum(Album::Subtype::cameraRoll, "相机胶卷", assets),
             smartAlbum(Album::Subtype::videos, "视频", filtered(assets, isVideo)),
             smartAlbum(Album::Subtype::screenshots, "屏幕快照", filtered(assets, isScreenshot))};
  for (auto& [folder, inFolder] : byTopFolder(assets)) {
    const QString title = textOfName(folder);
    albums_.push_back(std::make_shared<const Album>(Album{
        .localIdentifier = "folder/" + title, .title = title, .assets = std::move(inFolder)}));
  }
}

Assets Snapshot::without(const Snapshot& other) const {
  return filtered(cameraRoll()->assets,
                  [&](const Asset& asset) { return !other.byId_.contains(asset.localIdentifier); });
}

}  // namespace platform::photos
