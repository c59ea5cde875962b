#include <gtest/gtest.h>

#include <QFileInfo>

#include "app/common/NotificationNames.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/backup/testing/BackupPhone.h"
#include "base/Files.h"
#include "base/RandomSource.h"
#include "base/testing/QuietLog.h"
#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "platform/photos/PhotoLibrary.h"

using namespace app::testing;
using namespace std::chrono_literals;
using Kind = BackupPhone::Kind;
using Names = BackupPhone::Names;

namespace {

/// One phone that two people share for a week in which everything goes wrong. It keeps its own
/// account of what the rules admit, and compares the clouds with that.
class Week {
 public:
  explicit Week(uint64_t seed) : world_(seed) {}

  void live() {
    const int64_t end = world_.machine.clock().monotonicMs() + base::Millis(7 * 24h).count();
    changeSettings();
    while (world_.machine.clock().monotonicMs() < end && !::testing::Test::HasFailure()) {
      // Things happen in bursts, so that they meet uploads and one another half-way.
      for (uint64_t left = 4 + draw(12); left > 0; --left) {
        happen();
        pass(base::Millis(draw(1 << draw(13))));
        checkSafety();
      }
      if (draw(2) == 0) recover();
      expectProgress();
      rest();
    }
    for (int each = 0; each < 2; ++each) {
      changeUser();
      recover();
      expectProgress();
    }
    checkSafety();
    for (const auto& [name, content] : backup_.originals()) {
      EXPECT_EQ(base::readFile(backup_.pathOf(name)), content) << name << " was changed";
    }
  }

 private:
  /// One content that a photo has had, by the index in versions_.
  using Versions = std::set<size_t>;
  struct Version {
    std::string name;
    Kind kind;
  };
  struct User {
    uint64_t number;
    int64_t assetType = 0;
    bool allNetworks = false;
    bool lowBattery = false;
    bool smartFilter = false;
    bool isPaused = false;
    /// What the rules have admitted at some moment while this user was signed in.
    Versions admitted = {};
    /// Photos that this user has deleted in the cloud, which may stay away.
    Names unwanted = {};
  };
  /// Since the process began.
  struct Successes {
    std::map<std::pair<uint64_t, std::string>, int> counts;
    platform::Observer observer;
  };

  uint64_t draw(uint64_t count) { return world_.machine.random().below(count); }
  void pass(base::Millis time) {
    world_.machine.runFor(time);
    if (!world_.isOnline()) restoredMs_ += time.count();  // the phone finds out nothing meanwhile
  }

  void happen() {
    static constexpr void (Week::*kEvents[])() = {
        &Week::takePhotos,    &Week::takePhotos,    &Week::takePhotos,      &Week::takePhotos,
        &Week::deletePhoto,   &Week::changeNetwork, &Week::changeBattery,   &Week::changeSettings,
        &Week::pauseOrResume, &Week::killPhone,     &Week::changeUser,      &Week::addFault,
        &Week::addFault,      &Week::killService,   &Week::recover,         &Week::recover,
        &Week::takeTwin,      &Week::editPhoto,     &Week::editPhoto,       &Week::unplugDisk,
        &Week::setClock,      &Week::clean,         &Week::deleteElsewhere, &Week::enlargePhoto,
        &Week::enlargePhoto,  &Week::renamePhoto,   &Week::renamePhoto,     &Week::withdrawAccess,
        &Week::restoreCloud};
    (this->*kEvents[draw(std::size(kEvents))])();
  }

  void takePhotos() {
    constexpr Kind kKinds[] = {Kind::photo,      Kind::photo,      Kind::photo,
                               Kind::screenshot, Kind::lowQuality, Kind::video};
    for (uint64_t left = 1 + draw(3); left > 0; --left) {
      const Kind kind = kKinds[draw(std::size(kKinds))];
      noteVersion(backup_.add(kind, draw(8) == 0 ? 1'200'000 : 3000), kind);
    }
    noteAdmitted();
    if (draw(2) == 0) pass(900ms);  // until the library is about to list them
  }

  /// Of the same second and size as all others of its kind.
  void takeTwin() {
    const std::string name = "Photo_" + std::to_string(100'000 + versions_.size()) + ".jpg";
    backup_.addFile(name, name, 1'400'000'000);
    noteVersion(name, Kind::photo);
    noteAdmitted();
  }

  void noteVersion(const std::string& name, Kind kind) {
    current_[name] = byContent_[backup_.originals().at(name)] = versions_.size();
    versions_.push_back({firstNameOf(name), kind});
  }

  /// Before it was renamed: "IMG_1-2.jpg" was "IMG_1.jpg".
  static std::string firstNameOf(const std::string& name) {
    return name.substr(0, name.find_first_of("-.")) + name.substr(name.rfind('.'));
  }

  std::optional<std::string> anyPhoto() {
    const auto& originals = backup_.originals();
    if (originals.empty()) return std::nullopt;
    const uint64_t age = draw(std::min<size_t>(originals.size(), 6));
    return std::next(originals.rbegin(), static_cast<ptrdiff_t>(age))->first;
  }

  void deletePhoto() {
    if (const auto name = anyPhoto()) backup_.remove(*name);
  }

  void editPhoto() {
    const auto name = anyPhoto();
    if (!name) return;
    backup_.edit(*name, draw(2) == 0);
    noteVersion(*name, versions_[current_.at(*name)].kind);
    noteAdmitted();
    editedMs_ = world_.machine.clock().monotonicMs();
  }

  /// Another program saves it anew.
  void enlargePhoto() {
    const auto name = anyPhoto();
    if (!name) return;
    const QFileInfo file(backup_.pathOf(*name));
    const std::string& content = backup_.originals().at(*name);
    backup_.addFile(*name, content + std::to_string(versions_.size()),
                    file.lastModified().toSecsSinceEpoch() + static_cast<int64_t>(draw(2)));
    noteVersion(*name, versions_[current_.at(*name)].kind);
    noteAdmitted();
    editedMs_ = world_.machine.clock().monotonicMs();
  }

  void renamePhoto() {
    const auto name = anyPhoto();
    if (!name) return;
    const std::string first = firstNameOf(*name);
    std::string other = first;
    other.insert(first.rfind('.'), '-' + std::to_string(++renames_[first]));
    backup_.rename(*name, other);
    current_[other] = current_.at(*name);
  }

  void withdrawAccess() {
    using platform::photos::Authorization;
    const auto set = [this](Authorization access) {
      backup_.phone.run(
          [=] { platform::photos::PhotoLibrary::shared()->setAuthorization(access); });
    };
    set(Authorization::denied);
    pass(base::Millis(draw(1 << draw(13))));
    set(Authorization::authorized);
  }

  void unplugDisk() {
    backup_.setPlugged(false);
    if (draw(3) == 0) killPhone();
    pass(5s);
    if (knowsCloud()) {
      EXPECT_EQ(backup_.inCloud(), Names()) << "the cleaner offers what is not there";
    }
    backup_.setPlugged(true);
  }

  void clean() {
    const Names gone = backup_.clean();
    const Versions safe = held(*user_);
    for (const std::string& name : gone)
      EXPECT_TRUE(safe.contains(current_.at(name))) << "the cleaner has deleted " << name;
  }

  /// On another device. Twins are left alone: a new one would count as the deleted.
  void deleteElsewhere() {
    const auto files = backup_.cloudFiles(user_->number);
    if (files.empty()) return;
    const auto& [name, content] =
        *std::next(files.begin(), static_cast<ptrdiff_t>(draw(files.size())));
    const std::string& original = versions_[byContent_.at(content)].name;
    if (original.starts_with("Photo_")) return;
    user_->unwanted.insert(original);
    backup_.deleteInCloud(name, user_->number);
  }

  void setClock() {
    const int64_t change = static_cast<int64_t>(draw(base::Millis(72h).count())) - 36 * 3'600'000;
    world_.machine.setWallMs(world_.machine.clock().wallMs() + change);
  }

  void changeNetwork() {
    const uint64_t kind = draw(3);
    world_.setOnline(kind != 0);
    isCellular_ = kind == 1;
    if (isCellular_) backup_.setCellular(true);
  }

  void changeBattery() {
    isBatteryLow_ = draw(2) == 0;
    backup_.setBattery(isBatteryLow_ ? 0.1 : 0.8);
  }

  void changeSettings() {
    User& user = *user_;
    user.assetType = std::array{0, 1, 2, 3, 3, 3}[draw(6)];
    user.allNetworks = draw(2) == 0;
    user.lowBattery = draw(2) == 0;
    user.smartFilter = draw(3) == 0;
    // Type and filter are stored one after the other; never admit more in between.
    backup_.change([&](CloudSettingManager& settings) {
      if (user.smartFilter) settings.setIntelligentFilter(true);
      settings.setBackupAssetType(user.assetType);
      settings.setIntelligentFilter(user.smartFilter);
      settings.setAutoBackupAllNet(user.allNetworks);
      settings.setBackupEnableWhenLowBattery(user.lowBattery);
    });
    noteAdmitted();
    notePause();
  }

  void pauseOrResume() {
    ZVAlbumBackupManager& engine = backup_.engine();
    backup_.phone.run([&] { user_->isPaused ? engine.resumeBackup() : engine.pauseBackup(); });
    notePause();
  }

  /// Whether a pause is taken, or ended by switching the backup off, depends on the status.
  void notePause() {
    pass(1ms);
    user_->isPaused = backup_.engine().getStatus() == ZVAlbumBackupManager::Status::paused;
  }

  void killPhone() {
    backup_.phone.kill();
    pass(base::Millis(draw(3000)));
    start();
  }

  void start() {
    backup_.phone.start();
    isCellular_ = isBatteryLow_ = false;
    if (!backup_.phone.isSignedIn()) signIn();
    expectPauseKept();
  }

  void changeUser() {
    backup_.phone.signOut();
    user_ = user_ == &users_[0] ? &users_[1] : &users_[0];
    signIn();
    expectPauseKept();
    if (user_->assetType == 0 && draw(2) == 0) changeSettings();
  }

  void signIn() {
    world_.setOnline(true);
    isCellular_ = false;
    noteAdmitted();
    backup_.phone.signIn(user_->number);
  }

  void expectPauseKept() {
    const bool wasPaused = user_->isPaused;
    notePause();
    EXPECT_EQ(user_->isPaused, wasPaused);
  }

  void addFault() {
    using Fault = service::AccessFault::Kind;
    constexpr Fault kFaults[] = {Fault::late,  Fault::never,  Fault::businessCode,
                                 Fault::empty, Fault::twice,  Fault::closeAfter,
                                 Fault::close, Fault::damaged};
    constexpr const char* kCommands[] = {"2803", "2803", "26113", "26114", "207001"};
    world_.home.faults().add({.kind = kFaults[draw(std::size(kFaults))],
                              .value = static_cast<int64_t>(1000 + draw(8000)),
                              .times = static_cast<int>(1 + draw(6)),
                              .command = kCommands[draw(std::size(kCommands))]});
  }

  void killService() {
    world_.home.kill();
    pass(base::Millis(draw(1 << draw(18))));
    world_.home.start();
  }

  /// From a copy that lacks what has happened since.
  void restoreCloud() {
    const base::testing::TempFolder copy;
    world_.home.copyCloud(world_.home.folder(), copy / "cloud");
    static constexpr void (Week::*kEvents[])() = {
        &Week::takePhotos, &Week::takePhotos,      &Week::editPhoto,    &Week::killPhone,
        &Week::clean,      &Week::deleteElsewhere, &Week::enlargePhoto, &Week::takeTwin,
        &Week::addFault,   &Week::renamePhoto,     &Week::recover};
    for (uint64_t left = draw(8); left > 0; --left) {
      (this->*kEvents[draw(std::size(kEvents))])();
      pass(base::Millis(draw(1 << draw(18))));
    }
    world_.home.copyCloud(copy / "cloud", world_.home.folder());
    ++restores_;
    restoredMs_ = world_.machine.clock().monotonicMs();
  }

  /// After a while the phone has found out what a cloud has lost that was put back. Until then it
  /// sorts nothing.
  bool knowsCloud() const { return world_.machine.clock().monotonicMs() - restoredMs_ > 700'000; }

  void recover() {
    world_.setOnline(true);
    isCellular_ = isBatteryLow_ = false;
    backup_.setBattery(1);
    if (user_->isPaused) pauseOrResume();
  }

  /// The phone spends most of the time between two bursts switched off, and then may run on.
  void rest() {
    if (draw(4) == 0) return pass(std::chrono::minutes(draw(20)));
    backup_.phone.kill();
    pass(std::chrono::hours(draw(48)));
    start();
  }

  Versions wanted() const {
    Versions versions;
    for (const auto& [name, content] : backup_.originals()) {
      const size_t version = current_.at(name);
      const Kind kind = versions_[version].kind;
      // Bytes that are no video have no size in pixels, which is not low quality.
      if (user_->smartFilter && (kind == Kind::screenshot || kind == Kind::lowQuality)) continue;
      if (user_->assetType & (kind == Kind::video ? 2 : 1)) versions.insert(version);
    }
    return versions;
  }

  void noteAdmitted() { user_->admitted.merge(wanted()); }

  /// While the rules allow it everything arrives, without anybody touching the phone. While they
  /// don't, nothing is begun.
  void expectProgress() {
    world_.home.faults().clear();
    const bool mayRun = world_.isOnline() && !user_->isPaused && user_->assetType != 0 &&
                        (!isCellular_ || user_->allNetworks) &&
                        (!isBatteryLow_ || user_->lowBattery);
    if (!mayRun) {
      pass(2min);  // for a request that was under way
      const size_t checks = backup_.checks();
      pass(3min);
      EXPECT_EQ(backup_.checks(), checks) << "the backup ran against the rules";
      return;
    }
    Versions versions = wanted();
    std::erase_if(versions, [this](size_t version) {
      return user_->unwanted.contains(versions_[version].name);
    });
    const auto missing = [&] {
      std::set<std::string> names;
      const Versions there = held(*user_);
      for (const size_t version : versions) {
        if (!there.contains(version)) names.insert(versions_[version].name);
      }
      return names;
    };
    for (auto wait = 2s; !missing().empty(); wait *= 2) {
      ASSERT_LT(wait, 10h) << ::testing::PrintToString(missing())
                           << " are missing, and the backup stands still in status "
                           << static_cast<int>(backup_.engine().getStatus()) << ", the filter in "
                           << static_cast<int>(backup_.filter().filterStatus());
      pass(wait);
    }
  }

  /// What lies in the user's cloud.
  Versions held(const User& user) {
    Versions held;
    for (const auto& [name, content] : backup_.cloudFiles(user.number)) {
      const auto version = byContent_.find(content);
      if (version == byContent_.end()) {
        ADD_FAILURE() << name << " is not whole";
        continue;
      }
      EXPECT_TRUE(user.admitted.contains(version->second))
          << name << " is not for user " << user.number;
      EXPECT_TRUE(held.insert(version->second).second) << name << " is there twice";
    }
    return held;
  }

  void checkSafety() {
    const Names offered = backup_.inCloud();
    // Until the phone has noticed an edit, the list is of the photo before.
    const bool isCurrent = knowsCloud() && world_.machine.clock().monotonicMs() - editedMs_ > 5000;
    for (const User& user : users_) {
      const Versions versions = held(user);
      if (&user != user_ || !isCurrent) continue;
      for (const std::string& name : offered) {
        // What another device has deleted is found out when the cleaner opens.
        EXPECT_TRUE(versions.contains(current_.at(name)) ||
                    user.unwanted.contains(firstNameOf(name)))
            << "the cleaner offers " << name;
      }
    }
  }

  /// The service would hide a second upload of the same file, so listen to the engine as well.
  void watchSuccesses() {
    const auto& successes = base::shared<Successes>();
    successes->observer.observe(ZVAlbumBackupDidFinishedNotification, [&, this](const auto& note) {
      const std::string name =
          firstNameOf(note.object.template as<ZVAssetInfo>()->filename().toStdString());
      const auto versions =
          (std::ranges::count(versions_, name, &Version::name) + renames_[name]) * (1 + restores_);
      EXPECT_LE((++successes->counts[{user_->number, name}]), versions)
          << name << " was backed up twice";
    });
  }

  std::array<User, 2> users_{{{World::kUser}, {World::kOtherUser}}};
  User* user_ = &users_[0];
  std::vector<Version> versions_;
  std::unordered_map<std::string, size_t> byContent_;
  std::map<std::string, size_t> current_;
  int64_t editedMs_ = -10'000;
  std::map<std::string, int> renames_;
  int restores_ = 0;
  int64_t restoredMs_ = -1'000'000;
  bool isCellular_ = false;
  bool isBatteryLow_ = false;
  World world_;
  BackupPhone backup_{world_, {.transferFaults = 10, .launched = [this] { watchSuccesses(); }}};
};

using BackupSimulation = ::testing::TestWithParam<int>;

TEST_P(BackupSimulation, EveryAdmittedPhotoReachesItsOwnUsersCloudOnce) {
  const base::testing::QuietLog quiet;
  Week(GetParam()).live();
}

INSTANTIATE_TEST_SUITE_P(Seeds, BackupSimulation, base::testing::eachSeed(3));

}  // namespace
