#pragma once

#include <mutex>

#include "platform/foundation/queues/OperationQueue.h"
#include "platform/foundation/records/Model.h"
#include "platform/foundation/records/Record.h"
#include "platform/foundation/text/Url.h"
#include "platform/photos/Asset.h"
#include "platform/ui/view/Image.h"

enum class ZVThubmType { small = 1, middle = 2, screen = 4 };

class ZVAssetInfo;
using ZVAssetInfoPtr = std::shared_ptr<ZVAssetInfo>;
using ZVAssetInfoList = std::vector<ZVAssetInfoPtr>;

/// One photo or video of the phone. The scanner keeps one record for each identifier, so records
/// are compared by identity. Values are asked of the library when first read, and kept; only the
/// identifier is archived. Any thread; no lock is held while the library is asked.
class ZVAssetInfo : public platform::Record, public platform::Model {
 public:
  using Type = platform::photos::MediaType;
  /// The image is null when the library has none.
  using ImageHandler = std::function<void(const ui::Image& image)>;
  using ImageRequest = platform::OperationQueue::Handle;

  static ZVAssetInfoPtr assetInfoWithPHAsset(platform::photos::AssetPtr asset);
  /// Null when the library has no such asset.
  static ZVAssetInfoPtr assetInfoWithPHAssetId(const QString& localID);
  /// Makes the size be asked again. The asset has this record's identifier.
  void reloadPHAssetInfoWithPHAsset(platform::photos::AssetPtr asset);

  const QString& localID() const { return localID_; }
  /// The identifier, and another one whenever the file may have been written over with its size and
  /// date kept.
  QString contentID() const;
  /// Null when the asset has left the library. A record read from an archive looks it up here, and
  /// may wait for the library's first scan.
  platform::photos::AssetPtr phasset() const;

  // What the asset tells; empty for a record whose asset nobody has looked up.
  Type type() const { return heldAsset()->mediaType; }
  QDateTime takenDate() const { return createDate(); }
  QDateTime createDate() const { return heldAsset()->creationDate; }
  QDateTime modificationDate() const { return heldAsset()->modificationDate; }
  std::optional<platform::media::Location> location() const { return heldAsset()->location; }
  double videoDuration() const { return heldAsset()->duration; }
  bool isScreenshot() const;

  QString filename() const;
  bool isLowQuality() const;
  /// The user's original: never change or remove it. Invalid while the content is not at hand.
  platform::Url url() const;
  /// In bytes. While the content is not at hand, -1 for a picture and 0 for a video.
  int64_t size() const { return source().size; }
  /// As the last query of url() or size() found it.
  bool iCloudOptimizedPhoto() const;
  /// "seconds+bytes": what matches the asset with a cloud file without reading it.
  QString fastFilterString() const { return source().fastFilterString; }
  /// Asks for url() and size() again.
  void refreshAssetInfo() const;

  /// Null until calculateSha() has succeeded, or somebody who has hashed the content has told it.
  QByteArray sha() const;
  /// False when the asset was edited meanwhile: then the digest is of what it was before.
  bool setSha(const QByteArray& sha, const QString& contentID);
  /// Reads the whole content. False when it cannot be read, or changed meanwhile.
  bool calculateSha();

  // Decoded on the caller's thread, never kept.
  ui::Image thumbnail() const { return image(sizeWithZVThubmType(ZVThubmType::small), true); }
  ui::Image thumbnail256() const { return image(sizeWithZVThubmType(ZVThubmType::middle), true); }
  ui::Image fullScreenImage() const {
    return image(sizeWithZVThubmType(ZVThubmType::screen), true);
  }
  ui::Image fullResolutionImage() const { return image({}, false); }
  /// The picture file's bytes; null on failure.
  QByteArray rawData() const;
  // Answered once, on any thread, unless cancelled before the decoding begins.
  ImageRequest requestImageForZVAssetType(ZVThubmType type, ImageHandler handler) const;
  ImageRequest requestImageForSize(QSize pixels, ImageHandler handler) const;
  static QSize sizeWithZVThubmType(ZVThubmType type);

  /// Stands for a file path in upload tasks.
  QString photoUploadIdentifier() const;
  static bool isPhotoUploadIdentifier(const QString& text);
  static QString phassetIdWithPhotoUploadId(const QString& text);

  QString description() const;
  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }

 private:
  struct Source {
    QString path;
    int64_t size = -1;
    bool isInCloud = false;
    QString fastFilterString = {};
  };

  QString currentContentID() const;
  /// An empty asset when the record holds none.
  platform::photos::AssetPtr heldAsset() const;
  Source source() const;
  Source querySource() const;
  ui::Image image(QSize pixels, bool fill) const;
  ImageRequest requestImage(QSize pixels, bool fill, ImageHandler handler) const;

  QString localID_;  // set before the record is shared
  mutable std::mutex mutex_;
  mutable platform::photos::AssetPtr asset_;
  mutable Source source_;
  QByteArray sha_;
};
