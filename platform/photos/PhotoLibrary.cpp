#include "platform/photos/PhotoLibrary.h"

#include "base/CopyFile.h"
#include "base/Files.h"
#include "base/Log.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Convert.h"
#include "platform/foundation/text/Dates.h"
#include "platform/media/MediaNames.h"
#include "platform/media/Videos.h"
#include "platform/photos/Asset.h"
#include "platform/photos/Consent.h"
#include "platform/photos/FolderScanner.h"
#include "platform/photos/FolderWatcher.h"
#include "platform/photos/RecentThumbnails.h"

namespace platform::photos {
namespace {

namespace fs = std::filesystem;

/// Joins the events of one copy, and is how long a new file has to stay the same.
constexpr double kScanDelaySeconds = 0.5;

Error failure(PhotosError code, const QString& text) {
  return {kPhotosErrorDomain, code, text};
}

/// A name that the library lists as this type, whatever the file was called.
std::string nameInLibrary(const QString& path, MediaType type) {
  QString name = path.section('/', -1);
  if (name.startsWith('.')) name.prepend('_');
  if (mediaTypeOf(name.toStdString()) != type) name += type == MediaType::video ? ".mp4" : ".jpg";
  return files::safeName(name).toStdString();
}

}  // namespace

const std::shared_ptr<PhotoLibrary>& PhotoLibrary::shared() {
  return base::shared<PhotoLibrary>();
}

PhotoLibrary::PhotoLibrary()
    : folder_(photosFolder().toStdString(), rootFolder().toStdString() + "/photo-links"),
      scanner_(std::make_unique<FolderScanner>(folder_,
                                               rootFolder().toStdString() + "/photo-index.db")) {
  // The watch misses what happens on a network disk.
  observer_.observe(kApplicationWillEnterForeground, [this](const Notification&) { rescan(); });
}

PhotoLibrary::~PhotoLibrary() = default;

void PhotoLibrary::later(double seconds, std::function<void(PhotoLibrary&)> work) {
  queue_.after(seconds, [weak = weak_from_this(), work = std::move(work)] {
    if (const auto self = weak.lock()) work(*self);
  });
}

void PhotoLibrary::ask(std::function<void(std::function<void(bool)>)> question,
                       std::function<void(PhotoLibrary&, bool)> answered) {
  const auto answer = [weak = weak_from_this(), answered = std::move(answered)](bool yes) {
    const auto self = weak.lock();
    if (!self) return;
    self->later(self->conditions.get().answerDelaySeconds,
                [answered, yes](PhotoLibrary& library) { answered(library, yes); });
  };
  if (const auto consent = conditions.get().consent) return answer(*consent);
  Queue::main().async([question = std::move(question), answer] { question(answer); });
}

void PhotoLibrary::requestAuthorization(std::function<void(Authorization)> answer) {
  later(0, [answer = std::move(answer)](PhotoLibrary& library) {
    library.waitingForAccess_.push_back(answer);
    if (library.authorization() != Authorization::notDetermined) {
      return library.applyAuthorization(library.authorization());
    }
    if (library.waitingForAccess_.size() > 1) return;
    library.ask(askForAccess, [](PhotoLibrary& asked, bool granted) {
      asked.setAuthorization(granted ? Authorization::authorized : Authorization::denied);
    });
  });
}

void PhotoLibrary::setAuthorization(Authorization authorization) {
  if (!access_.set(authorization)) return;
  later(0, [authorization](PhotoLibrary& library) {
    library.applyAuthorization(authorization);
    NotificationCenter::shared()->post(kPhotoLibraryDidChange);
  });
}

void PhotoLibrary::applyAuthorization(Authorization authorization) {
  for (const auto& answer : std::exchange(waitingForAccess_, {})) {
    if (answer) answer(authorization);
  }
}

SnapshotPtr PhotoLibrary::snapshot() {
  if (authorization() != Authorization::authorized) return std::make_shared<const Snapshot>();
  if (SnapshotPtr current = snapshot_.get()) return current;
  queue_.sync([this] {
    if (!snapshot_.get()) scan();
  });
  return snapshot_.get();
}

bool PhotoLibrary::isReady() const {
  return authorization() != Authorization::authorized || snapshot_.get();
}

void PhotoLibrary::watchFolder() {
  const auto watcher = std::make_shared<FolderWatcher>([weak = weak_from_this()] {
    if (const auto self = weak.lock()) self->rescan();
  });
  later(0, [watcher](PhotoLibrary& library) { library.watcher_ = watcher; });
  rescan();
}

void PhotoLibrary::rescan() {
  if (isScanPlanned_.exchange(true)) return;
  later(kScanDelaySeconds, [](PhotoLibrary& library) {
    library.isScanPlanned_ = false;
    // Until somebody has asked for a snapshot there is nothing to keep current.
    if (library.snapshot_.get()) library.scan();
  });
}

void PhotoLibrary::scan() {
  const PhotoFolder::Listing listing = folder_.list();
  const bool watchesMore = watcher_ && watcher_->watch(listing.folders);
  const FolderScanner::Result result = scanner_->scan(listing.files);
  if (watchesMore || result.hasUnsettledFiles) rescan();
  // Set before the snapshot that lacks these files, and cleared after the one that has them.
  if (result.hasUnsettledFiles) hasUnsettledFiles_ = true;
  const bool isFirst = result.snapshot && !snapshot_.set(result.snapshot);
  const bool hadUnsettledFiles = hasUnsettledFiles_.exchange(result.hasUnsettledFiles);
  const bool isNews = result.snapshot || (hadUnsettledFiles && !result.hasUnsettledFiles);
  if (isNews && !isFirst) NotificationCenter::shared()->post(kPhotoLibraryDidChange);
}

Source PhotoLibrary::source(const Asset& asset, bool networkAllowed) {
  const Conditions now = conditions.get();
  if (authorization() != Authorization::authorized) return {};
  if (now.withoutFile.contains(asset.localIdentifier)) return {};
  if (!networkAllowed && now.onlyInCloud.contains(asset.localIdentifier))
    return {.isInCloud = true};
  if (!folder_.holds(asset.file)) {
    rescan();
    return {};
  }
  return {folder_.pathOf(asset.file), asset.file.size};
}

std::optional<AssetPtr> PhotoLibrary::assetAt(const QString& path) {
  if (authorization() != Authorization::authorized) return std::nullopt;
  const auto file = folder_.find(path.toStdString());
  if (!file || file->size == 0) return std::nullopt;
  const AssetPtr asset = snapshot()->assetWithIdentifier(identifierOf(*file));
  if (!asset) rescan();
  return asset;
}

bool PhotoLibrary::isLookingFor(const QString& localIdentifier) {
  if (authorization() != Authorization::authorized) return false;
  const AssetPtr known = snapshot()->assetWithIdentifier(localIdentifier);
  if (!known) return hasUnsettledFiles_;
  if (folder_.holds(known->file)) return false;
  // So that the scan posts also when it finds the file back in its place.
  hasUnsettledFiles_ = true;
  rescan();
  return true;
}

AssetPtr PhotoLibrary::movedAsset(const QString& localIdentifier, const QString& path) {
  const SnapshotPtr current = snapshot();
  if (current->assetWithIdentifier(localIdentifier)) return nullptr;
  const std::string before = folder_.relativePathOf(path.toStdString());
  if (before.empty()) return nullptr;
  const std::string name = fs::path(before).filename();
  AssetPtr found;
  // As a rule only the album is another, and the digests of 50,000 files would take their time.
  for (const bool keepsName : {true, false}) {
    for (const AssetPtr& asset : current->cameraRoll()->assets) {
      const FileVersion& file = asset->file;
      if (file.relativePath.ends_with(name) != keepsName) continue;
      if (identifierOf({before, file.size, file.modifiedNs}) != localIdentifier) continue;
      if (found) return nullptr;
      found = asset;
    }
    if (found) break;
  }
  return found;
}

QImage PhotoLibrary::image(const Asset& asset, const media::Target& target) {
  const QString path = source(asset, true).path;
  if (path.isNull()) return {};
  return asset.mediaType == MediaType::video ? media::firstFrame(path, target)
                                             : media::readPicture(path, target);
}

OperationQueue::Handle PhotoLibrary::requestImage(const QString& localIdentifier,
                                                  const media::Target& target,
                                                  std::function<void(const QImage&)> answer) {
  return decoders_.add({.start = [weak = weak_from_this(), localIdentifier, target,
                                  answer = std::move(answer)](const OperationQueue::Done&) {
    const auto self = weak.lock();
    if (!self) return;
    const AssetPtr asset = self->snapshot()->assetWithIdentifier(localIdentifier);
    const QImage image = asset ? self->image(*asset, target) : QImage();
    base::shared<RecentThumbnails>()->add(localIdentifier, image);
    answer(image);
  }});
}

void PhotoLibrary::createAssetFromFile(const QString& path, MediaType type, Created done,
                                       const QString& name) {
  later(conditions.get().answerDelaySeconds, [=](PhotoLibrary& library) {
    const bool isPicture = media::isRawPictureName((name.isEmpty() ? path : name).toStdString()) ||
                           media::probePicture(path).has_value();
    const bool isOfType = (type == MediaType::image && isPicture) ||
                          (type == MediaType::video && media::probeVideo(path));
    if (!isOfType) return done({}, failure(kNoMedia, "这个文件不是照片或视频"));
    // A cloud file's copy on the phone may be the photo that it was uploaded from.
    const auto own = library.folder_.find(path.toStdString());
    if (own && library.authorization() == Authorization::authorized) {
      return done(identifierOf(*own), {});
    }
    const auto copy = [&](const fs::path& to) { return base::copyFile(path.toStdString(), to); };
    library.create(nameInLibrary(name.isEmpty() ? path : name, type), copy, done);
  });
}

void PhotoLibrary::createAssetFromData(const QByteArray& bytes, Created done) {
  later(conditions.get().answerDelaySeconds, [=](PhotoLibrary& library) {
    const QString extension = media::pictureExtension(bytes);
    if (extension.isEmpty()) return done({}, failure(kNoMedia, "这个文件不是照片或视频"));
    const auto write = [&](const fs::path& to) {
      const auto file = base::File::open(to, base::FileMode::write);
      return file && file->write(viewOf(bytes));
    };
    const QString name = "IMG_" + now().toString("yyyyMMdd_HHmmss.") + extension;
    library.create(name.toStdString(), write, done);
  });
}

void PhotoLibrary::create(const std::string& name, const Write& write, const Created& done) {
  if (authorization() != Authorization::authorized) {
    return done({}, failure(kNoAccess, "没有访问照片的权限"));
  }
  const auto file = folder_.add(name, write);
  if (!file) return done({}, failure(kDiskFailed, "无法写入照片文件夹"));
  scanner_->settle(*file);
  scan();
  done(identifierOf(*file), {});
}

void PhotoLibrary::deleteAssets(Assets assets, std::function<void(const Error&)> done) {
  if (assets.empty()) return later(0, [done](PhotoLibrary&) { done({}); });
  const size_t count = assets.size();
  ask([count](auto answer) { askToDelete(count, std::move(answer)); },
      [assets = std::move(assets), done](PhotoLibrary& library, bool agreed) {
        done(agreed ? library.moveToTrash(assets) : failure(kRefusedByUser, "已取消"));
      });
}

Error PhotoLibrary::moveToTrash(const Assets& assets) {
  if (authorization() != Authorization::authorized) return failure(kNoAccess, "没有访问照片的权限");
  scan();  // an edit may have kept size and date
  const auto failed = std::ranges::count_if(assets, [this](const AssetPtr& asset) {
    const AssetPtr now = snapshot()->assetWithIdentifier(asset->localIdentifier);
    const bool isEdited = now && now->changedNs != asset->changedNs;
    return folder_.holds(asset->file) && (isEdited || !folder_.moveToTrash(asset->file));
  });
  scan();
  return failed == 0 ? Error() : failure(kDiskFailed, QString("有%1个项目无法删除").arg(failed));
}

}  // namespace platform::photos
