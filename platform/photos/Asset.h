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

/// What the library remembers of a file, so that a later start needn't read it.
struct KnownFile {
  media::MediaFacts facts;
  /// When anything of the file changed last, its name and rights included. No program can set it.
  int64_t changedNs = 0;
  /// Another version has lain at this path, or a program may have written over this one and put its
  /// date back.
  bool isRewritten = false;
};

/// A photo or video of the library. Immutable, so any thread may read it.
///
/// Its identifier stands for one version of one file: a file that is rewritten is a new asset. So
/// "this asset is backed up" never becomes true of other content, unless the writer has kept size
/// and date: then another object with the same identifier follows, and isRewritten.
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
  int64_t changedNs = 0;
  /// See KnownFile: its date and size don't tell whether its content was seen before.
  bool isRewritten = false;

  QString filename() const;
};

using AssetPtr = std::shared_ptr<const Asset>;
using Assets = std::vector<AssetPtr>;

/// By the name's extension; unknown for what the library doesn't hold.
MediaType mediaTypeOf(std::string_view fileName);

/// The name as text, also when it was written in the encoding of an older system.
QString textOfName(std::string_view name);

QString identifierOf(const FileVersion& file);

/// What the file doesn't tell of itself comes from its name and date.
AssetPtr makeAsset(const FileVersion& file, const KnownFile& known);

}  // namespace platform::photos
