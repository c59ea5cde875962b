#pragma once

#include <QMap>
#include <QSet>
#include <array>

#include "app/services/backup/PlannedStep.h"
#include "app/services/backup/filter/AssetDigests.h"
#include "platform/foundation/Error.h"
#include "sdk/cloud/model/ModelTypes.h"

/// What one login knows of its user's photos in the cloud: fetches it, stores it under that user's
/// number, and matches assets against it by second and size; by content only where these leave a
/// doubt, or the size alone is known. Lives on the filter's queue from login to logout; an answer
/// that comes later finds nobody.
class CloudPhotoIndex : public std::enable_shared_from_this<CloudPhotoIndex> {
 public:
  enum class Match {
    none,
    backedUp,  // was in the cloud once; it may have been deleted there since
    inCloud,   // is in the cloud's current photo list
  };
  /// Fast filter strings, each with the id of the file in the cloud.
  using Sent = QHash<QString, QString>;

  /// `changed` is called on the queue when there is something new to match against.
  CloudPhotoIndex(platform::Queue queue, int64_t uin, platform::Block changed);
  ~CloudPhotoIndex();

  /// Requests what is missing. True when assets can be matched.
  bool checkNetDataStatus();
  /// Before a pass: notes the assets that share their second and size with another.
  void findTwins(const ZVAssetInfoList& cameraRoll);
  /// A doubtful asset counts as backedUp until its content has been compared.
  Match match(const ZVAssetInfoPtr& asset);
  /// What the cloud's list has of an asset that matches as inCloud.
  ZelvarFilePtr fileOf(const ZVAssetInfo& asset) const;
  /// Once their matches have been copied into the fast filter set.
  void stopUsingIdLists() { NotUseIdFilter_ = true; }

  /// `sent` is what the cloud has got; null for a photo that was saved from there.
  void noteBackedUp(const ZVAssetInfo& asset, const ZelvarFilePtr& sent);
  qsizetype fastFilterCount() const { return cloudPhotosAndDownloadSet_.size(); }
  /// Writes the fast filter set now, if it has changed.
  void flush() { save_.runNow(); }

  /// Posts kCloudAlbumFetchFinishedNotification with the answer.
  void doRefreshCloudAlbum();
  /// `sentBefore` is what had been sent when the list was asked for.
  void setCloudPhotos(const ZelvarFileList& files, const Sent& sentBefore = {});
  /// Files have left the cloud: nothing matches as inCloud until a newer list has come.
  void invalidateCloudPhotos();
  /// The cloud may have been put back from a backup, and this phone may have no other reason to
  /// ask.
  void refreshLater();
  bool requestCloudPhotosFinish() const { return requestCloudPhotosFinish_; }
  /// How often the cloud has lost photos, so that what was sent before counts no more.
  int losses() const { return losses_; }

 private:
  enum class Fetch { missing, underWay, done };
  enum IdList { kIds, kIdsAndSize };
  struct CloudPhoto {
    /// Of the original, if it was compressed on its way.
    QByteArray sha;
    ZelvarFilePtr file;
  };

  /// A callback for any thread that runs the step on the queue.
  template <class... Arguments>
  auto onQueue(void (CloudPhotoIndex::*step)(Arguments...));

  bool isDoubtful(const ZVAssetInfo& asset) const;
  Match matchByContent(const ZVAssetInfoPtr& asset);
  Match matchWithOtherDate(const ZVAssetInfoPtr& asset);
  std::optional<ZelvarFilePtr> fileWithContent(const ZVAssetInfoPtr& asset);
  ZelvarFilePtr fileWithContent(int64_t size, const QByteArray& sha) const;
  bool isKnown(const QString& key) const {
    return cloudPhotosAndDownloadSet_.contains(key) || sent_.contains(key);
  }
  bool listHas(const QString& key) const;
  Match listed() const { return removalsListed_ == removals_ ? Match::inCloud : Match::backedUp; }
  void addFastFilterString(const QString& key);

  bool checkRequestCloudConfigGet();
  void requestCloudConfigGet(IdList list);
  void idListAnswered(IdList list, const QMap<QString, QString>& values,
                      const platform::Error& error);
  bool checkFilterIdWihtInfo(const ZVAssetInfo& asset) const;
  void requestFastFilter();
  void askForLoss();
  void fastFilterAnswered(const QSet<QString>& keys, bool finished, const platform::Error& error);
  void storageFastFilterSet();
  void forgetBackedUp();
  void cloudAlbumAnswered(const ZelvarFileList& files, uint64_t removals, const Sent& sentBefore,
                          const platform::Error& error);
  void settleSent(const Sent& sentBefore, const QSet<QString>& listedIds);
  void settleUnlisted();
  void retryLater();
  void lookDaily();

  const platform::Queue queue_;
  const int64_t uin_;
  const platform::Block changed_;

  std::array<Fetch, 2> idFetches_{};
  std::array<std::optional<QSet<QString>>, 2> idLists_;
  int requestAssetIdFailCount_ = 0;
  bool failRequestIdsMoreTime_ = false;
  bool NotUseIdFilter_ = false;

  /// Stored, so it holds only what the cloud has answered for: with the versions of its answers,
  /// the cloud can tell later whether it has lost any of that.
  QSet<QString> cloudPhotosAndDownloadSet_;
  /// What was sent and no list has named yet.
  Sent sent_;
  /// Of these, what has left the cloud before a list could name it.
  QSet<QString> unlisted_;
  Fetch fastFilterFetch_ = Fetch::missing;
  int fastFilterFailCount_ = 0;
  /// Photos may have left the cloud's list because the cloud has lost them.
  bool mayHaveLoss_ = true;
  int losses_ = 0;

  QSet<const ZVAssetInfo*> twins_;
  /// Assets that the cloud's list lacked. Their contents are not read for what is uploaded later.
  QSet<const ZVAssetInfo*> missing_;
  const std::shared_ptr<AssetDigests> digests_ = std::make_shared<AssetDigests>(queue_, changed_);

  /// The cloud's photo list by fast filter string.
  QMultiHash<QString, CloudPhoto> cloudPhotosSet_;
  /// The same photos by size.
  QMultiHash<int64_t, CloudPhoto> cloudContents_;
  bool requestCloudPhotosFinish_ = false;
  bool isRefreshing_ = false;
  bool needsRefresh_ = true;
  /// Removals heard of, and how many of them the photo list is known to reflect.
  uint64_t removals_ = 0;
  uint64_t removalsListed_ = 0;

  backup::PlannedStep save_{queue_};
  backup::PlannedStep retry_{queue_};
  backup::PlannedStep refresh_{queue_};
  backup::PlannedStep daily_{queue_};
};
