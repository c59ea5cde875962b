#pragma once

#include <QHash>

#include "platform/photos/Asset.h"

namespace platform::photos {

struct Album {
  enum class Type { user = 1, smart = 2 };
  enum class Subtype { regular = 2, videos = 202, cameraRoll = 209, screenshots = 211 };

  QString localIdentifier;
  QString title;
  Type type = Type::user;
  Subtype subtype = Subtype::regular;
  /// The oldest first.
  Assets assets;

  int64_t countOf(MediaType mediaType) const;
};

using AlbumPtr = std::shared_ptr<const Album>;

/// The whole library at one moment. Immutable, so any thread may read it. An asset that two
/// snapshots have in common is the same object in both.
class Snapshot {
 public:
  explicit Snapshot(Assets assets = {});

  /// The smart albums, also empty ones, then one for each folder at the top, by name.
  const std::vector<AlbumPtr>& albums() const { return albums_; }
  /// Holds every asset.
  const AlbumPtr& cameraRoll() const { return albums_.front(); }
  /// Null when there is none.
  AssetPtr assetWithIdentifier(const QString& identifier) const { return byId_.value(identifier); }
  /// The assets of this snapshot that the other lacks, the oldest first.
  Assets without(const Snapshot& other) const;

 private:
  std::vector<AlbumPtr> albums_;
  QHash<QString, AssetPtr> byId_;
};

using SnapshotPtr = std::shared_ptr<const Snapshot>;

}  // namespace platform::photos
