#pragma once

#include <atomic>

#include "app/services/local/ZVAssetsGroupInfo.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/records/Settable.h"

enum class ZVAssetMatchKey { fileName = 1, url = 2, sha = 3, localID = 5 };

/// Lists the phone's albums, the camera roll first, and keeps them current. It posts
/// kZVLoadPhotoAssetsFinishNotification when the camera roll is complete, when all albums are, and
/// after each change. Any thread; the work runs on its own serial queue. Independent of the user.
class ZVAlbumsManager : public std::enable_shared_from_this<ZVAlbumsManager> {
 public:
  enum class Status { loading = 0, enumerating = 1, complete = 2 };
  /// Called on the photo library's queue.
  using Completion = std::function<void(bool success, const platform::Error& error)>;

  /// The first call asks the person for access and begins to load.
  static const std::shared_ptr<ZVAlbumsManager>& sharedInstance();

  static bool albumLibraryAccessible();
  Status albumsStatus() const { return status_; }
  /// Empty without access and before the first load.
  ZVAssetsGroupInfoList groups() const;
  /// Calls back before it returns.
  static void fetchAssetsGroupInfoWithBlock(
      const std::function<void(const ZVAssetsGroupInfoList&)>& block);
  void reloadAssetsFromSystemAlbum();

  /// The shared record, null when the library has no such asset. May wait for the first scan.
  ZVAssetInfoPtr assetInfoWithPhotoUploadIdentifier(const QString& identifier);
  /// Null before the first load. The key is a text, for `sha` bytes; only `localID` is cheap.
  static ZVAssetInfoPtr assetInfoForMatchKey(const QVariant& key, ZVAssetMatchKey keyType);

  /// The phone asks the person first; a refusal is a failure.
  static void deleteAssetInfosFromSystemAlbum(const ZVAssetInfoList& records,
                                              Completion completion);
  /// Posts kCloudSavePhotoSuccessNotification with the new record when the file comes from the
  /// user's own cloud, so that the backup does not send it back there. Without a name the photo has
  /// the file's own.
  static void saveFileToPhotoAlbum(const platform::Url& file, ZVAssetInfo::Type fileType,
                                   Completion completion, bool isInCloud = true,
                                   const QString& name = {});
  static void saveImageToPhotoAlbum(const ui::Image& image, Completion completion);

 private:
  void start();
  void photoLibraryDidChange();
  void onQueue(void (ZVAlbumsManager::*step)());
  ZVAssetInfoPtr recordOf(const platform::photos::AssetPtr& asset);

  // On the queue:
  void loadAllPHGroups();
  /// False when a change has interrupted it.
  bool enumeratePHAsset(ZVAssetsGroupInfo& group);
  void applyChange();
  void updateCameraRoll(ZVAssetsGroupInfo& group, const platform::photos::Snapshot& now);
  ZVAssetsGroupInfoPtr updatedGroup(const platform::photos::AlbumPtr& album);

  const platform::Queue accessSysLibraryQueue_{QStringLiteral("com.zelvar.album-manager")};
  std::atomic<bool> isStarted_ = false;
  std::atomic<Status> status_ = Status::loading;
  /// Joins requests for a full load, and ends the one that is under way.
  std::atomic<bool> isLoadPlanned_ = false;
  platform::Settable<ZVAssetsGroupInfoList> groups_;
  /// What the groups show. Owned by the queue.
  platform::photos::SnapshotPtr shown_;

  std::mutex cacheMutex_;
  QHash<QString, ZVAssetInfoPtr> assetInfoCache_;

  platform::Observer observer_{this};
};
