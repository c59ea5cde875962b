#include "platform/photos/FolderScanner.h"

#include "platform/foundation/files/Files.h"
#include "platform/media/MediaNames.h"
#include "platform/media/Pictures.h"
#include "platform/media/Videos.h"
#include "platform/photos/Asset.h"

namespace platform::photos {

FolderScanner::Result FolderScanner::scan(const std::vector<PhotoFolder::File>& files) {
  const bool isFirst = !std::exchange(hasScanned_, true);
  if (isFirst) {
    for (const auto& [file, known] : index_.load())
      assets_.emplace_hint(assets_.end(), file, makeAsset(file, known));
  }
  const bool wasEmpty = std::exchange(isEmpty_, files.empty());
  if (isEmpty_) {
    return {.snapshot = isFirst || !wasEmpty ? std::make_shared<const Snapshot>() : nullptr};
  }

  bool hasChanged = isFirst || wasEmpty;
  auto before = std::exchange(assets_, {});
  const auto seenBefore = std::exchange(unsettled_, {});
  const auto isReplaced = [&](const FileVersion& file) {
    const auto other = before.lower_bound({.relativePath = file.relativePath});
    return other != before.end() && other->first.relativePath == file.relativePath;
  };
  PhotoIndex::Entries added;
  for (const PhotoFolder::File& each : files) {
    const FileVersion& file = each.version;
    auto known = before.extract(file);
    if (known && known.mapped()->changedNs == each.changedNs) {
      assets_.insert(assets_.end(), std::move(known));
    } else if (known || isFirst || seenBefore.contains(file)) {
      const bool isRewritten = known || isReplaced(file) || rewritten_.erase(file.relativePath) > 0;
      assets_.emplace_hint(assets_.end(), file, read(each, isRewritten, added));
      hasChanged = true;
    } else {
      if (isReplaced(file)) rewritten_.insert(file.relativePath);
      unsettled_.insert(file);
    }
  }

  std::vector<FileVersion> gone;
  for (const auto& [file, asset] : before) {
    // Until its follower is an asset, the index has to know that there was another.
    if (!rewritten_.contains(file.relativePath)) gone.push_back(file);
  }
  index_.update(added, gone);

  Result result{.hasUnsettledFiles = !unsettled_.empty()};
  if (hasChanged || !before.empty()) {
    Assets all;
    all.reserve(assets_.size());
    for (const auto& entry : assets_) all.push_back(entry.second);
    result.snapshot = std::make_shared<const Snapshot>(std::move(all));
  }
  return result;
}

AssetPtr FolderScanner::read(const PhotoFolder::File& file, bool isRewritten,
                             PhotoIndex::Entries& read) const {
  const auto facts = probe(file.version);
  const KnownFile known{facts.value_or(media::MediaFacts()), file.changedNs, isRewritten};
  if (facts) read.emplace(file.version, known);
  return makeAsset(file.version, known);
}

/// nullopt when the file cannot be opened now.
std::optional<media::MediaFacts> FolderScanner::probe(const FileVersion& file) const {
  const QString path = folder_.pathOf(file);
  if (mediaTypeOf(file.relativePath) == MediaType::video) {
    if (const auto facts = media::probeVideo(path)) return facts;
    // Of a raw picture it would measure the thumbnail.
  } else if (!media::isRawPictureName(file.relativePath)) {
    if (const auto facts = media::probePicture(path)) return facts;
  }
  // A damaged file is still the user's: it stays an asset, without facts, and is backed up.
  if (files::open(path, base::FileMode::read)) return media::MediaFacts();
  return std::nullopt;
}

}  // namespace platform::photos
