#include "app/services/backup/cleaner/ZVLocalAssetStorage.h"

#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

using platform::Queue;

namespace {

/// The service reads the content of each before it answers, and the link waits only so long.
constexpr qsizetype kMostAskedAbout = 20;

}  // namespace

struct ZVLocalAssetStorage::Check {
  Finish finish;
  /// What the user has asked to delete, also if the list has dropped some of it since.
  PhotoSelection selected;
  /// Whose contents the cloud's list names.
  ItemSet photos;
  /// What the list names for them, until the service has been asked.
  ZelvarFileList files;
  /// The digests that the service has confirmed.
  QSet<QByteArray> held;

  /// Reads the photos anew: a digest from earlier may be of other content.
  void compare(const ZelvarFileList& cloudFiles, const std::weak_ptr<const void>& asker) {
    QSet<QByteArray> listed;
    for (const ZelvarFilePtr& file : cloudFiles) listed << file->sha();
    QSet<QByteArray> found;
    for (const ZVAssetInfoPtr& photo : selected.photos()) {
      if (asker.expired()) return;
      if (!photo->calculateSha() || !listed.contains(photo->sha())) continue;
      photos.add(photo);
      found << photo->sha();
    }
    std::ranges::copy_if(cloudFiles, std::back_inserter(files),
                         [&](const ZelvarFilePtr& file) { return found.contains(file->sha()); });
  }
};

ZVLocalAssetStorage::ZVLocalAssetStorage() {
  ZVPhotoFilterManager::sharedInstance()->doRefreshCloudAlbum();
}

void ZVLocalAssetStorage::reloadData() {
  const ZVPhotoFilterManager::ResultPtr lists = ZVPhotoFilterManager::sharedInstance()->result();
  if (lists->inCloudAssetInfos != inCloud_) {
    inCloud_ = lists->inCloudAssetInfos;
    days_ = ZVAlbumFileListHandleForIPhone(inCloud_, ZVAssetFilterType::images).fileList();
    numberOfPhotos_ = 0;
    for (const ZVAssetInfoList& day : days_.sections) numberOfPhotos_ += day.size();
    selectedItems_.keepOnly(inCloud_);
  }
  didUpdatePhotos();
}

bool ZVLocalAssetStorage::didSynchronized() const {
  return numberOfPhotos_ > 0 || ZVPhotoFilterManager::sharedInstance()->filterStatus() ==
                                    ZVPhotoFilterManager::Status::done;
}

void ZVLocalAssetStorage::verifySelection(Finish finish) {
  // The first request may join one that was under way, and miss what another device has deleted
  // since that began. The second begins after this call.
  fetchCloudFiles(finish, [this, finish](const ZelvarFileList&) {
    fetchCloudFiles(
        finish, [this, finish](const ZelvarFileList& files) { compareSelection(files, finish); });
  });
}

void ZVLocalAssetStorage::fetchCloudFiles(const Finish& failed,
                                          std::function<void(const ZelvarFileList&)> fetched) {
  const auto answered = answering(failed, std::move(fetched));
  base::shared<ZelvarSDK>()->fetchFileListRecursively(
      kPicturesAndVideos, [answered](const ZelvarFileList& files, bool, bool finished, auto,
                                     const platform::Error& error) {
        if (finished) answered(files, error);
      });
}

std::function<void(const ZelvarFileList&, const platform::Error&)> ZVLocalAssetStorage::answering(
    const Finish& failed, std::function<void(const ZelvarFileList&)> fetched) {
  return platform::onMain(
      weakly([failed, fetched](const ZelvarFileList& files, const platform::Error& error) {
        error ? failed(false, "无法核对云端照片，请检查网络后重试") : fetched(files);
      }));
}

void ZVLocalAssetStorage::compareSelection(const ZelvarFileList& cloudFiles, const Finish& finish) {
  const auto check = std::make_shared<Check>(Check{.finish = finish, .selected = selectedItems_});
  const auto compared = platform::onMain(weakly([this, check] { confirmFiles(check); }));
  Queue::global().async([cloudFiles, check, compared, asker = weak_from_this()] {
    check->compare(cloudFiles, asker);
    compared();
  });
}

/// The list is what the phone remembers, brought up to date by what the service says has changed. A
/// cloud that was restored from a backup says nothing of what it has lost by that.
void ZVLocalAssetStorage::confirmFiles(const std::shared_ptr<Check>& check) {
  if (check->files.isEmpty()) return deselectMissing(*check);
  const ZelvarFileList batch = check->files.mid(0, kMostAskedAbout);
  check->files.remove(0, batch.size());
  base::shared<ZelvarSDK>()->fetchFileInfo(
      batch, answering(check->finish, [this, check](const ZelvarFileList& files) {
        for (const ZelvarFilePtr& file : files) check->held << file->sha();
        confirmFiles(check);
      }));
}

void ZVLocalAssetStorage::deselectMissing(Check& check) {
  check.selected.add(selectedItems_.photos());
  ZVAssetInfoList missing = check.selected.photos();
  std::erase_if(missing, [&](const ZVAssetInfoPtr& photo) {
    return check.photos.contains(photo) && check.held.contains(photo->sha());
  });
  if (missing.empty()) return check.finish(true, {});
  deselectItems(missing);
  ZVPhotoFilterManager::sharedInstance()->doRefreshCloudAlbum();
  check.finish(false, QString("有%1张照片不在云端，已取消选择").arg(missing.size()));
}
