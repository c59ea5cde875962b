#include <gtest/gtest.h>

#include <QDir>
#include <QFileInfo>
#include <fstream>

#include "app/common/NotificationNames.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/ConfigKeys.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/backup/testing/BackupPhone.h"
#include "app/services/local/LocalMedia.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "base/Digest.h"
#include "base/Files.h"
#include "base/testing/QuietLog.h"
#include "base/testing/TempFolder.h"
#include "platform/media/Videos.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "samples/Video.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "service/account/AlbumCaller.h"

using namespace app::testing;
using namespace std::literals;
using Fault = service::AccessFault::Kind;
using Kind = BackupPhone::Kind;
using Names = BackupPhone::Names;
using Status = ZVAlbumBackupManager::Status;

namespace {

class Backup : public ::testing::Test {
 protected:
  Status status() { return backup.engine().getStatus(); }
  Names unbackup() { return BackupPhone::namesOf(backup.filter().result()->unbackupAssetInfos); }
  void tell(void (ZVAlbumBackupManager::*call)()) {
    phone.run([&] { (*ZVAlbumBackupManager::sharedInstance().*call)(); });
  }
  void addFault(Fault kind, const char* command, int times, int64_t value) {
    world.home.faults().add({.kind = kind, .value = value, .times = times, .command = command});
  }
  /// Returns while the first item waits for the service's answer.
  void startSlowBackup() {
    addFault(Fault::late, "2803", 1, 5000);
    backup.switchBackupOn();
    ASSERT_TRUE(backup.waitUntil([&] { return backup.checks() == 1; }));
  }
  static void compressVideos(BackupPhone& on) {
    on.settle();
    on.phone.run([] {
      CloudUserDefaultsUtils::setUserObject("20000|160|90", kUserDefaultsVideoCompressParam);
      CloudSettingManager::sharedManager()->setCompressVideoBackup(true);
    });
  }
  QString idOf(const std::string& name) {
    return phone.get([&] {
      const QString key = QString::fromStdString(name);
      return ZVAlbumsManager::assetInfoForMatchKey(key, ZVAssetMatchKey::fileName)->localID();
    });
  }

  const base::testing::QuietLog quiet;
  World world;
  BackupPhone backup{world};
  Phone& phone = backup.phone;
};

TEST_F(Backup, SendsOnlyWhatTheCloudLacksAndTheCleanerOffersWhatItHolds) {
  const Names known = backup.addPhotos(10);
  const Names knownByContent = backup.addPhotos(5);
  const Names notListed = backup.addPhotos(5);
  backup.addPhotos(10);
  for (const std::string& name : known) backup.putInCloud(name);
  for (const std::string& name : knownByContent) backup.putInCloud(name, false);
  // The service knows the content, but lists no photo with it.
  for (const std::string& name : notListed)
    world.addFile(name + ".bak", backup.originals().at(name));
  phone.restart();
  backup.settle();
  Names held = known;
  held.insert(knownByContent.begin(), knownByContent.end());
  EXPECT_EQ(backup.inCloud(), held);
  EXPECT_EQ(backup.checks(), 0U);

  // An item that the list names before its upload has ended is checked again.
  addFault(Fault::late, "26113", 1, 9000);
  backup.switchBackupOn();
  backup.settle();
  EXPECT_EQ(status(), Status::finished);
  EXPECT_EQ(backup.checks(), 15U);
  const auto files = backup.cloudFiles();
  for (const auto& [name, content] : backup.originals()) {
    const std::string nameThere = knownByContent.contains(name) ? "copy of " + name : name;
    ASSERT_EQ(files.count(nameThere), 1U) << name;
    EXPECT_EQ(files.find(nameThere)->second, content);
  }
  EXPECT_EQ(files.size(), 30U);
  EXPECT_EQ(backup.inCloud().size(), 30U);

  phone.restart();
  backup.settle();
  EXPECT_EQ(backup.checks(), 15U);
  EXPECT_EQ(backup.inCloud().size(), 30U);
  const ZVBackupAssetItemList history = backup.engine().successAssetItems();
  ASSERT_EQ(history.size(), 15);
  for (const ZVBackupAssetItemPtr& item : history) {
    EXPECT_EQ(item->isBackedUpBefore(), notListed.contains(item->fileName().toStdString()));
    EXPECT_EQ(item->fileSize(), backup.originals().at(item->fileName().toStdString()).size());
    EXPECT_FALSE(item->dirPath().isEmpty() || item->fileId().isEmpty());
  }
}

TEST_F(Backup, FilesOfOtherProgramsAndDamagedOnesArriveUnchanged) {
  const QDir samples(ZELVAR_MEDIA_SAMPLES);
  int64_t seconds = 1'600'000'000;
  for (const QString& name : samples.entryList({"*.jpg", "*.png", "*.heic", "*.mov", "*.mp4"})) {
    const auto content = base::readFile(samples.filePath(name).toStdString());
    backup.addFile(name.toStdString(), *content, ++seconds);
  }
  backup.addFile("damaged.jpg", "no picture", ++seconds);
  backup.switchBackupOn();
  backup.settle();
  ASSERT_EQ(backup.originals().size(), 15U);
  const auto files = backup.cloudFiles();
  for (const auto& [name, content] : backup.originals()) {
    EXPECT_TRUE(files.count(name) == 1 && files.find(name)->second == content) << name;
  }
}

TEST_F(Backup, FormatsThatNobodyHereCanShowArriveToo) {
  int64_t seconds = 1'600'000'000;
  for (const std::string name : {"1.NEF", "2.cr3", "3.mpg", "4.wmv"})
    backup.addFile(name, name, ++seconds);
  backup.switchBackupOn();
  backup.settle();
  for (const auto& [name, content] : backup.originals())
    EXPECT_EQ(world.home.content().read(base::sha1(content)), content) << name;
}

TEST_F(Backup, FilesOfAnyNameArrive) {
  int64_t seconds = 1'600'000'000;
  std::string longName;  // of 240 bytes, which are 360 in UTF-8
  for (int i = 0; i < 120; ++i) longName += "\xD5\xD5";
  std::filesystem::create_directory(backup.pathOf("more"));
  for (const std::string& stem :
       {"a #1?b=%41%"s, " 照片 'é' \"x\" "s, "a:b*c|d\\e<f>"s, "two\nlines"s, std::string(251, 'n'),
        "same"s, "more/same"s, "\xD5\xD5\xC6\xAC"s, "\xE9t\xE9"s, longName}) {
    for (const char* ending : {".jpg", ".mp4"})
      backup.addFile(stem + ending, stem + ending, ++seconds);
  }
  backup.switchBackupOn();
  backup.settle();
  std::multiset<std::string> contents;
  for (const auto& [name, content] : backup.cloudFiles()) contents.insert(content);
  for (const auto& [name, content] : backup.originals())
    EXPECT_EQ(contents.count(content), 1U) << name;
  // Names from before UTF-8 are read as people had written them.
  EXPECT_TRUE(std::ranges::includes(backup.cloudNames(), Names{"照片.jpg", "été.mp4"}));
}

TEST_F(Backup, AnEditThatKeepsNameSizeAndSecondIsSentToo) {
  backup.addFile("edited.jpg", "the first content", 1'600'000'000);
  backup.addFile("touched.jpg", "always the same", 1'600'000'001);
  backup.switchBackupOn();
  backup.settle();
  size_t sent = 2;
  for (const bool isRunning : {true, false}) {
    for (const bool keepsDate : {true, false}) {
      SCOPED_TRACE(testing::Message() << isRunning << keepsDate);
      if (!isRunning) phone.kill();
      backup.edit("edited.jpg", keepsDate);
      std::filesystem::permissions(backup.pathOf("touched.jpg"),
                                   std::filesystem::perms(0600 + sent));
      if (!isRunning) phone.start();
      backup.settle();
      EXPECT_EQ(backup.cloudFiles().size(), ++sent);
      EXPECT_EQ(backup.checks(), sent);
      EXPECT_EQ(backup.inCloud(), (Names{"edited.jpg", "touched.jpg"}));
    }
  }
}

TEST_F(Backup, TwoPhonesWithTheSamePhotosSendEachOnce) {
  BackupPhone other(world);
  Names names = backup.addPhotos(12);
  while (names.size() < 15) names.insert(backup.add(Kind::video, 1'500'000));  // several blocks
  for (const auto& [name, content] : backup.originals()) {
    other.addFile(name, content, QFileInfo(backup.pathOf(name)).lastModified().toSecsSinceEpoch());
  }
  backup.switchBackupOn();
  other.switchBackupOn();
  backup.settle();
  EXPECT_EQ(backup.cloudFiles().size(), names.size());
  EXPECT_EQ(backup.inCloud(), names);
  EXPECT_EQ(other.inCloud(), names);
}

TEST_F(Backup, PhotosOfOneSecondAndSizeAreToldApartByContent) {
  const auto add = [&](const std::string& name) {
    backup.addFile(name, "content of " + name, 1'600'000'000);
    backup.settle();
  };
  add("a.jpg");
  add("b.jpg");
  backup.putInCloud("a.jpg");
  phone.restart();
  backup.settle();
  EXPECT_EQ(backup.inCloud(), Names{"a.jpg"});
  backup.switchBackupOn();
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), (Names{"a.jpg", "b.jpg"}));

  // Also when the others have left the phone before it comes.
  backup.remove("a.jpg");
  backup.remove("b.jpg");
  add("c.jpg");
  EXPECT_EQ(backup.cloudNames(), (Names{"a.jpg", "b.jpg", "c.jpg"}));

  // Neither a copy nor a twin that the user has deleted in the cloud is sent.
  backup.addFile("copy.jpg", "content of a.jpg", 1'600'000'000);
  backup.settle();
  backup.deleteInCloud("c.jpg");
  phone.restart();
  backup.settle();
  EXPECT_EQ(backup.inCloud(), Names{"copy.jpg"});
  EXPECT_EQ(backup.checks(), 2U);
}

TEST_F(Backup, ATwinThatWasInTheTrashForAMomentIsNotForgotten) {
  const auto add = [&](const std::string& name) {
    backup.addFile(name, "content of " + name, 1'600'000'000);
  };
  backup.switchBackupOn();
  add("a.jpg");
  backup.settle();
  add("b.jpg");
  const ZVPhotoFilterManager& filter = backup.filter();
  ASSERT_TRUE(backup.waitUntil([&] { return filter.result()->backupedAssetInfos.size() == 2; }));
  world.machine.runFor(100ms);  // its content has been read
  backup.remove("b.jpg");
  backup.settle();
  add("b.jpg");
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), (Names{"a.jpg", "b.jpg"}));
}

TEST_F(Backup, ATwinThatWaitsIsSentThoughTheOtherIsDeletedEverywhere) {
  const auto add = [&](const std::string& name) {
    backup.addFile(name, "content of " + name, 1'600'000'000);
    backup.settle();
  };
  backup.switchBackupOn();
  add("a.jpg");
  backup.switchBackupOn(0);
  add("b.jpg");
  backup.remove("a.jpg");
  backup.deleteInCloud("a.jpg");
  phone.restart();
  backup.settle();
  backup.switchBackupOn();
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), Names{"b.jpg"});
}

TEST_F(Backup, CopiesOfOneSecondAndSizeAreKnownByTheirContent) {
  const Names names = {"a.jpg", "b.jpg", "c.jpg"};
  for (const std::string& name : names) {
    backup.addFile(name, "content of " + name, 1'600'000'000);
    backup.putInCloud(name, false);
  }
  phone.restart();
  backup.settle();  // before the cloud's list is there, any photo would be checked
  backup.switchBackupOn();
  world.machine.runFor(1h);
  EXPECT_EQ(backup.checks(), 0U);
  EXPECT_EQ(backup.cloudFiles().size(), names.size());
}

TEST_F(Backup, AKillDuringACompressedUploadLeavesNoCopyBehind) {
  backup.addFile("clip.mp4", samples::video(2), 1'600'000'000);
  compressVideos(backup);
  startSlowBackup();
  const QString folder = phone.get(ZVFileManager::compressCachePath);
  ASSERT_FALSE(QDir(folder).isEmpty());
  phone.kill();
  phone.start();
  backup.settle();
  EXPECT_EQ(backup.cloudFiles().size(), 1U);
  EXPECT_TRUE(QDir(folder).isEmpty());
}

/// With the digest of the new content, the old one would stand for it: never sent, but cleaned.
TEST_F(Backup, AVideoThatIsEditedDuringItsCompressionArrivesAsItIs) {
  backup.addFile("clip.mp4", samples::video(2), 1'600'000'000);
  compressVideos(backup);
  const QString folder = phone.get(ZVFileManager::compressCachePath);
  backup.switchBackupOn();
  ASSERT_TRUE(backup.waitUntil([&] { return !QDir(folder).isEmpty(); }));
  std::filesystem::remove(backup.pathOf("clip.mp4"));  // editors put a new file in its place
  backup.addFile("clip.mp4", samples::video(4), 1'600'000'000);
  backup.settle();
  std::set<int> seconds;
  for (const auto& [name, content] : backup.cloudFiles()) {
    const base::testing::TempFolder sent;
    const std::filesystem::path copy = sent.path() / "sent.mp4";
    ASSERT_TRUE(base::replaceFile(copy, content));
    const auto facts = platform::media::probeVideo(QString::fromStdString(copy));
    seconds.insert(static_cast<int>(std::lround(facts.value().durationSeconds)));
  }
  EXPECT_EQ(seconds, std::set{4});
}

TEST_F(Backup, AVideoThatWasOutOfReachForAMomentIsNotForgotten) {
  const std::string video = backup.add(Kind::video);
  backup.settle();
  phone.run([&, id = idOf(video)] {
    platform::photos::PhotoLibrary::shared()->conditions.set({.withoutFile = {id}});
    ZVAlbumsManager::sharedInstance()->reloadAssetsFromSystemAlbum();
  });
  backup.switchBackupOn();
  backup.settle();
  phone.run([] { platform::photos::PhotoLibrary::shared()->conditions.set({}); });
  const std::string photo = backup.add();
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), (Names{video, photo}));
}

TEST_F(Backup, ACompressedVideoLeavesNoCopyBehindAndIsKnownAfterAReinstall) {
  const std::string original = samples::video(2);
  backup.addFile("clip.mp4", original, 1'600'000'000);
  compressVideos(backup);
  backup.switchBackupOn();
  backup.settle();
  const auto files = backup.cloudFiles();
  ASSERT_EQ(files.size(), 1U);
  EXPECT_GT(files.begin()->second.size(), 0U);
  EXPECT_LT(files.begin()->second.size(), original.size());
  EXPECT_TRUE(QDir(phone.get(ZVFileManager::compressCachePath)).isEmpty());
  EXPECT_TRUE(base::readFile(backup.pathOf("clip.mp4")) == original);

  const QString caches = phone.get(ZVFileManager::pathOfCacheRoot);
  phone.kill();
  QDir(caches).removeRecursively();
  addFault(Fault::businessCode, "26113", 100, 1000);  // only the fast filter can tell
  phone.start();
  backup.settle();
  EXPECT_EQ(backup.filter().result()->backupedAssetInfos.size(), 1U);
  EXPECT_EQ(backup.checks(), 1U);
}

TEST_F(Backup, VideosThatBecomeTheSameWhenCompressedAreSentOnce) {
  compressVideos(backup);
  backup.switchBackupOn();
  for (const std::string end : {"", "more"}) {
    backup.addFile("clip" + end + ".mp4", samples::video(2) + end, 1'600'000'000);
    backup.settle();
  }
  EXPECT_EQ(backup.checks(), 2U);
  EXPECT_EQ(backup.cloudFiles().size(), 1U);
  EXPECT_EQ(unbackup(), Names());
}

TEST_F(Backup, AVideoArrivesOnceThoughOnlyOneOfItsExportsSucceeds) {
  BackupPhone weak(world, {.transferFaults = 100});  // no answer confirms an upload
  ZVAlbumBackupManager& engine = weak.engine();
  compressVideos(weak);
  const std::filesystem::path folder =
      weak.phone.get(ZVFileManager::compressCachePath).toStdString();
  const auto spoilExports = [&](bool isSpoilt) {
    std::filesystem::remove_all(folder);
    if (isSpoilt) std::ofstream(folder).close();
  };
  weak.switchBackupOn();
  int number = 0;
  // A few are confirmed at once after all.
  const auto isUnconfirmed = [&](bool isFirstSpoilt) {
    ++number;
    spoilExports(isFirstSpoilt);
    weak.addFile(std::to_string(number) + ".mp4", samples::video(number), 1'600'000'000 + number);
    EXPECT_TRUE(weak.waitUntil([&] {
      return !engine.failedAssetItems().isEmpty() || engine.successAssetItems().size() == number;
    }));
    return !engine.failedAssetItems().isEmpty();
  };
  std::set<bool> unconfirmed;
  while (unconfirmed.size() < 2 || number % 2) {
    ASSERT_LT(number, 20);
    const bool isFirstSpoilt = number % 2 == 1;
    const bool hasFailed = isUnconfirmed(isFirstSpoilt);
    // Some have not even arrived.
    if (hasFailed && std::ssize(weak.cloudFiles()) == number) unconfirmed.insert(isFirstSpoilt);
    spoilExports(!isFirstSpoilt);
    world.machine.runFor(5min);
    EXPECT_EQ(engine.getStatus(), Status::finished);
    EXPECT_EQ(weak.cloudFiles().size(), number);
  }

  // Also after a kill.
  while (!isUnconfirmed(false)) ASSERT_LT(number, 20);
  weak.phone.kill();
  spoilExports(true);
  weak.phone.start();
  world.machine.runFor(5min);
  EXPECT_EQ(weak.cloudFiles().size(), number);
}

TEST_F(Backup, TheSettingsChooseWhatIsSent) {
  const std::string photo = backup.add();
  const std::string video = backup.add(Kind::video);
  const std::string screenshot = backup.add(Kind::screenshot);
  const std::string small = backup.add(Kind::lowQuality);
  const struct {
    int64_t type;
    bool isSmart;
    Names sent;
  } steps[] = {{0, false, {}},
               {2, true, {video}},
               {1, true, {video, photo}},
               {3, false, {video, photo, screenshot, small}}};
  for (const auto& step : steps) {
    backup.change([&](auto& settings) { settings.setIntelligentFilter(step.isSmart); });
    backup.switchBackupOn(step.type);
    backup.settle();
    EXPECT_EQ(backup.cloudNames(), step.sent) << step.type;
    EXPECT_EQ(status(), Status::finished);
  }
}

TEST_F(Backup, WaitsWithItsReasonAndGoesOnByItself) {
  const struct {
    base::Block hinder;
    int code;
    const char* reason;
    base::Block allow;
  } cases[] = {
      {[&] { world.setOnline(false); }, -3, "等待网络中", [&] { world.setOnline(true); }},
      {[&] { backup.setCellular(true); }, -3, "仅在wifi下自动备份",
       [&] { backup.change([](auto& settings) { settings.setAutoBackupAllNet(true); }); }},
      {[&] { backup.setBattery(0.14); }, -2, "没有开启低电量自动备份",
       [&] { backup.setBattery(0.15); }},
      {[&] { backup.setBattery(0.01); }, -2, "没有开启低电量自动备份",
       [&] { backup.setBattery(0.01, true); }},
      {[&] { backup.setBattery(0.01); }, -2, "没有开启低电量自动备份",
       [&] {
         backup.change([](auto& settings) { settings.setBackupEnableWhenLowBattery(true); });
       }},
  };
  backup.switchBackupOn();
  backup.settle();
  for (const auto& each : cases) {
    SCOPED_TRACE(each.reason);
    each.hinder();
    const std::string name = backup.add();
    backup.settle();
    EXPECT_EQ(status(), Status::waiting);
    EXPECT_EQ(backup.engine().backupError().code, each.code);
    EXPECT_EQ(backup.engine().backupError().text, each.reason);
    EXPECT_FALSE(backup.cloudNames().contains(name));
    each.allow();
    backup.settle();
    EXPECT_TRUE(backup.cloudNames().contains(name));
  }
}

TEST_F(Backup, WithoutAccessToThePhotosItWaitsAndNothingFails) {
  const auto setAccess = [&](platform::photos::Authorization access) {
    phone.run([=] { platform::photos::PhotoLibrary::shared()->setAuthorization(access); });
  };
  const Names names = backup.addPhotos(10);
  startSlowBackup();
  setAccess(platform::photos::Authorization::denied);
  backup.settle();
  EXPECT_EQ(status(), Status::waiting);
  EXPECT_EQ(backup.engine().backupError().text, "没有访问照片的权限");
  EXPECT_EQ(backup.engine().failedAssetItems().size(), 0);

  setAccess(platform::photos::Authorization::authorized);
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), names);
}

TEST_F(Backup, PhotosOfEqualSizeAllStandInTheHistory) {
  for (int number = 10; number < 40; ++number) {
    backup.addFile(std::to_string(number) + ".bmp", "scan " + std::to_string(number), number * 60);
  }
  backup.switchBackupOn();
  backup.settle();
  EXPECT_EQ(backup.cloudNames().size(), 30U);
  EXPECT_EQ(backup.engine().successAssetItems().size(), 30);
}

TEST_F(Backup, APauseStopsTheItemInItsCheckAndHoldsOverARestart) {
  const Names names = backup.addPhotos(3);
  startSlowBackup();
  tell(&ZVAlbumBackupManager::pauseBackup);
  backup.settle();
  EXPECT_EQ(backup.engine().backupAssetItems().size(), 3);
  phone.restart();
  backup.settle();
  EXPECT_EQ(status(), Status::paused);
  EXPECT_EQ(backup.cloudNames(), Names());

  tell(&ZVAlbumBackupManager::resumeBackup);
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), names);
}

TEST_F(Backup, LateAnswersOfOneUserNeverReachTheNext) {
  const std::string known = backup.add();
  const std::string fresh = backup.add();
  backup.putInCloud(known);
  phone.restart();
  startSlowBackup();
  addFault(Fault::late, "26113", 1, 5000);
  phone.run([] { ZVPhotoFilterManager::sharedInstance()->doRefreshCloudAlbum(); });
  world.machine.runFor(500ms);
  phone.signOut();
  phone.signIn(World::kOtherUser);
  backup.settle();
  EXPECT_EQ(unbackup(), (Names{known, fresh}));
  EXPECT_EQ(backup.inCloud(), Names());
  EXPECT_EQ(backup.cloudNames(World::kOtherUser), Names());
  EXPECT_EQ(backup.cloudNames(), Names{known});
}

TEST_F(Backup, AFailedItemFailsAloneAndIsTriedAgain) {
  const Names names = backup.addPhotos(3);
  addFault(Fault::businessCode, "2803", 1, 1019);
  backup.switchBackupOn();
  ZVAlbumBackupManager& engine = backup.engine();
  ASSERT_TRUE(backup.waitUntil([&] { return !engine.failedAssetItems().isEmpty(); }));
  EXPECT_EQ(engine.failedAssetItems().first()->errorCode(), 1019);
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), names);

  // With no success to start a new pass of the filter.
  const std::string last = backup.add();
  addFault(Fault::businessCode, "2803", 3, 1019);
  backup.settle();
  EXPECT_EQ(engine.failedAssetItems().size(), 1);
  world.machine.runFor(8min);
  EXPECT_TRUE(backup.cloudNames().contains(last));
  EXPECT_EQ(engine.failedAssetItems().size(), 0);
}

TEST_F(Backup, AFullCloudIsNotAskedAboutEachPhotoAndGetsAllOnceItHasRoom) {
  for (const size_t bytes : {2000, 1000}) {
    for (int each = 0; each < 10; ++each) backup.add(Kind::video, bytes);
  }
  backup.add(Kind::video, 10);
  addFault(Fault::businessCode, "2803", 1000, 1053);
  backup.switchBackupOn();
  backup.settle();
  const ZVBackupAssetItemList failed = backup.engine().failedAssetItems();
  ASSERT_EQ(failed.size(), 21);
  for (const ZVBackupAssetItemPtr& item : failed) EXPECT_EQ(item->errorCode(), 1053);
  EXPECT_LE(backup.checks(), 5U);
  world.home.faults().clear();
  world.machine.runFor(3min);
  EXPECT_EQ(backup.cloudFiles().size(), 21U);
}

TEST_F(Backup, GoesOnSomeMinutesAfterALongOutageOfTheService) {
  backup.switchBackupOn();
  backup.settle();
  world.home.kill();
  const Names names = backup.addPhotos(3);
  world.machine.runFor(70min);  // by now the next try is almost an hour away
  world.home.start();
  world.machine.runFor(5min);
  EXPECT_EQ(backup.cloudNames(), names);
}

TEST_F(Backup, WhatACloudHasLostThatWasPutBackFromAnOlderCopyIsSentAgain) {
  const base::testing::TempFolder copies;
  backup.switchBackupOn();
  backup.addPhotos(2);
  const auto changeUser = [&](uint64_t user) {
    phone.signOut();
    phone.signIn(user);
  };
  struct Case {
    const char* event;
    std::function<void()> happens;
    /// The phone has seen the photos in the cloud's list before they were lost.
    bool wereListed = true;
  };
  const Case cases[] = {
      {"nothing", [] {}},
      {"a new photo", [&] { backup.add(); }},
      {"a restart", [&] { phone.restart(); }},
      {"nothing, and no list had come", [] {}, false},
      {"another user's visit, and no list had come",
       [&] {
         changeUser(World::kOtherUser);
         changeUser(World::kUser);
       },
       false},
  };
  for (const auto& [event, happens, wereListed] : cases) {
    SCOPED_TRACE(event);
    backup.settle();
    world.home.copyCloud(world.home.folder(), copies / "older");
    if (!wereListed) addFault(Fault::businessCode, "26113", 1000, 1);
    const Names lost = backup.addPhotos(3);
    world.machine.runFor(2min);
    ASSERT_EQ(backup.cloudFiles().size(), backup.originals().size());
    ASSERT_EQ(backup.inCloud().size() == backup.originals().size(), wereListed);

    world.home.copyCloud(copies / "older", world.home.folder());
    world.home.faults().clear();
    ASSERT_FALSE(backup.cloudNames().contains(*lost.begin()));
    happens();
    world.machine.runFor(15min);
    EXPECT_EQ(backup.inCloud().size(), backup.originals().size());
    const auto files = backup.cloudFiles();
    EXPECT_EQ(files.size(), backup.originals().size());
    for (const auto& [name, content] : backup.originals()) {
      EXPECT_TRUE(std::filesystem::exists(backup.pathOf(name)));
      ASSERT_EQ(files.count(name), 1U) << name;
      EXPECT_EQ(files.find(name)->second, content);
    }
  }
}

TEST_F(Backup, AFlippedByteInTheCloudIsFoundWithinAMonthAndMendedFromThePhone) {
  backup.addFile("lake.jpg", std::string(200'000, 'x'), 1'600'000'000);
  backup.switchBackupOn();
  backup.settle();
  const std::string& original = backup.originals().at("lake.jpg");
  const std::filesystem::path content = world.home.content().path(base::sha1(original));
  for (const bool isInADrawer : {true, false}) {
    SCOPED_TRACE(isInADrawer);
    ASSERT_EQ(base::readFile(content), original);
    std::fstream(content).seekp(100'000).put('y');
    ASSERT_NE(base::readFile(content), original);
    if (isInADrawer) phone.kill();
    world.machine.runFor(23 * 24h);
    if (isInADrawer) phone.start();
    EXPECT_TRUE(backup.waitUntil([&] { return base::readFile(content) == original; }));
  }
}

TEST_F(Backup, WhatTheCloudsDiskHasLostStaysOnThePhoneAndIsSentAgain) {
  using Path = std::filesystem::path;
  const std::map<std::string, std::function<void(const Path&)>> harms = {
      {"missing.jpg", [](const Path& file) { std::filesystem::remove(file); }},
      {"emptied.jpg", [](const Path& file) { std::filesystem::resize_file(file, 0); }},
      {"damaged.jpg", [](const Path& file) { std::fstream(file) << "other"; }}};
  int64_t seconds = 1'600'000'000;
  // Too large for the cloud's database.
  for (const auto& [name, harm] : harms)
    backup.addFile(name, name + std::string(200'000, 'x'), ++seconds);
  backup.switchBackupOn();
  backup.settle();
  const auto spoil = [&] {
    for (const auto& [name, harm] : harms) {
      const Path content = world.home.content().path(base::sha1(backup.originals().at(name)));
      harm(content);
      // Nothing that a restart would write once more.
      std::filesystem::remove(content.parent_path().parent_path().parent_path() / "journal");
    }
  };
  const auto expectAllThere = [&] {
    const auto files = backup.cloudFiles();
    EXPECT_EQ(files.size(), harms.size());
    for (const auto& [name, content] : backup.originals())
      EXPECT_TRUE(files.count(name) == 1 && files.find(name)->second == content) << name;
  };
  spoil();
  EXPECT_EQ(backup.clean(), Names());
  world.machine.runFor(2min);
  expectAllThere();

  // Without the cleaner, a restart of the cloud shows what is missing.
  spoil();
  EXPECT_EQ(backup.clean(), Names());
  world.home.kill();
  world.home.start();
  phone.restart();
  world.machine.runFor(2min);
  expectAllThere();

  // Its folders bring back no photo that the lists leave out.
  backup.switchBackupOn(0);
  spoil();
  EXPECT_EQ(backup.clean(), Names());
  world.home.kill();
  world.home.start();
  backup.settle();
  phone.restart();
  backup.settle();
  phone.run([&] {
    const QByteArray root = ZVUserManager::sharedInstance()->user()->mainkey();
    base::shared<ZelvarSDK>()->fetchDirFileListRecursively(root, {});
  });
  backup.settle();
  phone.restart();
  backup.switchBackupOn();
  world.machine.runFor(2min);
  expectAllThere();
  EXPECT_EQ(backup.clean().size(), harms.size());
}

TEST_F(Backup, TheRunningItemSurvivesARebuildUnlessTheRulesExcludeIt) {
  const std::string video = backup.add(Kind::video);
  startSlowBackup();
  const ZVBackupAssetItemPtr running = backup.engine().backupAssetItems().first();
  const std::string photo = backup.add();
  world.machine.runFor(2s);
  EXPECT_EQ(backup.engine().backupAssetItems().size(), 2);
  EXPECT_EQ(backup.engine().backupAssetItems().first(), running);
  EXPECT_EQ(backup.checks(), 1U);

  backup.switchBackupOn(1);
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), Names{photo});
}

TEST_F(Backup, AnUploadEndsOnceAnotherPhoneHasBroughtTheContent) {
  const std::string video = backup.add(Kind::video, 30'000'000);  // takes several seconds
  backup.switchBackupOn();
  ASSERT_TRUE(backup.waitUntil([&] { return backup.checks() == 1; }));
  backup.putInCloud(video);
  tell(&ZVAlbumBackupManager::refreshLibraryList);
  backup.settle();
  const ZVBackupAssetItemList history = backup.engine().successAssetItems();
  ASSERT_EQ(history.size(), 1);
  EXPECT_TRUE(history.first()->isBackedUpBefore()) << "the rest was not sent";
}

/// The phone is stopped before it hears of that.
TEST_F(Backup, APhotoThatHasArrivedStandsInTheHistory) {
  const auto interrupt = [&](const base::Block& stop, const base::Block& goOn) {
    const std::string photo = backup.add();
    const size_t before = backup.checks();
    addFault(Fault::late, "2803", 1, 5000);
    backup.switchBackupOn();
    ASSERT_TRUE(backup.waitUntil([&] { return backup.checks() > before; }));
    stop();
    backup.putInCloud(photo);
    goOn();
    tell(&ZVAlbumBackupManager::refreshLibraryList);
    backup.settle();
    tell(&ZVAlbumBackupManager::resumeBackup);
    backup.settle();
    Names history;
    for (const ZVBackupAssetItemPtr& item : backup.engine().successAssetItems())
      history.insert(item->fileName().toStdString());
    EXPECT_TRUE(history.contains(photo));
    EXPECT_EQ(status(), Status::finished);
  };
  interrupt([&] { tell(&ZVAlbumBackupManager::pauseBackup); }, [] {});
  interrupt([&] { phone.kill(); }, [&] { phone.start(); });
  const size_t checks = backup.checks();
  phone.restart();
  backup.settle();
  EXPECT_EQ(backup.checks(), checks) << "the history has them";
}

TEST_F(Backup, APhotoThatHasArrivedDoesNotComeBackOnceAnotherDeviceHasDeletedIt) {
  const std::string photo = backup.add();
  startSlowBackup();
  tell(&ZVAlbumBackupManager::pauseBackup);
  backup.putInCloud(photo);
  tell(&ZVAlbumBackupManager::refreshLibraryList);
  backup.settle();
  EXPECT_EQ(backup.engine().successAssetItems().size(), 1) << "nothing is left to resume";
  backup.deleteInCloud(photo);
  tell(&ZVAlbumBackupManager::resumeBackup);
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), Names());
}

TEST_F(Backup, APhotoThatAnotherDeviceDeletesBeforeItWasListedStaysDeleted) {
  backup.switchBackupOn();
  backup.settle();
  for (const bool isKilled : {false, true}) {
    addFault(Fault::businessCode, "26113", 1000, 1);
    const std::string photo = backup.add();
    backup.settle();
    backup.deleteInCloud(photo);
    if (isKilled) phone.kill();
    world.home.faults().clear();
    if (isKilled) phone.start();
    world.machine.runFor(30min);
    EXPECT_EQ(backup.cloudNames(), Names()) << isKilled;
  }
}

/// A new password changes all lists. The disk loses a document, and a photo of a shared folder.
TEST_F(Backup, APhotoThatWasDeletedForGoodStaysDeleted) {
  const std::string photo = backup.add();
  backup.switchBackupOn();
  backup.settle();
  backup.deleteInCloud(photo);
  world.inCloud([](service::CloudCaller& cloud) {
    const auto bin =
        cloud.ask<zelvar::DiskRecycleListMsgRsp>(2702, zelvar::DiskRecycleListMsgReq());
    zelvar::DiskRecycleDirFileClearMsgReq clear;
    clear.add_files()->set_file_id(bin.files(0).file_id());
    cloud.ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, clear);
  });
  world.home.run([&] { world.home.cloud().endLogins(World::kUser); });
  phone.signOut();
  phone.signIn(World::kUser);
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), Names());

  const std::string document(200'000, 'd');  // too large for the cloud's database
  const std::string shared(200'000, 's');
  world.addFile("plan.pdf", document);
  world.addFile("sea.jpg", shared, {}, World::kOtherUser);
  std::string album;
  world.home.run([&] {
    service::AlbumCaller caller(world.home.cloud(), World::kUser);
    album = caller.makeAlbum("Trip");
    zelvar::FileItem file;
    file.set_file_name("sea.jpg");
    file.set_sha(base::sha1(shared));
    file.set_file_size(std::ssize(shared));
    caller.post(album, file);
  });
  const auto openAlbum = [&] {
    phone.run([&] {
      const auto key = QByteArray::fromStdString(album);
      base::shared<ZelvarSDK>()->fetchShareAlbumFileList(key, World::kUser, key, {});
    });
    backup.settle();
  };
  openAlbum();
  for (const std::string& content : {document, shared}) {
    const std::filesystem::path path = world.home.content().path(base::sha1(content));
    ASSERT_TRUE(std::filesystem::remove(path));
    std::filesystem::remove(path.parent_path().parent_path().parent_path() / "journal");
    world.home.kill();
    world.home.start();
    openAlbum();
    phone.restart();
    backup.settle();
    EXPECT_FALSE(backup.cloudNames().contains(photo));
  }
}

TEST_F(Backup, ACompressedUploadGoesOnThoughTheCloudListsTheOriginal) {
  backup.addFile("clip.mp4", samples::video(2), 1'600'000'000);
  compressVideos(backup);
  startSlowBackup();
  backup.putInCloud("clip.mp4");
  for (int change = 0; change < 3; ++change) {
    tell(&ZVAlbumBackupManager::refreshLibraryList);
    world.machine.runFor(1s);
  }
  backup.settle();
  EXPECT_EQ(backup.checks(), 1U);
  EXPECT_EQ(backup.engine().successAssetItems().size(), 1);
}

TEST_F(Backup, AnInterruptedVideoIsNotSentOnceTheCloudHasTheOriginal) {
  compressVideos(backup);
  backup.switchBackupOn();
  for (const bool isListedBefore : {false, true}) {
    const std::string name = isListedBefore ? "second.mp4" : "first.mp4";
    addFault(Fault::late, "2803", 1, 5000);
    const size_t before = backup.checks();
    backup.addFile(name, samples::video(2 + isListedBefore), 1'600'000'000 + isListedBefore);
    ASSERT_TRUE(backup.waitUntil([&] { return backup.checks() > before; }));
    if (!isListedBefore) tell(&ZVAlbumBackupManager::pauseBackup);
    backup.putInCloud(name);
    tell(&ZVAlbumBackupManager::refreshLibraryList);
    world.machine.runFor(2s);
    if (isListedBefore) tell(&ZVAlbumBackupManager::pauseBackup);
    tell(&ZVAlbumBackupManager::resumeBackup);
    backup.settle();
    EXPECT_EQ(backup.cloudFiles().size(), 1U + isListedBefore);
    EXPECT_EQ(backup.engine().successAssetItems().size(), 1 + isListedBefore);
  }
}

TEST_F(Backup, TheFilterRecoversFromAServiceThatRefusesForAWhile) {
  const std::string name = backup.add();
  phone.kill();
  addFault(Fault::businessCode, "26114", 100, 1000);
  addFault(Fault::businessCode, "207001", 100, 1000);
  phone.start();
  backup.switchBackupOn();
  world.machine.runFor(200s);
  EXPECT_EQ(backup.filter().filterStatus(), ZVPhotoFilterManager::Status::waiting);
  EXPECT_FALSE(phone.get([] { return ZVPhotoFilterManager::sharedInstance()->isRunningStatus(); }));
  world.home.faults().clear();
  world.machine.runFor(200s);
  EXPECT_EQ(backup.cloudNames(), Names{name});
}

TEST_F(Backup, APhotoThatIsOnlyInASharedFolderOrOnThePhoneIsBackedUpToo) {
  const std::string shared = backup.add();
  backup.settle();
  const auto [album, error] = phone.await<ZelvarDirPtr, platform::Error>(
      [](auto done) { base::shared<ZelvarSDK>()->createShareAlbum("Family", "", 1, done); });
  ASSERT_FALSE(error);
  phone.run([&, album = album] {
    const auto photos = ZVPhotoFilterManager::sharedInstance()->result()->unbackupAssetInfos;
    ZVUploadManager::sharedInstance()->uploadShareAlbumList(photos, album, album, true,
                                                            ZVUploadQuality::original);
  });
  backup.settle();
  EXPECT_EQ(unbackup(), Names{shared});

  const base::testing::TempFolder others;
  const QString theirs = QString::fromStdString((others / "theirs.jpg"));
  platform::photos::testing::writePhoto(theirs, 100);
  phone.run([&] {
    ZelvarFile file;
    file.setName("theirs.jpg");
    file.setFilePath(theirs);
    file.setIsShare(true);
    saveFileToPhotoAlbum(file, {});
    saveImageToPhotoAlbum(ui::Image(QImage(320, 240, QImage::Format_RGB32)), {});
  });
  backup.settle();
  EXPECT_EQ(unbackup().size(), 3U);
  backup.switchBackupOn();
  backup.settle();
  EXPECT_EQ(backup.cloudNames().size(), 3U);
}

TEST_F(Backup, IdListsCountAsBackedUpButAreNeverOfferedForCleaning) {
  const std::string byId = backup.add();
  const std::string bySize = backup.add();
  const std::string otherSize = backup.add();
  backup.settle();
  const auto entry = [&](const std::string& name, size_t more) {
    return idOf(name).section('/', 0, 0) + "+&+" +
           QString::number(backup.originals().at(name).size() + more);
  };
  const ZelvarSDK::Texts lists{
      {"ZV_IOS_FILE_UPLOAD_URLS", idOf(byId).section('/', 0, 0)},
      {"ZV_IOS_FILE_UPLOAD_ID_AND_SIZE", entry(bySize, 0) + ',' + entry(otherSize, 1)}};
  phone.await<ZelvarSDK::Texts, platform::Error>(
      [&](auto done) { base::shared<ZelvarSDK>()->setCloudStorage(lists, done); });
  phone.restart();
  backup.settle();
  EXPECT_EQ(unbackup(), Names{otherSize});
  EXPECT_EQ(backup.inCloud(), Names());

  // Nor do they count once the cloud has lost photos.
  const base::testing::TempFolder copies;
  world.home.copyCloud(world.home.folder(), copies / "older");
  const std::string lost = backup.add();
  backup.switchBackupOn();
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), (Names{otherSize, lost}));
  phone.restart();
  backup.settle();
  backup.switchBackupOn(0);
  phone.kill();
  world.home.copyCloud(copies / "older", world.home.folder());
  phone.start();
  backup.settle();
  phone.restart();
  backup.settle();
  backup.switchBackupOn();
  backup.settle();
  EXPECT_EQ(backup.cloudNames(), (Names{byId, bySize, otherSize, lost}));
}

TEST_F(Backup, WhatIsDeletedInTheCloudLeavesTheCleanerAtOnceAndIsNotSentAgain) {
  backup.addPhotos(2);
  backup.switchBackupOn();
  backup.settle();
  ZelvarFileList files;
  phone.run([&] {
    base::shared<ZelvarSDK>()->fetchFileListRecursively(
        24, [&](const ZelvarFileList& list, auto&&...) { files = list; });
  });
  backup.settle();
  phone.await<platform::Error>(
      [&](auto done) { base::shared<ZelvarSDK>()->deleteDir({}, {files.first()}, done); });
  world.setOnline(false);
  phone.run([] { platform::NotificationCenter::shared()->post(kFileRemovedNotification); });
  backup.settle();
  EXPECT_EQ(backup.inCloud(), Names());

  world.setOnline(true);
  backup.settle();
  EXPECT_EQ(backup.inCloud(), Names{files.last()->name().toStdString()});
  EXPECT_EQ(backup.checks(), 2U);
}

/// The service tells only once what it had before, in pages, and a kill may take the first ones.
TEST_F(Backup, APhotoIsKnownToHaveBeenInTheCloudAlsoAfterAKillDuringTheFirstLogin) {
  const std::string photo = backup.add();
  phone.kill();
  std::string id;
  world.inCloud([&](service::CloudCaller& cloud) {
    zelvar::FileExtInfo media;
    const QFileInfo original(QString::fromStdString(backup.pathOf(photo)));
    media.set_taken_time(original.lastModified().toMSecsSinceEpoch());
    id = cloud.addFile(cloud.root(), photo, backup.originals().at(photo), media);
    for (int i = 0; i < 1000; ++i) cloud.addFile(cloud.root(), std::to_string(i) + ".jpg", "x");
  });
  phone.start();
  const auto pages = [&] { return world.home.faults().count("26114"); };
  const size_t before = pages();
  addFault(Fault::late, "26114", 1, 0);
  addFault(Fault::late, "26114", 1, 60'000);
  ASSERT_TRUE(backup.waitUntil([&] { return pages() == before + 2; }));
  world.machine.runFor(1s);
  phone.kill();
  phone.start();
  backup.settle();
  EXPECT_EQ(backup.inCloud(), Names{photo});

  world.inCloud([&](service::CloudCaller& cloud) {
    zelvar::DiskDirFileBatchDeleteExMsgReq request;
    request.add_files()->set_file_id(id);
    request.mutable_files(0)->set_parent_dirkey(cloud.root());
    cloud.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
  });
  phone.restart();
  backup.settle();
  EXPECT_EQ(unbackup(), Names()) << "it would come back";
}

TEST_F(Backup, TheCleanerDoesNotTrustAListThatWasAlreadyOnItsWay) {
  const Names names = backup.addPhotos(2);
  backup.switchBackupOn();
  backup.settle();
  addFault(Fault::late, "26113", 1, 5000);
  phone.run([] { ZVPhotoFilterManager::sharedInstance()->doRefreshCloudAlbum(); });
  world.machine.runFor(1s);
  backup.deleteInCloud(*names.begin());
  EXPECT_EQ(backup.clean(), Names());
  phone.restart();
  backup.settle();
  EXPECT_EQ(backup.clean(), Names{*names.rbegin()});
}

TEST_F(Backup, AnAssetThatIsNotAtHandIsLeftOutUntilItIs) {
  const std::string away = backup.add();
  const std::string here = backup.add();
  backup.settle();
  const auto reloadWith = [&](const platform::photos::Conditions& conditions) {
    phone.run([&] {
      platform::photos::PhotoLibrary::shared()->conditions.set(conditions);
      ZVAlbumsManager::sharedInstance()->reloadAssetsFromSystemAlbum();
    });
    backup.settle();
  };
  reloadWith({.onlyInCloud = {idOf(away)}});
  EXPECT_EQ(unbackup(), Names{here});
  reloadWith({});
  EXPECT_EQ(unbackup(), (Names{away, here}));
}

TEST_F(Backup, APhotoJoinsALongHistoryThoughNotAllOfItIsWrittenAnew) {
  const auto item = [](qsizetype number) {
    auto asset = std::make_shared<platform::photos::Asset>();
    asset->localIdentifier = QString::number(number);
    return ZVBackupAssetItem::assetItemWithInfo(ZVAssetInfo::assetInfoWithPHAsset(asset));
  };
  ZVBackupAssetItemList stored;  // by an earlier version
  while (stored.size() < 2000) stored.prepend(item(stored.size()));
  phone.run([&] { ZVFileManager::storageSuccessAssetItems(stored, World::kUser); });
  phone.restart();
  const std::string file = phone.get(ZVFileManager::pathOfCacheRoot).toStdString() + "Backup/" +
                           std::to_string(World::kUser) + "_BackupSuccess.bin";
  const auto before = base::readFile(file);
  backup.addPhotos(3);
  backup.switchBackupOn();
  backup.settle();
  EXPECT_TRUE(before && base::readFile(file) == before);

  const auto ids = [](const ZVBackupAssetItemList& items) {
    QStringList ids;
    for (const ZVBackupAssetItemPtr& each : items) ids << each->assetInfo()->localID();
    return ids;
  };
  const QStringList history = ids(backup.engine().successAssetItems());
  EXPECT_EQ(history.size(), 2003);
  phone.restart();
  backup.settle();
  EXPECT_EQ(ids(backup.engine().successAssetItems()), history);

  // In the long run, with some that are backed up again.
  phone.run([&] {
    BackupHistory store(World::kOtherUser);
    BackupLists lists;
    for (int number = 0; number < 1500; number += 70) {
      for (int each = 0; each < 70; ++each) lists.markSucceeded(item(number + each), {});
      lists.markSucceeded(item(number / 2), {});
      store.store(lists.succeeded(), {});
      BackupLists loaded;
      loaded.reset(BackupHistory(World::kOtherUser).load());
      ASSERT_EQ(ids(loaded.succeeded()), ids(lists.succeeded())) << number;
    }
  });
}

TEST_F(Backup, CountsWhatIsNewSinceTheUserLastLooked) {
  const auto count = [&] {
    backup.settle();
    return phone.get([] {
      return ZVPhotoFilterManager::sharedInstance()->countOfUnbackupAssetInfoSinceLastViewTime();
    });
  };
  const int64_t now = world.machine.clock().wallSeconds();
  backup.addFile("old.jpg", "old", now - 60);
  EXPECT_EQ(count(), 1U);
  phone.run(
      [] { ZVPhotoFilterManager::sharedInstance()->updateLastViewTimeOfUnbackupAssetInfo(); });
  EXPECT_EQ(count(), 0U);
  backup.addFile("new.jpg", "new", now + 100);
  EXPECT_EQ(count(), 1U);

  // That look was at a clock that was a year ahead.
  constexpr int64_t kYear = 365 * 86'400;
  world.machine.setWallMs(world.machine.clock().wallMs() - kYear * 1000);
  backup.addFile("newer.jpg", "newer", now - kYear + 200);
  EXPECT_EQ(count(), 3U);
}

}  // namespace
