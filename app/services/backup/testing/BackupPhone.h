#pragma once

#include <map>
#include <set>

#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/testing/World.h"

class CloudSettingManager;

namespace app::testing {

/// A signed-in phone with the backup running and a camera roll that the test fills. Assets are
/// known by their file names. Drive it from the test's thread.
class BackupPhone {
 public:
  using Names = std::set<std::string>;
  enum class Kind { photo, screenshot, lowQuality, video };

  explicit BackupPhone(World& world, PhoneOptions options = {});

  /// Each new asset is taken a minute after the one before. A video is only bytes.
  std::string add(Kind kind = Kind::photo, size_t videoBytes = 3000);
  Names addPhotos(int count);
  /// Any file; `seconds` since 1970 become its date.
  void addFile(const std::string& name, const std::string& content, int64_t seconds);
  // As other programs do, past the app.
  void remove(const std::string& name);
  /// Writes other content of the same size over it. Its date stays too, or moves by a nanosecond.
  void edit(const std::string& name, bool keepsDate);
  void rename(const std::string& from, const std::string& to);
  /// Takes out the disk with the camera roll, or puts it back. Add nothing in between.
  void setPlugged(bool isPlugged);
  /// The assets that the test has added and not removed, with their contents.
  const std::map<std::string, std::string>& originals() const { return originals_; }
  std::filesystem::path pathOf(const std::string& name) const { return folder_ / name; }

  void change(const std::function<void(CloudSettingManager&)>& settings);
  void switchBackupOn(int64_t assetType = 3);
  void setCellular(bool isCellular);
  void setBattery(double level, bool isCharging = false);

  ZVAlbumBackupManager& engine();
  ZVPhotoFilterManager& filter();
  static Names namesOf(const ZVAssetInfoList& assets);
  /// What the cleaner would offer.
  Names inCloud() { return namesOf(filter().result()->inCloudAssetInfos); }
  /// Lets so much time pass that a backup without faults has done what it can.
  void settle() { world_.machine.runFor(std::chrono::seconds(50)); }
  /// False when it doesn't come true in time.
  bool waitUntil(const std::function<bool()>& condition,
                 base::Millis limit = std::chrono::minutes(5)) {
    return world_.machine.runUntil(condition, limit);
  }

  /// Puts the asset into the cloud as another device would have. Without its date only the
  /// content tells that it is the same.
  void putInCloud(const std::string& name, bool withDate = true, uint64_t user = World::kUser);
  /// As another device does: this phone is not told.
  void deleteInCloud(const std::string& name, uint64_t user = World::kUser);
  /// Opens the cleaner, selects all and agrees to everything. Gives what has left the phone.
  Names clean();
  /// The user's pictures and videos by name, with their contents: empty where that is not whole.
  std::multimap<std::string, std::string> cloudFiles(uint64_t user = World::kUser);
  Names cloudNames(uint64_t user = World::kUser);
  /// How many checks before an upload have reached the service since its start.
  size_t checks();

  Phone& phone;

 private:
  void didAdd(const std::string& name);
  void rescan();

  World& world_;
  const std::filesystem::path folder_;
  std::map<std::string, std::string> originals_;
  int lastNumber_ = 0;
  int lastEdit_ = 1'000'000;
};

}  // namespace app::testing
