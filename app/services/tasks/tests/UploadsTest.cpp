#include <QFile>
#include <QThread>

#include "app/common/NotificationNames.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/items/CloudItems.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/ConfigKeys.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/account/reports/ZVBackupSizeManager.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/compress/ZVCompressManager.h"
#include "app/services/tasks/tests/TaskPhone.h"
#include "app/services/tasks/upload/ZVUploadUtil.h"
#include "app/services/tasks/upload/ZelvarUploadContext.h"
#include "base/testing/ResourceLimit.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/media/Videos.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "samples/Video.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

using app::testing::World;
using platform::Error;
constexpr auto kOriginal = ZVUploadQuality::original;
constexpr auto kCompressed = ZVUploadQuality::compressed;

class Uploads : public TaskTest {
 protected:
  int number = 0;
  ZVUploadTaskInfoPtr queued(const std::function<void()>& add) {
    return phone.get([&] {
      add();
      const ZVTaskInfoList list = uploads().processList();
      return std::static_pointer_cast<ZVUploadTaskInfo>(list.at(list.size() - 1));
    });
  }
  ZVUploadTaskInfoPtr uploadFile(const QString& path, const QString& name) {
    return queued([&] {
      uploads().uploadFile(path, name, ZVUserManager::sharedInstance()->user()->mainkey(), false);
    });
  }
  /// Of those in the cloud.
  std::multiset<int> secondsOfVideos() {
    std::multiset<int> seconds;
    for (const ZelvarFilePtr& file : listing()) {
      const auto bytes = world.home.content().read(file->sha().toStdString());
      const auto facts = platform::media::probeVideo(localFile("video.mp4", bytes.value()));
      seconds.insert(static_cast<int>(std::lround(facts.value().durationSeconds)));
    }
    return seconds;
  }
  ZVUploadTaskInfoPtr uploadAsset(const QString& path, ZVUploadQuality quality) {
    const auto record = asset(path);
    return queued([&] { uploads().uploadAssets({record}, {}, false, quality); });
  }
};

TEST_F(Uploads, SendOnlyWhatTheServiceLacks) {
  const QByteArray folder = QByteArray::fromStdString(world.addFolder("Trip"));
  QStringList paths;
  for (int i = 0; i < 20; ++i) paths << addPhoto(i);
  ZVAssetInfoList assets;
  int64_t bytes = 0;
  for (const QString& path : paths) {
    if (assets.size() < 5) world.addFile("known", read(path));
    assets.push_back(asset(path));
    bytes += std::ssize(read(path));
  }
  int known = 0;
  int told = 0;
  listing();
  phone.run([&] {
    base::shared<platform::Observer>()->observe(kCloudTaskFinishedNotification, [&](auto& note) {
      EXPECT_EQ(note.object.template as<ZVAssetInfo>(), assets.at(told++));
      known += note.value(kTask).template value<ZVUploadTaskInfoPtr>()->file()->file_exist();
    });
    uploads().uploadAssets(assets, folder, false, kCompressed);
  });
  settle();
  EXPECT_EQ(told, 20);
  EXPECT_EQ(known, 5);
  const ZelvarFileList files = listing(folder);
  ASSERT_EQ(files.size(), 20);
  phone.run([&] {
    EXPECT_EQ(ZVBackupSizeManager::uploadImageSize(), bytes);
    EXPECT_EQ(uploads().finishList().at(0)->showInfo(), "上传到：Zelvar/Trip");
    for (const ZelvarFilePtr& file : files) {
      EXPECT_EQ(file->sha(), sha(read(ZVLocalFileManager::localFilePath(*file))));
      EXPECT_TRUE(ZVLocalFileManager::localThumbWithKey(cacheKeyWithSize(*file, 256)));
    }
  });
}

TEST_F(Uploads, ReachTheBackupDirectoryAndSharedAlbumsAfterARestart) {
  const auto [album, error] = phone.await<ZelvarDirPtr, Error>(
      [](auto done) { base::shared<ZelvarSDK>()->createShareAlbum("Family", "", 1, done); });
  const ZVAssetInfoList assets{asset(addPhoto(1)), asset(addPhoto(2))};
  setNetwork(Network::none);
  queued([&, album = album] {
    uploads().uploadAssets({assets[0]}, false, kOriginal);
    uploads().uploadShareAlbumList(assets, album, album, false, kOriginal);
  });
  phone.restart();
  setNetwork(Network::wifi);
  settle();
  const ZVTaskInfoList done = finished<ZVUploadManager>();
  ASSERT_EQ(done.size(), 3);
  EXPECT_TRUE(done[0]->showInfo().startsWith("备份到："));
  EXPECT_FALSE(std::static_pointer_cast<ZVUploadTaskInfo>(done[0])->dirPath().isEmpty());
  const auto [shared] = phone.await<ZelvarFileList>([key = album->dirkey()](auto answer) {
    base::shared<ZelvarSDK>()->fetchShareAlbumFileList(
        key, World::kUser, key, [answer](auto files, auto, bool finished, auto) {
          if (finished) answer(files);
        });
  });
  EXPECT_EQ(shared.size(), 2);
}

TEST_F(Uploads, TakeEmptyAndChangedFilesAndFailMissingOnes) {
  setNetwork(Network::none);
  const auto missing = uploadFile(localFile("missing", "a"), "missing");
  uploadFile(localFile("empty", ""), "empty");
  uploadFile(localFile("100% changed", "short"), "changed");
  QFile::remove(phone.get([&] { return missing->url().path(); }));
  localFile("100% changed", "much longer");
  setNetwork(Network::wifi);
  settle();
  EXPECT_EQ(phone.get([&] { return missing->showInfo(); }), "无法访问要上传的文件");
  QMap<QString, QByteArray> arrived;
  for (const ZelvarFilePtr& file : listing()) arrived[file->name()] = file->sha();
  EXPECT_EQ(arrived, (decltype(arrived){{"empty", sha("")}, {"changed", sha("much longer")}}));
}

TEST_F(Uploads, GoOnWhenTheServiceWasRestartedMeanwhile) {
  const std::string bytes = content(1, 20'000'000);
  const auto task = uploadFile(localFile("film", bytes), "film");
  runUntil([&] { return task->fileOffset() > 2'000'000; });
  world.home.kill();
  world.home.start();
  settle();
  EXPECT_EQ(task->status(), Status::finished);
  ASSERT_EQ(listing().size(), 1);
  EXPECT_EQ(listing()[0]->sha(), sha(bytes));
}

TEST_F(Uploads, AllArriveThoughTheServiceIsAwayForTenMinutesInTheirMiddle) {
  constexpr int kUploads = 400;
  ZVTaskInfoList tasks;
  for (int i = 0; i < kUploads; ++i) {
    const QString name = QString::number(i);
    tasks.push_back(uploadFile(localFile(name, content(i, 20'000)), name));
  }
  runUntil([&] { return tasks[kUploads / 2]->status() == Status::finished; });
  world.home.kill();
  world.machine.runFor(10min);
  EXPECT_NE(tasks.back()->status(), Status::finished);
  for (const ZVTaskInfoPtr& task : tasks) EXPECT_NE(task->status(), Status::failed);
  world.home.start();
  settle();
  EXPECT_EQ(finished<ZVUploadManager>().size(), kUploads);
  EXPECT_EQ(listing().size(), kUploads);
}

TEST_F(Uploads, WaitWhileTheServiceIsDownAndOutliveARestartAndAnotherUser) {
  const auto refused = [&] {
    world.home.kill();
    for (const char* name : {"a", "b", "c"}) {
      uploadFile(localFile(name, content(++number, 700'000)), name);
    }
    world.machine.runFor(3min);
    const ZVTaskInfoList tasks = unfinished<ZVUploadManager>();
    EXPECT_EQ(tasks.size(), 3);
    for (const auto& task : tasks) EXPECT_NE(task->status(), Status::failed);
    world.home.start();
  };
  const std::function<void()> ways[] = {
      [&] { phone.run([] { uploads().restartAll(); }); },
      [&] { phone.restart(); },
      [&] {
        phone.signOut();
        phone.signIn(World::kOtherUser);
        settle();
        EXPECT_TRUE(listing().isEmpty());
        phone.signOut();
        phone.signIn(World::kUser);
      },
  };
  int done = 0;
  for (const auto& goOn : ways) {
    refused();
    goOn();
    settle();
    EXPECT_EQ(world.home.faults().count("2301"), 3) << "each is announced once";
    EXPECT_TRUE(unfinished<ZVUploadManager>().empty());
    EXPECT_EQ(finished<ZVUploadManager>().size(), done += 3);
    EXPECT_EQ(listing().size(), done);
  }
}

TEST_F(Uploads, WaitForTheirUserWhenTheServerEndsTheLogin) {
  setNetwork(Network::none);
  for (int i = 0; i < 10; ++i) uploadFile(localFile(QString::number(i), content(i, 100)), "a");
  world.machine.setWallMs(world.machine.clock().wallMs() + base::Millis(91 * 24h).count());
  setNetwork(Network::wifi);
  phone.driver().waitFor("请重新登陆");
  world.machine.runFor(10min);
  for (const ZVTaskInfoPtr& task : unfinished<ZVUploadManager>()) {
    EXPECT_EQ(task->status(), Status::waiting) << task->errorCode();
  }

  phone.driver().tap("确定");
  world.machine.runFor(5s);
  phone.signIn(World::kUser);
  settle();
  EXPECT_EQ(finished<ZVUploadManager>().size(), 10);
}

TEST_F(Uploads, FilesOfOtherAppsOutliveAResetUntilTheCloudHasThem) {
  world.setOnline(false);
  const QString folder = phone.get(ZVFileManager::openInCacheDir);
  const QString path = folder + "/1/plan.txt";
  phone.run([&] { EXPECT_TRUE(platform::files::replace(path, "handed over")); });
  uploadFile(path, "plan.txt");
  const auto reset = [&] {
    phone.await<>([](auto done) { CloudSettingManager::sharedManager()->resetApp(done); });
    phone.restart();
  };
  reset();
  EXPECT_EQ(read(path), "handed over");
  world.setOnline(true);
  phone.signIn(World::kUser);
  settle();
  const ZelvarFileList files = listing();
  ASSERT_EQ(files.size(), 1);
  EXPECT_EQ(files.first()->sha(), sha("handed over"));
  phone.run([&] { EXPECT_TRUE(platform::files::createFolder(folder + "/2")); });  // as resets leave
  reset();
  EXPECT_FALSE(platform::files::exists(phone.get(platform::libraryFolder) + '/' +
                                       QString("taskdb/%1/upload.db/CURRENT").arg(World::kUser)));
}

TEST_F(Uploads, StayPausedInWhicheverStepTheyWere) {
  // The offsets that announce hashing, checking and sending.
  for (const uint64_t offset : {100, 500, 2000, 600'000}) {
    const QString name = QString::number(offset);
    const auto task = uploadFile(localFile(name, content(offset, 4'000'000)), name);
    runUntil([&] { return task->fileOffset() >= offset; });
    phone.run([&] { uploads().pauseTask(task->copy()); });
    world.machine.runFor(30s);
    EXPECT_EQ(task->status(), Status::paused) << offset;
  }
  phone.run([] { uploads().restartAll(); });
  settle();
  EXPECT_EQ(finished<ZVUploadManager>().size(), 4);
  EXPECT_EQ(listing().size(), 4);
}

TEST_F(Uploads, OutliveAFullDiskAtTheStartAndWhenQueued) {
  const QString early = localFile("early", "a");
  const QString late = localFile("late", "b");
  setNetwork(Network::none);
  const auto first = uploadFile(early, "early");
  phone.restart();
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 0);
    phone.run([&] { uploads().uploadFile(late, "late", first->dirKey(), false); });
    world.machine.runFor(5s);
    EXPECT_EQ(unfinished<ZVUploadManager>().size(), 2);
  }
  world.machine.runFor(5s);
  EXPECT_EQ(unfinished<ZVUploadManager>().size(), 2);
  phone.restart();
  setNetwork(Network::wifi);
  settle();
  EXPECT_EQ(finished<ZVUploadManager>().size(), 2);
}

TEST_F(Uploads, AWaitingTaskIsStoredOnceTheDiskHasRoomAgain) {
  const QString late = localFile("late", "b");
  setNetwork(Network::none);
  uploadFile(localFile("early", "a"), "early");
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 0);
    uploadFile(late, "late");
    world.machine.runFor(5s);
  }
  world.machine.runFor(5s);
  phone.restart();
  world.machine.runFor(5s);
  EXPECT_EQ(unfinished<ZVUploadManager>().size(), 2);
}

TEST_F(Uploads, NeverReachTheNextUser) {
  const auto task = uploadFile(localFile("private", content(1, 4'000'000)), "private");
  runUntil([&] { return task->fileOffset() > 2000; });
  phone.signOut();
  phone.signIn(World::kOtherUser);
  settle();
  phone.restart();
  settle();
  EXPECT_TRUE(unfinished<ZVUploadManager>().empty() && finished<ZVUploadManager>().empty());
  EXPECT_TRUE(listing().isEmpty());

  phone.signOut();
  phone.signIn(World::kUser);
  settle();
  EXPECT_EQ(finished<ZVUploadManager>().size(), 1);
  EXPECT_EQ(listing().size(), 1);
}

TEST_F(Uploads, TheContextCountsOpensAndCutsSlicesAtTheEnd) {
  const QString photo = addPhoto(1);
  const std::string bytes = read(photo);
  const QStringList ids{asset(photo)->photoUploadIdentifier(), localFile("copy", bytes)};
  phone.run([&] {
    ZelvarUploadContext context;
    for (const QString& id : ids) {
      ASSERT_TRUE(context.openFile(id, 0) && context.openFile(id, 0) && context.closeFile(id, 0));
      EXPECT_EQ(context.getData(id, 0, 10, 1 << 20).toStdString(), bytes.substr(10));
      EXPECT_TRUE(context.getData(id, 0, bytes.size() + 1, 10).isEmpty());
      context.closeFile(id, 0);
      EXPECT_EQ(context.getFileLength(id, 0), 0);
    }
    EXPECT_FALSE(context.openFile("PhassetID://nobody", 0));
  });
}

TEST_F(Uploads, TheContextReadsPhotosOfAnySize) {
  const QString panorama = addPhoto(1);
  const std::string bytes = read(panorama);
  const uint64_t size = (uint64_t{5} << 30) + 1;
  std::filesystem::resize_file(panorama.toStdString(), size);
  const QString id = asset(panorama)->photoUploadIdentifier();
  phone.run([&] {
    ZelvarUploadContext context;
    ASSERT_TRUE(context.openFile(id, 0));
    EXPECT_EQ(context.getFileLength(id, 0), size);
    EXPECT_EQ(context.getData(id, 0, 0, bytes.size()).toStdString(), bytes);
    EXPECT_EQ(context.getData(id, 0, size - 1, 10), QByteArray(1, '\0'));
  });
}

TEST_F(Uploads, AVideoIsCompressedAgainAfterEachPauseAndItsOriginalStays) {
  const QString original = addVideo();
  const auto task = uploadAsset(original, kCompressed);
  const std::function<bool()> moments[] = {
      [&] { return task->status() == Status::preparing && task->compressProgress() > 0.3; },
      [&] { return task->compressStatus() == ZVCompressStatus::ready; }};
  for (const auto& moment : moments) {
    runUntil(moment);
    phone.run([&] { uploads().pauseTask(task); });
    world.machine.runFor(5s);
    EXPECT_EQ(task->status(), Status::paused);
    EXPECT_EQ(compressedFiles(), QStringList());
    phone.run([&] { uploads().startTask(task); });
  }
  settle();
  EXPECT_TRUE(read(original) == read(SAMPLE_VIDEO));
  EXPECT_EQ(compressedFiles(), QStringList());
  EXPECT_EQ(phone.get([&] { return task->url().path(); }), original);

  const ZelvarFileList files = listing();
  ASSERT_EQ(files.size(), 1);
  QFile::remove(original);
  download(files[0]);
  settle();
  const QString arrived = phone.get([&] { return ZVLocalFileManager::localFilePath(*files[0]); });
  EXPECT_EQ(platform::media::probeVideo(arrived).value().pixelSize, QSize(90, 160));
}

/// The first file is on its way, and the service has been asked about the second.
class NextUpload : public Uploads {
 protected:
  void askAbout(
      const std::string& bytes, const std::function<void()>& meanwhile = [] {}) {
    setNetwork(Network::none);
    const auto first = uploadFile(localFile("first", content(1, 1000)), "first");
    second = uploadFile(localFile("second", bytes), "second");
    setNetwork(Network::wifi);
    runUntil([&] { return questions() == 1; });
    meanwhile();
    runUntil([&] { return questions() == 2; });
    EXPECT_EQ(first->status(), Status::running);
    EXPECT_EQ(second->status(), Status::waiting);
  }
  size_t questions() { return world.home.faults().count("2301"); }
  QMap<QString, QByteArray> arrived() {
    QMap<QString, QByteArray> digests;
    for (const ZelvarFilePtr& file : listing()) digests[file->name()] = file->sha();
    return digests;
  }

  const QByteArray firstSha = sha(content(1, 1000));
  ZVUploadTaskInfoPtr second;
};

TEST_F(NextUpload, IsDoneInItsTurnWhenTheCloudHasItsContentAlready) {
  world.addFile("known", "known");
  askAbout("known");
  settle();
  EXPECT_EQ(questions(), 2);
  EXPECT_TRUE(second->file()->file_exist());
  EXPECT_EQ(finished<ZVUploadManager>().size(), 2);
  EXPECT_EQ(arrived(),
            (QMap<QString, QByteArray>{
                {"first", firstSha}, {"second", sha("known")}, {"known", sha("known")}}));
}

TEST_F(NextUpload, ArrivesOnceAlthoughTheAnswerWasLost) {
  world.addFile("known", "known");
  askAbout("known", [&] {
    world.home.faults().add({service::AccessFault::Kind::never, 0, 1, "2301"});
  });
  settle();
  EXPECT_EQ(questions(), 3);
  EXPECT_EQ(finished<ZVUploadManager>().size(), 2);
  EXPECT_EQ(listing().size(), 3);
}

TEST_F(NextUpload, StaysWhereItIsWhenTheUserPausesIt) {
  askAbout(content(2, 1000), [&] { uploadFile(localFile("third", content(3, 1000)), "third"); });
  runUntil([&] { return questions() == 3; });  // also about the one behind it
  phone.run([&] { uploads().pauseTask(second); });
  settle();
  EXPECT_EQ(second->status(), Status::paused);
  EXPECT_EQ(arrived(),
            (QMap<QString, QByteArray>{{"first", firstSha}, {"third", sha(content(3, 1000))}}));

  phone.run([&] { uploads().startTask(second); });
  settle();
  EXPECT_EQ(arrived().value("second"), sha(content(2, 1000)));
  EXPECT_EQ(listing().size(), 3);
}

/// The service adds a known content as soon as it is asked, and the user may still change their
/// mind.
TEST_F(NextUpload, IsNotAskedAboutWhileALargeOneIsBeforeIt) {
  world.addFile("known", "known");
  askAbout(content(2, 1 << 20), [&] { uploadFile(localFile("third", "known"), "third"); });
  runUntil([&] { return questions() == 3; });
  EXPECT_EQ(finished<ZVUploadManager>().size(), 2);
  settle();
  EXPECT_EQ(arrived().value("third"), sha("known"));
}

TEST_F(NextUpload, ArrivesAsItIsWhenItsTurnComes) {
  askAbout("before");
  localFile("second", "edited");
  settle();
  EXPECT_EQ(arrived(), (QMap<QString, QByteArray>{{"first", firstSha}, {"second", sha("edited")}}));
}

/// It is hashed while the one before it is sent, and editors may keep its size and date.
TEST_F(Uploads, AFileThatIsEditedBeforeItsTurnArrivesAsItIs) {
  const QString path = localFile("edited", "before");
  const std::filesystem::path file(path.toStdString());
  phone.run([&] { ZVUploadUtil::prepareSHA(platform::Url::fromFile(path).text(), path); });
  world.machine.runFor(1s);
  QThread::msleep(20);  // the disk's clock is coarse
  const auto date = std::filesystem::last_write_time(file);
  ASSERT_TRUE(base::File::open(file, base::FileMode::readWrite)->writeAt(0, "edited"));
  std::filesystem::last_write_time(file, date);
  uploadFile(path, "edited");
  settle();
  ASSERT_EQ(listing().size(), 1);
  EXPECT_EQ(listing()[0]->sha(), sha("edited"));
}

/// The library has it as another asset then, after a moment.
TEST_F(Uploads, APhotoThatWasEditedWhileItWaitedArrivesAsItIs) {
  const struct {
    const char* name;
    std::function<void()> then;
  } cases[] = {
      {"right before its turn", [] {}},
      {"long before its turn",
       [&] {
         phone.run([] { platform::photos::PhotoLibrary::shared()->rescan(); });
         world.machine.runFor(5s);
       }},
      {"before a restart", [&] { phone.restart(); }},
  };
  for (const auto& each : cases) {
    const QString path = addPhoto(++number);
    const auto record = asset(path);
    setNetwork(Network::none);
    const auto task = queued([&] { uploads().uploadAssets({record}, {}, false, kOriginal); });
    platform::photos::testing::writePhoto(path, 100 + number, {80, 60});
    each.then();
    setNetwork(Network::wifi);
    settle();
    const ZelvarFileList files = listing();
    ASSERT_EQ(files.size(), number) << each.name;
    const auto file = std::ranges::find(files, task->fileName(), &ZelvarFile::name);
    ASSERT_NE(file, files.end());
    EXPECT_EQ((*file)->sha(), sha(read(path))) << each.name;
    EXPECT_EQ(finished<ZVUploadManager>().back()->file()->width(), 80) << each.name;
    EXPECT_EQ(phone.get([&] { return ZVLocalFileManager::localFilePath(**file); }), path);
  }
}

/// Its record may describe the compressed copy, which goes with every interruption.
TEST_F(Uploads, AVideoThatWasEditedWhileItWaitedArrivesAsItIs) {
  const QString path = addVideo();
  const struct {
    const char* name;
    bool isCompressedBefore;
    std::function<void(const std::function<void()>& edit)> interrupt;
  } cases[] = {
      {"before its compression, and a restart", false,
       [&](const auto& edit) {
         edit();
         phone.restart();
       }},
      {"after the network was lost", true,
       [&](const auto& edit) {
         setNetwork(Network::none);
         edit();
       }},
      {"after the network was lost, and a restart", true,
       [&](const auto& edit) {
         setNetwork(Network::none);
         edit();
         phone.restart();
       }},
      {"after a kill", true,
       [&](const auto& edit) {
         phone.kill();
         edit();
         phone.start();
       }},
  };
  std::multiset<int> expected;
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    phone.run([] {  // each start asks the service for them
      CloudUserDefaultsUtils::setUserObject("20000|160|90", kUserDefaultsVideoCompressParam);
    });
    if (!each.isCompressedBefore) setNetwork(Network::none);
    const auto task = uploadAsset(path, kCompressed);
    if (each.isCompressedBefore) {
      runUntil([&] { return task->compressStatus() == ZVCompressStatus::ready; });
    }
    const std::string edited = samples::video(1 + ++number);
    each.interrupt([&] { ASSERT_TRUE(base::replaceFile(path.toStdString(), edited)); });
    setNetwork(Network::wifi);
    settle();
    expected.insert(1 + number);
    EXPECT_EQ(secondsOfVideos(), expected);
    EXPECT_EQ(compressedFiles(), QStringList());
  }
}

TEST_F(Uploads, WhatWasMovedWhileItWaitedArrives) {
  const std::filesystem::path folder = phone.get(platform::photosFolder).toStdString();
  std::filesystem::create_directory(folder / "Trip");
  ZVAssetInfoList assets;
  for (int i = 0; i < 3; ++i) assets.push_back(asset(addPhoto(i)));
  const auto video = asset(addVideo());
  setNetwork(Network::none);
  queued([&] {
    uploads().uploadAssets(assets, {}, false, kOriginal);
    uploads().uploadAssets({video}, {}, false, kCompressed);
  });
  std::filesystem::rename(folder / "IMG_0.JPG", folder / "Beach.JPG");
  std::filesystem::rename(folder / "IMG_1.JPG", folder / "Trip/IMG_1.JPG");
  std::filesystem::rename(folder / "CLIP.MOV", folder / "Trip/CLIP.MOV");
  std::filesystem::remove(folder / "IMG_2.JPG");
  phone.run([] { platform::photos::PhotoLibrary::shared()->rescan(); });
  world.machine.runFor(5s);
  setNetwork(Network::wifi);
  settle();
  std::set<QString> names;
  for (const ZelvarFilePtr& file : listing()) names.insert(file->name());
  EXPECT_EQ(names, (std::set<QString>{"Beach.JPG", "IMG_1.JPG", "CLIP.MOV"}));
  EXPECT_EQ(unfinished<ZVUploadManager>().size(), 1);
}

/// The library drops what has left its place before it takes it at the new one.
TEST_F(Uploads, WhatWasMovedAMomentAgoArrives) {
  const std::filesystem::path folder = phone.get(platform::photosFolder).toStdString();
  std::set<QString> expected;
  for (const auto pause : {0ms, 300ms, 600ms, 900ms, 1200ms}) {
    SCOPED_TRACE(pause.count());
    const QString path = addPhoto(++number);
    const auto photo = asset(path);
    setNetwork(Network::none);
    queued([&] { uploads().uploadAssets({photo}, {}, false, kOriginal); });
    const QString name = QString("Beach%1.JPG").arg(number);
    std::filesystem::rename(path.toStdString(), folder / name.toStdString());
    phone.run([] { platform::photos::PhotoLibrary::shared()->rescan(); });
    world.machine.runFor(pause);
    setNetwork(Network::wifi);
    settle();
    expected.insert(name);
    std::set<QString> names;
    for (const ZelvarFilePtr& file : listing()) names.insert(file->name());
    EXPECT_EQ(names, expected);
  }
}

TEST_F(Uploads, APhotoArrivesWhoseAlbumHadAnotherNameForAMoment) {
  const std::filesystem::path folder = phone.get(platform::photosFolder).toStdString();
  const auto rename = [&](const char* from, const char* to) {
    std::filesystem::rename(folder / from, folder / to);
    phone.run([] { platform::photos::PhotoLibrary::shared()->rescan(); });
    world.machine.runFor(100ms);
  };
  const std::string path = addPhoto(1).toStdString();
  std::filesystem::create_directory(folder / "Trip");
  std::filesystem::rename(path, folder / "Trip/IMG_1.JPG");
  const auto photo = asset(QString::fromStdString(folder / "Trip/IMG_1.JPG"));
  setNetwork(Network::none);
  queued([&] { uploads().uploadAssets({photo}, {}, false, kOriginal); });
  world.machine.runFor(1min);
  rename("Trip", "Journey");
  setNetwork(Network::wifi);
  world.machine.runFor(100ms);
  rename("Journey", "Trip");
  settle();
  EXPECT_EQ(listing().size(), 1);
}

TEST_F(Uploads, AVideoThatIsMovedDuringItsCompressionArrivesCompressed) {
  const QString path = addVideo();
  const int64_t size = std::ssize(read(path));
  const auto task = uploadAsset(path, kCompressed);
  runUntil([&] { return task->compressProgress() > 0; });
  const QString moved = phone.get(platform::photosFolder) + "/Beach.MOV";
  std::filesystem::rename(path.toStdString(), moved.toStdString());
  phone.run([] { platform::photos::PhotoLibrary::shared()->rescan(); });
  settle();
  const ZelvarFileList files = listing();
  ASSERT_EQ(files.size(), 1);
  EXPECT_LT(files.first()->size(), size);
}

TEST_F(Uploads, GoOnOnceTheAppMayReadThePhotosAgain) {
  using platform::photos::Authorization;
  const auto allow = [&](Authorization access) {
    phone.run([&] { platform::photos::PhotoLibrary::shared()->setAuthorization(access); });
    world.machine.runFor(5s);
  };
  const QString photo = addPhoto(1);
  const QString video = addVideo();
  const ZVAssetInfoList assets{asset(photo), asset(video)};
  setNetwork(Network::none);
  queued([&] { uploads().uploadAssets(assets, {}, false, kOriginal); });
  allow(Authorization::denied);
  setNetwork(Network::wifi);
  settle();
  EXPECT_EQ(unfinished<ZVUploadManager>().size(), 2);
  allow(Authorization::authorized);
  phone.run([] { uploads().restartAllFailedTask(); });
  settle();
  EXPECT_EQ(finished<ZVUploadManager>().size(), 2);
  for (const ZelvarFilePtr& file : listing()) {
    const auto sent = world.home.content().read(file->sha().toStdString());
    EXPECT_EQ(file->size(), sent.value().size());
  }
}

TEST_F(Uploads, APhotoThatIsGoneWhenItsTurnComesFails) {
  for (const bool isFolderThere : {false, true}) {
    SCOPED_TRACE(isFolderThere);
    const QString path = addPhoto(++number);
    setNetwork(Network::none);
    const auto task = uploadAsset(path, kOriginal);
    QFile::remove(path);
    if (isFolderThere) std::filesystem::create_directory(path.toStdString());
    setNetwork(Network::wifi);
    settle();
    EXPECT_EQ(phone.get([&] { return task->showInfo(); }), "无法访问要上传的文件");
  }
}

/// As a photo that was turned: of the same size as the one that the cloud has. Some programs keep
/// the date, too.
TEST_F(Uploads, AnEditedPhotoIsNoCopyOfWhatWasUploaded) {
  for (const bool keepsDate : {false, true}) {
    SCOPED_TRACE(keepsDate);
    const QString path = addPhoto(++number);
    const std::string uploaded = read(path);
    const auto date = std::filesystem::last_write_time(path.toStdString());
    uploadAsset(path, kOriginal);
    settle();
    const ZelvarFilePtr file = finished<ZVUploadManager>().back()->file();
    ASSERT_TRUE(phone.get([&] { return ZVLocalFileManager::hasLocalFile(*file); }));
    world.machine.runFor(5s);
    std::string edited = uploaded;
    edited.back() ^= 1;
    phone.run([&] { ASSERT_TRUE(base::replaceFile(path.toStdString(), edited)); });
    if (keepsDate) std::filesystem::last_write_time(path.toStdString(), date);
    download(file);
    settle();
    EXPECT_TRUE(localCopy(file) == uploaded);
  }
}

/// Its first copy may have reached the cloud although nobody has heard of it.
TEST_F(Uploads, AVideoIsNotSentInTwoForms) {
  const auto task = uploadAsset(addVideo(), kCompressed);
  runUntil([&] { return task->compressStatus() == ZVCompressStatus::ready; });
  const uint64_t size = task->fileSize();
  phone.run([&] { uploads().pauseTask(task); });
  world.machine.runFor(1s);
  {
    const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 1000);
    phone.run([&] { uploads().startTask(task); });
    settle();
    EXPECT_EQ(task->status(), Status::failed);
    EXPECT_EQ(task->errorCode(), kVideoCompressNoSpace);
  }
  phone.run([&] {
    // With these the video would go as it is.
    CloudUserDefaultsUtils::setUserObject(QString(), kUserDefaultsVideoCompressParam);
    uploads().startTask(task);
  });
  settle();
  ASSERT_EQ(listing().size(), 1);
  EXPECT_EQ(listing()[0]->size(), size);
}

TEST_F(Uploads, AVideoThatIsSmallAlreadyGoesAsItIs) {
  const QString path = addVideo();
  phone.signOut();
  phone.signIn(World::kOtherUser);  // with the default parameters
  uploadAsset(path, kCompressed);
  settle();
  EXPECT_EQ(listing().at(0)->sha(), sha(read(SAMPLE_VIDEO)));
}

TEST_F(Uploads, WaitersShareOneExportButNotItsFile) {
  const auto video = asset(addVideo());
  const auto queue = phone.get([] { return platform::Queue("backup"); });
  std::vector<ZVUploadTaskInfoPtr> tasks;
  std::vector<ZVUploadTaskInfoPtr> told;
  phone.run([&] {
    for (int i = 0; i < 3; ++i)
      tasks.push_back(ZVUploadTaskInfo::uploadTaskInfoWithAssetInfo(video));
    queue.sync([&] {
      const auto& manager = ZVCompressManager::sharedInstance();
      for (const auto& task : tasks) {
        manager->starCompressWithUploadInfo(task, queue, {},
                                            [&](auto first, auto) { told.push_back(first); });
      }
      manager->cancelCompressWithUploadInfo(tasks[0]);
    });
  });
  world.machine.runFor(5s);
  EXPECT_EQ(told, std::vector(2, tasks[0]));
  EXPECT_EQ(tasks[0]->compressStatus(), ZVCompressStatus::none);
  phone.run([&] {
    EXPECT_TRUE(std::filesystem::equivalent(tasks[1]->url().path().toStdString(),
                                            tasks[2]->url().path().toStdString()));
    ZVUploadManager::removeHighVideoWith(*tasks[1]);
    EXPECT_EQ(read(tasks[2]->url().path()).size(), tasks[2]->file()->size());
    EXPECT_EQ(tasks[2]->file()->origSHA(), sha(read(SAMPLE_VIDEO)));
  });
  EXPECT_EQ(compressedFiles().size(), 1);
}

TEST(CompressParameters, FitVideosIntoTheLimits) {
  const std::tuple<const char*, QSize, QSize> rows[] = {
      {"", {1920, 1080}, {960, 540}},  {"", {1080, 1920}, {540, 960}},
      {"", {2560, 1080}, {960, 405}},  {"1|x|3", {1440, 1080}, {720, 540}},
      {"5|6", {640, 360}, {640, 360}}, {"1500000|1280|720", {1920, 1080}, {1280, 720}}};
  for (const auto& [text, source, fitted] : rows) {
    EXPECT_EQ(CompressParameters::parse(text).fit(source), fitted) << text;
  }
}

}  // namespace
