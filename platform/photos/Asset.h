#pragma once

#include <QString>
#include <memory>
#include <vector>

#include "platform/media/MediaFacts.h"

namespace platform::photos {

enum class MediaType { unknown = 0, image = 1, video = 2, audio = 3 };

/// One state of a file in the photo folder. Whatever rewrites the file makes another version.
struct FileVersion {
  /// Below the photo folder, as the disk spells it.
  std::string relativePath;
  int64_t size = 0;
  int64_t modifiedNs = 0;
  auto operator<=>(const FileVersion&) const = default;
};

/// A photo or video of the library. Immutable, so any thread may read it.
///
/// Its identifier stands for one version of one file: a file that is rewritten is a new asset. So
/// "this asset is backed up" never becomes true of other content.
struct Asset {
  static constexpr int kSubtypeScreenshot = 4;

  /// "UUID/L0/001"; the same in every run.
  QString localIdentifier;
  MediaType mediaType = MediaType::unknown;
  int mediaSubtypes = 0;
  /// 0 × 0 when the file is damaged.
  QSize pixelSize;
  QDateTime creationDate;
  QDateTime modificationDate;
  std::optional<media::Location> location;
  double duration = 0;
  FileVersion file;

  QString filename() const;
};

using AssetPtr = std::shared_ptr<const Asset>;
using Assets = std::vector<AssetPtr>;

/// By the name's extension; unknown for what the library doesn't hold.
MediaType mediaTypeOf(std::string_view fileName);

QString identifierOf(const FileVersion& file);

/// What the file doesn't tell of itself comes from its name and date.
AssetPtr makeAsset(const FileVersion& file, const media::MediaFacts& facts);

}  // namespace platform::photos
