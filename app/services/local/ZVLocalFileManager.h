#pragma once

#include <mutex>

#include "app/services/local/ZVAssetInfo.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/model/ModelTypes.h"

namespace platform {
class KeyValueStore;
}

/// Finds the local copy of a cloud file: the file it was uploaded from, the copy that another app
/// handed in, or its finished download, in that order. A path that does not apply is null. Any
/// thread; each call reads a database and the disk, so ask for visible rows, not for whole lists.
class ZVLocalFileManager {
 public:
  static const std::shared_ptr<ZVLocalFileManager>& sharedInstance();

  static bool hasLocalFile(const ZelvarFile& file);
  /// Without any copy: where the download will lie.
  static QString localFilePath(const ZelvarFile& file);
  /// For readers that go by the extension.
  static QString localFilePathWithExtention(const ZelvarFile& file);
  /// For other apps, which show the name.
  static QString readableFilePath(const ZelvarFile& file);

  /// Often an original of the photo library.
  static QString uploadFilePath(const ZelvarFile& file);
  static bool hasOpenInFile(const ZelvarFile& file);
  static QString openInFilePath(const ZelvarFile& file);
  static bool hasDownloadFile(const ZelvarFile& file);
  static QString downloadFilePath(const ZelvarFile& file);
  // Hard links to the finished download; null without one.
  static QString downloadFilePathWithExtention(const ZelvarFile& file, bool create);
  static QString downloadReadableFilePath(const ZelvarFile& file);

  /// The partial download.
  static bool hasTempFile(const ZelvarFile& file);
  static void deleteTempFile(const ZelvarFile& file);
  /// Deletes only in the app's own folders: instead of an original, the download goes.
  static void deleteLocalFile(const ZelvarFile& file);
  /// The download with its links, and no other copy.
  static void deleteDownloadFile(const ZelvarFile& file);
  static uint64_t sizeOfCache();
  static void clearCache();

  /// Remembers the source under the file's digest, for all users of the phone.
  static bool saveLink(const ZelvarFile& file, const platform::Url& srcUrl);
  /// Stores the asset's thumbnails as those of the cloud file, in the background.
  static void saveThumb(const ZelvarFile& file, const ZVAssetInfoPtr& asset);
  /// The app does not use it yet.
  static ui::Image localThumbWithKey(const QString& key);

  /// Forgets a source that is gone.
  QString sourcePath(const ZelvarFile& file);
  /// For whoever empties the app's folders. The next use opens it again.
  void closeDatabase();

 private:
  /// Null when the disk refuses.
  std::shared_ptr<platform::KeyValueStore> levelDB();

  std::mutex mutex_;
  std::shared_ptr<platform::KeyValueStore> levelDB_;
  const platform::Queue saveThumbQueue_{"com.zelvar.save-thumb"};
};
