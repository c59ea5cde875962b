#include "platform/photos/FolderScanner.h"

#include "base/Files.h"
#include "platform/media/Pictures.h"
#include "platform/media/Videos.h"

namespace platform::photos {

FolderScanner::Result FolderScanner::scan(const std::vector<FileVersion>& files) {
  const bool isFirst = !std::exchange(hasScanned_, true);
  // What remains in these two at the end is no longer in the folder.
  PhotoIndex::Entries indexed = isFirst ? index_.load() : PhotoIndex::Entries();
  auto before = std::exchange(assets_, {});
  const size_t countBefore = before.size();
  const auto seenBefore = std::exchange(unsettled_, {});

  PhotoIndex::Entries probed;
  for (const FileVersion& file : files) {
    if (auto known = before.extract(file)) {
      assets_.insert(std::move(known));
    } else if (const auto entry = indexed.extract(file)) {
      assets_.emplace(file, makeAsset(file, entry.mapped()));
    } else if (isFirst || seenBefore.contains(file)) {
      const auto facts = probe(file);
      if (facts) probed.emplace(file, *facts);
      assets_.emplace(file, makeAsset(file, facts.value_or(media::MediaFacts())));
    } else {
      unsettled_.insert(file);
    }
  }

  std::vector<FileVersion> gone;
  for (const auto& entry : indexed) gone.push_back(entry.first);
  for (const auto& entry : before) gone.push_back(entry.first);
  index_.update(probed, gone);

  Result result{.hasUnsettledFiles = !unsettled_.empty()};
  if (isFirst || !before.empty() || assets_.size() != countBefore) {
    Assets all;
    all.reserve(assets_.size());
    for (const auto& entry : assets_) all.push_back(entry.second);
    result.snapshot = std::make_shared<const Snapshot>(std::move(all));
  }
  return result;
}

std::optional<media::MediaFacts> FolderScanner::probe(const FileVersion& file) const {
  const auto path = folder_.pathOf(file);
  const QString text = QString::fromStdString(path);
  const auto facts = mediaTypeOf(file.relativePath) == MediaType::video ? media::probeVideo(text)
                                                                        : media::probePicture(text);
  if (facts) return facts;
  // A damaged file is still the user's: it stays an asset, without facts, and is backed up.
  if (base::File::open(path, base::FileMode::read)) return media::MediaFacts();
  return std::nullopt;
}

}  // namespace platform::photos
