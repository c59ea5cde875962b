#pragma once

#include <QImage>
#include <QSet>
#include <atomic>
#include <mutex>

#include "platform/foundation/Error.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/OperationQueue.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/records/Settable.h"
#include "platform/media/Pictures.h"
#include "platform/photos/PhotoFolder.h"
#include "platform/photos/Snapshot.h"
#include "platform/photos/StoredAuthorization.h"

namespace platform::photos {

class FolderScanner;
class FolderWatcher;

/// Posted on the library's queue when snapshot() has a new answer, also after access was granted.
inline const QString kPhotoLibraryDidChange = QStringLiteral("PhotoLibraryDidChange");

inline const QString kPhotosErrorDomain = QStringLiteral("PhotosErrorDomain");
enum PhotosError { kNoAccess = 1, kRefusedByUser = 2, kNoMedia = 3, kDiskFailed = 4 };

/// Where an asset's bytes are. The file is the user's original: only read it.
struct Source {
  /// Null when the content is not at hand.
  QString path;
  int64_t size = 0;
  bool isInCloud = false;
};

/// What tests and the window's menu make the library do.
struct Conditions {
  /// Answers the questions in place of a person.
  std::optional<bool> consent;
  /// Identifiers of assets that need the network, and of those that have no file at all.
  QSet<QString> onlyInCloud;
  QSet<QString> withoutFile;
  double answerDelaySeconds = 0;
};

/// The phone's photos and videos: the files below photosFolder(). Any thread; completions run on
/// the library's own serial queue.
class PhotoLibrary : public std::enable_shared_from_this<PhotoLibrary> {
 public:
  using Created = std::function<void(const QString& localIdentifier, const Error& error)>;

  static const std::shared_ptr<PhotoLibrary>& shared();
  PhotoLibrary();
  ~PhotoLibrary();

  Authorization authorization() const { return access_.get(); }
  /// Asks the person once in the phone's life.
  void requestAuthorization(std::function<void(Authorization)> answer);
  /// As the phone's settings do.
  void setAuthorization(Authorization authorization);

  /// Empty without access. The first call waits until the folder has been read.
  SnapshotPtr snapshot();
  /// False while snapshot() would wait.
  bool isReady() const;
  /// Checks that the file is still the asset's, without reading it.
  Source source(const Asset& asset, bool networkAllowed = false);
  /// What lies at this path now. A file that was saved anew is another asset than before, and null
  /// for the moment until the library has taken it. Nullopt when the library has no such file.
  std::optional<AssetPtr> assetAt(const QString& path);
  /// Whether the asset's file has left its place so lately that the library may yet find it again.
  /// It posts kPhotoLibraryDidChange once it does.
  bool isLookingFor(const QString& localIdentifier);
  /// What has become of an asset that lay at this path until its file was renamed or moved: the one
  /// file of its size and date. Null when the asset is still there, or gone. Looks at all assets.
  AssetPtr movedAsset(const QString& localIdentifier, const QString& path);
  /// Upright, a video's first frame; null when there is none. Decodes on the caller's thread.
  QImage image(const Asset& asset, const media::Target& target);
  /// Answers once, on any thread, unless it is cancelled before it begins. Never waits.
  OperationQueue::Handle requestImage(const QString& localIdentifier, const media::Target& target,
                                      std::function<void(const QImage&)> answer);

  /// Copies the file into the library, unless it lies there; fails when it is not of the type.
  /// Without a name the copy has the file's own.
  void createAssetFromFile(const QString& path, MediaType type, Created done,
                           const QString& name = {});
  /// The bytes of a picture file.
  void createAssetFromData(const QByteArray& bytes, Created done);
  /// Asks the person, then moves the files to the trash. A file that was rewritten meanwhile stays.
  void deleteAssets(Assets assets, std::function<void(const Error&)> done);

  /// Follows what other programs do to the folder. Call once, on the main thread of a real run.
  void watchFolder();
  /// Looks at the folder again soon, as after a change. Simulations call it in place of the watch.
  void rescan();

  Settable<Conditions> conditions;

 private:
  using Write = std::function<bool(const std::filesystem::path&)>;

  /// Runs the work on the queue, unless the library has gone.
  void later(double seconds, std::function<void(PhotoLibrary&)> work);
  void ask(std::function<void(std::function<void(bool)>)> question,
           std::function<void(PhotoLibrary&, bool)> answered);

  // On the queue:
  void scan();
  void applyAuthorization(Authorization authorization);
  void create(const std::string& name, const Write& write, const Created& done);
  Error moveToTrash(const Assets& assets);

  const PhotoFolder folder_;
  const Queue queue_{QStringLiteral("photo-library")};
  OperationQueue decoders_{4};
  StoredAuthorization access_{"photo-access"};
  std::atomic<bool> isScanPlanned_ = false;
  std::atomic<bool> hasUnsettledFiles_ = false;
  Settable<SnapshotPtr> snapshot_;
  // Owned by the queue:
  const std::unique_ptr<FolderScanner> scanner_;
  std::shared_ptr<FolderWatcher> watcher_;
  std::vector<std::function<void(Authorization)>> waitingForAccess_;

  Observer observer_{this};
};

}  // namespace platform::photos
