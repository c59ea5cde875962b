#pragma once

#include <atomic>

#include "app/services/account/ZVServiceManager.h"
#include "app/services/backup/PlannedStep.h"
#include "app/services/local/ZVAssetInfo.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/MergingTrigger.h"
#include "platform/foundation/records/Settable.h"
#include "sdk/cloud/model/ModelTypes.h"

class CloudPhotoIndex;

/// Sorts the camera roll into what is in the user's cloud and what is not, as a rule without
/// reading any content, and posts kZVPhotoFilterFinishNotification with each result. Any thread,
/// and no getter waits; the work runs on its own serial queue.
class ZVPhotoFilterManager final : public ZVServiceProtocol,
                                   public std::enable_shared_from_this<ZVPhotoFilterManager> {
 public:
  enum class Status { loggedOut = 0, waiting = 1, filtering = 2, done = 3 };

  /// Each list in the order of the camera roll. An asset whose content is not at hand is in none.
  struct Result {
    ZVAssetInfoList unbackupAssetInfos;
    /// Among those not backed up.
    ZVAssetInfoList screenshotAssetInfos;
    ZVAssetInfoList lowQualityAssetInfos;
    ZVAssetInfoList backupedAssetInfos;
    /// Those backed up that the cloud still holds: the only ones that the cleaner offers.
    ZVAssetInfoList inCloudAssetInfos;
    /// The cloud's file for each of these.
    std::vector<ZelvarFilePtr> inCloudFiles;
    /// False while the lists cover only a part of the camera roll.
    bool isComplete = false;
    /// How often since the login the cloud has lost photos that were backed up.
    int losses = 0;
  };
  using ResultPtr = std::shared_ptr<const Result>;

  static const std::shared_ptr<ZVPhotoFilterManager>& sharedInstance();
  ZVPhotoFilterManager();

  void willLogin() override;
  /// Returns when the user's state is stored and forgotten.
  void willLogout() override;

  Status filterStatus() const { return status_; }
  /// Filtering, or waiting for data since less than two minutes.
  bool isRunningStatus() const;
  /// Never null.
  ResultPtr result() const { return result_.get(); }
  /// The result has been compared with the cloud's photo list.
  bool cloudAssetFilterComplete() const { return cloudAssetFilterComplete_; }
  /// Fetches the cloud's photo list again; a new result follows.
  void doRefreshCloudAlbum();

  size_t countOfUnbackupAssetInfoSinceLastViewTime() const;
  void updateLastViewTimeOfUnbackupAssetInfo();
  /// The bytes of the pictures among inCloudAssetInfos.
  static int64_t backupSuccessfilesSizeTotal();

 private:
  struct Pass;

  /// The step is dropped when nobody is signed in by then.
  void onQueue(platform::Block step);
  void registerObservers();

  // On the queue:
  void onPhotoChanged();
  void onPhotoBackuped(const ZVAssetInfo& asset, const ZelvarFilePtr& sent);
  bool checkFilterManagerStatus();
  void setFilterStatus(Status status);
  void doPhotoFilterInQueue(uint64_t mergedRequests);
  void sortIn(const ZVAssetInfoPtr& asset, Pass& pass);
  void doFilterFinish();

  const platform::Queue filterQueue_{"com.zelvar.photoFilter"};
  std::atomic<Status> status_ = Status::loggedOut;
  std::atomic<int64_t> waitingSinceMs_ = 0;
  std::atomic<bool> needBreakFilterLoop_ = false;
  std::atomic<bool> cloudAssetFilterComplete_ = false;
  platform::Settable<ResultPtr> result_;

  // Owned by the queue:
  std::shared_ptr<CloudPhotoIndex> cloud_;  // null while nobody is signed in
  bool completeFilterFinish_ = false;
  backup::PlannedStep afterUploads_{filterQueue_};
  int64_t afterUploadsMs_ = 0;
  std::optional<platform::MergingTrigger> runFilterSource_;

  platform::Observer observer_{this};
};
