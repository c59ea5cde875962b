#include <QFileInfo>
#include <ctime>
#include <fstream>

#include "app/common/device/ZVUtil.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/items/CloudItems.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/CellularQuestion.h"
#include "app/services/tasks/download/ZVDownloadUtil.h"
#include "app/services/tasks/tests/TaskPhone.h"
#include "base/testing/ResourceLimit.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/HttpDelivery.h"
#include "platform/photos/PhotoLibrary.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/transfer/download/DownloadCache.h"

namespace {

using Flag = ZVDownloadTaskInfo::Flag;
using Statuses = std::vector<Status>;
using app::testing::World;
using platform::Error;
using platform::photos::PhotoLibrary;
constexpr size_t kLarge = 3'000'000;

/// A network that answers everything with its own page until the user has signed in.
class Hotspot final : public platform::HttpTransport {
 public:
  explicit Hotspot(int end) : end_(end) {}

  std::shared_ptr<platform::HttpCall> start(const platform::HttpRequest& request,
                                            platform::HttpEvents events,
                                            const platform::Queue& queue) override {
    if (isSignedIn || !request.sink) return next_.start(request, std::move(events), queue);
    struct Call final : platform::HttpCall {
      void cancel() override {}
      void abandon() override {}
    };
    const QByteArray page = "<html>Please sign in</html>";
    const auto delivery = std::make_shared<platform::HttpDelivery>(std::move(events), queue);
    const platform::HttpResponse head{.status = 200, .headers = {{"Content-Type", "text/html"}}};
    if (request.sink->begin(head)) request.sink->take(page.constData(), page.size());
    delivery->end(end_ ? Error{platform::kHttpErrorDomain, end_, {}, {}} : Error());
    return std::make_shared<Call>();
  }

  bool isSignedIn = false;

 private:
  const int end_;
  const platform::HttpClient next_;
};

class Downloads : public TaskTest {
 protected:
  ZelvarFilePtr large(int number) {
    return cloudFile(QString::number(number), content(number, kLarge));
  }
  Statuses statuses() {
    Statuses all;
    for (const auto& task : unfinished<ZVDownloadManager>()) all.push_back(task->status());
    return all;
  }
  static QStringList names(const ZVTaskInfoList& tasks) {
    QStringList all;
    for (const auto& task : tasks) all << task->fileName();
    return all;
  }
};

TEST_F(Downloads, RunOneAtATimeButForPriority) {
  const ZelvarFileList files{large(0), large(1), large(2)};
  download(files[0]);
  download(files[1]);
  download(files[2], Flag::priority);
  EXPECT_EQ(names(unfinished<ZVDownloadManager>()), (QStringList{"2", "0", "1"}));
  EXPECT_EQ(statuses(), (Statuses{Status::running, Status::running, Status::waiting}));
  download(files[1], Flag::priority);  // opened while it waits
  EXPECT_EQ(names(unfinished<ZVDownloadManager>()), (QStringList{"1", "2", "0"}));
  EXPECT_EQ(statuses(), Statuses(3, Status::running));
  settle();
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(localCopy(files[i]) == content(i, kLarge));
  const QString newest = finished<ZVDownloadManager>().back()->fileName();
  phone.restart();
  settle();
  EXPECT_EQ(finished<ZVDownloadManager>().size(), 3);
  EXPECT_EQ(finished<ZVDownloadManager>().front()->fileName(), newest);
}

TEST_F(Downloads, GoOnAtTheStoredByteAfterAKill) {
  const ZelvarFileList files{large(0), large(1), large(2)};
  const auto first = download(files[0]);
  const auto paused = download(files[1]);
  download(files[2]);
  phone.run([&] { downloads().pauseTask(paused->copy()); });
  runUntil([&] { return first->fileOffset() > kLarge / 2; });
  phone.restart();
  EXPECT_TRUE(unfinished<ZVDownloadManager>().empty());

  world.machine.runFor(2020ms);
  const ZVTaskInfoList loaded = unfinished<ZVDownloadManager>();
  ASSERT_EQ(names(loaded), (QStringList{"0", "1", "2"}));
  runUntil([&] { return loaded[0]->fileOffset() != 0; });
  EXPECT_GT(loaded[0]->fileOffset(), kLarge / 2);
  settle();
  EXPECT_TRUE(localCopy(files[0]) == content(0, kLarge));
  EXPECT_EQ(statuses(), Statuses{Status::paused});
}

TEST_F(Downloads, FollowTheNetworkAndTheUsersConsent) {
  const ZelvarFileList files{large(0), large(1), large(2)};
  const auto plain = download(files[0]);
  download(files[1], Flag::allowCellular);
  const auto after = [&](Network network) {
    setNetwork(network);
    world.machine.runFor(20ms);
    return statuses();
  };
  EXPECT_EQ(after(Network::cellular), (Statuses{Status::waiting, Status::running}));
  EXPECT_EQ(after(Network::none), (Statuses{Status::waiting, Status::waiting}));
  EXPECT_EQ(after(Network::wifi), (Statuses{Status::running, Status::waiting}));
  after(Network::cellular);

  for (const char* answer : {"取消", "继续"}) {
    EXPECT_TRUE(localCopy(files[2]).empty());
    phone.run(
        [&] { downloads().startTaskConfirm(std::make_shared<ZVDownloadTaskInfo>(files[2])); });
    phone.driver().waitFor(answer);
    phone.driver().tap(answer);
    world.machine.runFor(30s);
  }
  EXPECT_FALSE(localCopy(files[2]).empty());
  EXPECT_EQ(statuses(), Statuses{Status::waiting});

  phone.run([&] { downloads().confirmForceTranfer(); });
  phone.driver().waitFor("继续");
  phone.driver().tap("继续");
  settle();
  EXPECT_EQ(plain->status(), Status::finished);
}

TEST_F(Downloads, ShareTheAnswerAboutTheCellularNetworkUntilAllHaveIt) {
  std::string heard;
  const auto ask = [&] {
    askForCellular([&] {
      heard += "first ";
      askForCellular([&] { heard += "from within "; });
    });
  };
  phone.run(ask);
  phone.driver().waitFor("继续");
  phone.driver().tap("继续");
  phone.run([&] { askForCellular([&] { heard += "while it closes "; }); });
  settle();
  EXPECT_EQ(heard, "first while it closes from within ");
}

TEST_F(Downloads, AHotspotsPageIsNotTakenForTheFileNorForItsBeginning) {
  const std::pair<int, bool> cases[] = {
      {0, true}, {int{platform::httpConnectionLost}, true}, {0, false}};
  int number = 0;
  for (const auto& [end, hasDigest] : cases) {
    SCOPED_TRACE(++number);
    const ZelvarFilePtr file = large(number);
    if (!hasDigest) file->setSha({});  // the cloud has not read it yet
    const auto hotspot = phone.get([end = end] {
      const auto hotspot = std::make_shared<Hotspot>(end);
      platform::HttpClient::setSharedTransport(hotspot);
      return hotspot;
    });
    download(file);
    world.machine.runFor(5s);
    EXPECT_EQ(localCopy(file), "");
    hotspot->isSignedIn = true;
    settle();
    EXPECT_TRUE(localCopy(file) == content(number, kLarge));
  }
}

TEST_F(Downloads, AHotspotsPageDoesNotReplaceWhatHasArrived) {
  const ZelvarFilePtr file = large(1);
  const auto task = download(file);
  runUntil([&] { return task->fileOffset() > kLarge / 2; });
  const auto hotspot = phone.get([&] {
    downloads().pauseTask(task);
    const auto hotspot = std::make_shared<Hotspot>(0);
    platform::HttpClient::setSharedTransport(hotspot);
    downloads().startTask(task);
    return hotspot;
  });
  world.machine.runFor(20s);
  EXPECT_GT(phone.get([&] { return ZVDownloadUtil::tempFileSize(*file); }), kLarge / 2);
  hotspot->isSignedIn = true;
  settle();
  EXPECT_TRUE(localCopy(file) == content(1, kLarge));
}

TEST_F(Downloads, AFileThatWasEditedSinceItWasListedComesAsItIsNow) {
  for (const size_t size : {size_t{1000}, 2 * kLarge}) {
    const ZelvarFilePtr file = cloudFile(QString("plan %1").arg(size), content(2, size));
    file->setSha(sha(content(1, kLarge)));
    file->setSize(kLarge);
    const auto task = download(file);
    settle();
    EXPECT_EQ(task->status(), Status::finished) << size;
    EXPECT_TRUE(localCopy(file) == content(2, size)) << size;
    phone.run([] { ZVLocalFileManager::clearCache(); });
  }
}

TEST_F(Downloads, AFileInASharedFolderThatWasEditedComesAsItIsNow) {
  const auto [album, error] = phone.await<ZelvarDirPtr, Error>(
      [](auto done) { base::shared<ZelvarSDK>()->createShareAlbum("Family", "", 1, done); });
  ASSERT_FALSE(error);
  const auto photo = asset(addPhoto(1));
  ZelvarFileList files;
  phone.run([&, album = album] {
    uploads().uploadShareAlbumList({photo}, album, album, true, ZVUploadQuality::original);
  });
  settle();
  phone.run([&, album = album] {
    base::shared<ZelvarSDK>()->fetchShareAlbumFileList(
        album->dirkey(), World::kUser, album->dirkey(),
        [&](const ZelvarFileList& listed, const auto&...) { files = listed; });
  });
  runUntil([&] { return !files.isEmpty(); });
  const ZelvarFilePtr file = copyOf(*files.first());
  file->setIsShare(true);
  file->setShareCreaterUin(World::kUser);
  file->setShareRootDirKey(album->dirkey());
  file->setSha(QByteArray(20, 'x'));
  file->setSize(3);
  const auto task = download(file);
  world.machine.runFor(30s);
  EXPECT_EQ(task->status(), Status::finished);
  EXPECT_EQ(file->sha(), files.first()->sha());
}

TEST_F(Downloads, FailWhenAnotherContentComesTimeAndAgain) {
  const ZelvarFilePtr file = large(1);
  const auto hotspot = phone.get([] {
    const auto hotspot = std::make_shared<Hotspot>(0);
    platform::HttpClient::setSharedTransport(hotspot);
    return hotspot;
  });
  const auto task = download(file);
  settle();
  EXPECT_EQ(task->status(), Status::failed);
  hotspot->isSignedIn = true;
  phone.run([] { downloads().restartAllFailedTask(); });
  settle();
  EXPECT_TRUE(localCopy(file) == content(1, kLarge));
}

TEST_F(Downloads, FailRatherThanTakeADamagedContentForTheFile) {
  const ZelvarFilePtr file = large(1);
  const std::filesystem::path stored = world.home.content().path(file->sha().toStdString());
  std::fstream(stored) << "other";
  const auto task = download(file);
  settle();
  EXPECT_EQ(task->status(), Status::failed);
  EXPECT_EQ(localCopy(file), "");
}

TEST_F(Downloads, SurviveAQuickPauseAndResumeAtAnyMoment) {
  const auto task = download(large(0));
  for (int wait = 0; wait < 120 && task->status() != Status::finished; wait += 7) {
    world.machine.runFor(base::Millis(wait));
    phone.run([&] {
      downloads().pauseTask(task);
      downloads().startTask(task);
      downloads().restartAll();
    });
  }
  settle();
  EXPECT_EQ(finished<ZVDownloadManager>().size(), 1);
  EXPECT_TRUE(localCopy(task->file()) == content(0, kLarge));
}

TEST_F(Downloads, FailWithAReasonAndLetTheNextRun) {
  const auto gone = cloudFile("gone", "a");
  gone->setFid("no such file");
  const auto huge = cloudFile("huge", "b");
  huge->setSize(uint64_t{1} << 60);
  const auto sound = cloudFile("sound", "c");
  const ZVTaskInfoList tasks{download(gone), download(huge),
                             download(std::make_shared<ZelvarFile>()), download(sound)};
  settle();
  EXPECT_EQ(statuses(), Statuses(3, Status::failed));
  EXPECT_EQ(tasks[1]->errorCode(), 90000001);
  EXPECT_EQ(tasks[2]->errorCode(), -1);
  EXPECT_FALSE(phone.get([&] { return ZVDownloadUtil::isDownloading(*huge); }));
  EXPECT_EQ(localCopy(sound), "c");

  huge->setSize(1);
  phone.run([] { downloads().restartAllFailedTask(); });
  settle();
  phone.run([] { downloads().cleanAllFailedTask(); });
  phone.restart();
  settle();
  EXPECT_EQ(finished<ZVDownloadManager>().size(), 2);
}

TEST_F(Downloads, WaitLongerEachTimeTheConnectionBreaks) {
  struct Breaking : platform::HttpTransport, platform::HttpCall {
    std::shared_ptr<HttpCall> start(const platform::HttpRequest&, platform::HttpEvents events,
                                    const platform::Queue& queue) override {
      queue.async([events] {
        events.end({platform::kHttpErrorDomain, platform::httpConnectionLost});
      });
      return std::make_shared<Breaking>();
    }
    void cancel() override {}
    void abandon() override {}
  };
  const auto file = large(0);
  phone.run([] { platform::HttpClient::setSharedTransport(std::make_shared<Breaking>()); });
  const auto task = download(file);
  world.machine.runFor(100s);
  // At once, and after 2, 4, 8, 16 and 32 seconds.
  EXPECT_EQ(world.home.faults().count("2402"), 6);
  EXPECT_EQ(task->status(), Status::waiting);
}

TEST_F(Downloads, ClearingTheListDeletesCopiesButNoOriginal) {
  const QString original = addPhoto(1);
  const std::string photo = read(original);
  const auto record = asset(original);
  phone.run([&] { uploads().uploadAssets({record}, {}, false, ZVUploadQuality::original); });
  settle();
  const auto uploaded = listing().first();
  const auto document = cloudFile("a.txt", "text");
  download(uploaded);
  download(document);
  settle();
  EXPECT_EQ(world.home.faults().count("2402"), 1);
  const QString named = phone.get([&] { return ZVLocalFileManager::readableFilePath(*document); });
  ASSERT_EQ(read(named), "text");

  phone.run([] { downloads().cleanFinishTask(); });
  EXPECT_TRUE(finished<ZVDownloadManager>().empty());
  EXPECT_EQ(read(original), photo);
  EXPECT_EQ(localCopy(document), "");
  EXPECT_FALSE(QFileInfo::exists(named));
}

TEST_F(Downloads, ClearingTheListIsNotSlowedByALongQueue) {
  const auto secondsToClear = [&](int unfinishedCount) {
    constexpr int kFinished = 5'000;
    const QString name = phone.get(ZVFileManager::downloadTaskDBName);
    ZVTaskInfoList tasks;
    phone.signOut();
    phone.run([&] {
      for (int i = 0; i < kFinished + unfinishedCount; ++i) {
        const auto file = std::make_shared<ZelvarFile>();
        file->setFid(QString::number(i));
        file->setSha(sha(std::to_string(i)));
        tasks.push_back(std::make_shared<ZVDownloadTaskInfo>(file));
        tasks.back()->onlySetStatus(i < kFinished ? Status::finished : Status::paused);
      }
      TaskStore(name).save(tasks);
    });
    phone.signIn(World::kUser);
    world.machine.runFor(5s);
    EXPECT_EQ(finished<ZVDownloadManager>().size(), kFinished);
    const std::clock_t start = std::clock();
    phone.run([] { downloads().cleanFinishTask(); });
    EXPECT_TRUE(finished<ZVDownloadManager>().empty());
    return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
  };
  const double alone = secondsToClear(0);
  EXPECT_LT(secondsToClear(5'000), 5 * alone);
}

TEST_F(Downloads, TakeAnEmptyFileAndTwoFilesOfOneContent) {
  const ZelvarFileList files{cloudFile("empty", {}), large(1),
                             cloudFile("twin", content(1, kLarge))};
  for (const ZelvarFilePtr& file : files) download(file, Flag::priority);
  settle();
  EXPECT_EQ(finished<ZVDownloadManager>().size(), 3);
  for (const ZelvarFilePtr& file : files) {
    const QFileInfo copy(phone.get([&] { return ZVLocalFileManager::localFilePath(*file); }));
    EXPECT_TRUE(copy.isFile() && copy.size() == static_cast<qint64>(file->size()));
  }
}

TEST_F(Downloads, RemovingOneLeavesTheContentToAnotherThatHasTheSame) {
  const auto file = large(1);
  const auto twin = cloudFile("twin", content(1, kLarge));
  const auto task = download(file);
  const auto waiting = download(twin);
  runUntil([&] { return task->fileOffset() > kLarge / 2; });
  phone.run([&] { downloads().removeTask(waiting); });
  settle();
  EXPECT_EQ(task->status(), Status::finished);
  EXPECT_EQ(world.home.faults().count("2402"), 1);

  const auto later = download(twin);
  settle();
  phone.run([&] { downloads().removeTask(later); });
  settle();
  EXPECT_TRUE(localCopy(file) == content(1, kLarge));
  phone.run([] { downloads().cleanFinishTask(); });
  EXPECT_TRUE(finished<ZVDownloadManager>().empty());
  EXPECT_TRUE(localCopy(file).empty());
}

TEST_F(Downloads, NeedRoomOnlyForWhatIsMissing) {
  const auto file = cloudFile("film", "x");
  phone.run([&] {
    file->setSize(ZVUtil::freeDiskSpace() + 1'000'000);
    const QString partial = DownloadKeyCache::sharedInstance().tempFile(downloadKey(*file));
    platform::files::replace(partial, "");
    std::filesystem::resize_file(partial.toStdString(), file->size() - 1);
  });
  const auto task = download(file);
  settle();
  EXPECT_NE(task->errorCode(), ZVDownloadUtil::kNoFreeSpace);
}

TEST_F(Downloads, TellThatTheDiskIsFullAndGoOnOnceThereIsRoom) {
  const auto file = large(1);
  ZVTaskInfoPtr task;
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, kLarge / 2);
    task = download(file);
    runUntil([&] { return task->status() == Status::failed; });
    EXPECT_EQ(task->showInfo(), "(90000001)本地空间不足");
  }
  runUntil([&] { return task->status() == Status::finished; });
  EXPECT_EQ(localCopy(file), content(1, kLarge));
}

TEST_F(Downloads, OutliveAnEmptiedCache) {
  const auto task = download(large(1));
  runUntil([&] { return task->fileOffset() > kLarge / 2; });
  phone.run([] { ZVLocalFileManager::clearCache(); });
  settle();
  EXPECT_EQ(task->status(), Status::finished);
  EXPECT_TRUE(localCopy(task->file()) == content(1, kLarge));
}

TEST_F(Downloads, ComeAgainWhenAPowerCutHasLeftOnlyAPart) {
  const ZelvarFilePtr file = cloudFile("a.txt", "the whole text");
  download(file);
  settle();
  phone.run([&] { platform::files::replace(ZVLocalFileManager::downloadFilePath(*file), "the"); });
  download(file);
  settle();
  EXPECT_EQ(localCopy(file), "the whole text");
}

TEST_F(Downloads, TwoOfOneContentStopTogether) {
  const ZelvarFileList files{large(1), cloudFile("twin", content(1, kLarge))};
  std::vector<ZVTaskInfoPtr> tasks;
  for (const ZelvarFilePtr& file : files) tasks.push_back(download(file, Flag::priority));
  runUntil([&] { return tasks[0]->fileOffset() > 0 && tasks[1]->fileOffset() > 0; });
  phone.run([] { downloads().pauseAll(); });
  world.machine.runFor(30s);
  EXPECT_TRUE(localCopy(files[0]).empty());
  phone.run([] { downloads().restartAll(); });
  settle();
  EXPECT_TRUE(localCopy(files[0]) == content(1, kLarge));
}

TEST_F(Downloads, AreSavedToTheAlbumWhenAsked) {
  download(cloudFile("beach.jpg", read(notePicture(3))), Flag::saveToAlbum);
  download(cloudFile("phone.heic", read(notePicture(1))), Flag::saveToAlbum);
  download(cloudFile("camera.dng", content(1, 5000)), Flag::saveToAlbum);
  download(cloudFile("plan.txt", content(2, 5000)), Flag::saveToAlbum);
  settle();
  EXPECT_EQ(phone.get([] { return platform::files::list(platform::photosFolder()); }),
            (QStringList{"beach.jpg", "camera.dng", "phone.heic"}));
}

TEST_F(Downloads, ReachASlowAlbumOnceWhateverComesFirst) {
  ZelvarFilePtr photo;
  const auto clearList = [&] {
    phone.run([] {
      downloads().cleanFinishTask();
      downloads().finishList();  // waits for the queue
    });
  };
  const auto clearCache = [&] { phone.run([] { ZVLocalFileManager::clearCache(); }); };
  const std::function<void()> events[] = {
      [] {},
      [&] { phone.restart(); },
      clearList,
      [&] {
        phone.signOut();
        phone.signIn(World::kUser);
      },
      [&] {  // a power cut
        phone.run(
            [&] { platform::files::replace(ZVLocalFileManager::downloadFilePath(*photo), ""); });
        phone.restart();
      },
      clearCache,
      [&] {
        clearCache();
        phone.restart();
      },
      [&] {
        clearList();
        phone.restart();
      },
  };
  int number = 0;
  for (const auto& event : events) {
    ++number;
    phone.run([] { PhotoLibrary::shared()->conditions.set({.answerDelaySeconds = 1}); });
    photo = cloudFile(QString("%1.jpg").arg(number), read(notePicture(number)));
    const auto task = download(photo, Flag::saveToAlbum);
    runUntil([&] { return task->status() == Status::finished; });
    event();
    world.machine.runFor(10s);
    EXPECT_EQ(phone.get([] { return platform::files::list(platform::photosFolder()); }).size(),
              number);
  }
  EXPECT_TRUE(finished<ZVDownloadManager>().empty());
}

TEST_F(Downloads, ReachTheAlbumWhenTheListWithATwinIsCleared) {
  phone.run([] { PhotoLibrary::shared()->conditions.set({.answerDelaySeconds = 1}); });
  const auto twin = download(cloudFile("twin.jpg", read(notePicture(1))));
  const auto photo = download(cloudFile("photo.jpg", read(notePicture(1))), Flag::saveToAlbum);
  runUntil(
      [&] { return twin->status() == Status::finished && photo->status() == Status::finished; });
  phone.run([] { downloads().cleanFinishTask(); });
  world.machine.runFor(10s);
  EXPECT_EQ(phone.get([] { return platform::files::list(platform::photosFolder()); }).size(), 1);
}

TEST_F(Downloads, HaveFailedWhenTheAlbumHasNoRoomAndGoOnOnceThereIsRoom) {
  phone.run([] { PhotoLibrary::shared()->conditions.set({.answerDelaySeconds = 1}); });
  const auto task = download(cloudFile("a.jpg", read(notePicture(1))), Flag::saveToAlbum);
  runUntil([&] { return task->status() == Status::finished; });
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 100);
    world.machine.runFor(2s);
  }
  world.machine.runFor(5s);
  phone.restart();
  settle();
  ASSERT_EQ(statuses(), Statuses{Status::failed});
  const ZVTaskInfoPtr failed = unfinished<ZVDownloadManager>()[0];
  EXPECT_EQ(failed->errorCode(), ZVDownloadUtil::kNoFreeSpace);

  runUntil([&] { return failed->status() == Status::finished; });
  EXPECT_EQ(phone.get([] { return platform::files::list(platform::photosFolder()); }).size(), 1);
}

TEST_F(Downloads, HaveFailedWhenTheAlbumRefusesThem) {
  const auto damaged = cloudFile("damaged.jpg", content(1, 5000));
  const auto photo = cloudFile("photo.jpg", read(notePicture(1)));
  const auto failureOf = [&](const ZelvarFilePtr& file) {
    download(file, Flag::saveToAlbum);
    settle();
    const ZVTaskInfoList tasks = unfinished<ZVDownloadManager>();
    return tasks.empty() ? QString() : tasks.back()->showInfo();
  };
  EXPECT_EQ(failureOf(damaged), "相册无法保存这个文件");
  phone.run(
      [] { PhotoLibrary::shared()->setAuthorization(platform::photos::Authorization::denied); });
  EXPECT_EQ(failureOf(photo), "没有访问照片的权限，无法保存到相册");
}

TEST_F(Downloads, QueuedOnesTakeOnWhatIsAskedForLater) {
  setNetwork(Network::cellular);
  const auto file = cloudFile("beach.jpg", read(notePicture(3)));
  download(file);
  download(file, Flag::saveToAlbum | Flag::allowCellular);
  world.machine.runFor(10s);
  EXPECT_EQ(finished<ZVDownloadManager>().size(), 1);
  EXPECT_EQ(phone.get([] { return platform::files::list(platform::photosFolder()); }).size(), 1);
}

TEST_F(Downloads, ReadableNamesStayInTheCacheAndShowTheRightFile) {
  const auto mine = cloudFile("a.pdf", "mine");
  const auto theirs = cloudFile("b.pdf", "theirs");
  download(mine);
  download(theirs);
  settle();
  const auto pathOf = [&](const ZelvarFilePtr& file) {
    return phone.get([&] { return ZVLocalFileManager::readableFilePath(*file); });
  };
  const QString cache = QFileInfo(pathOf(mine)).path();
  for (const QString& name : {QString("a.pdf"), QString("../../x"), QString(mine->sha().toHex())}) {
    theirs->setName(name);
    EXPECT_EQ(QFileInfo(pathOf(theirs)).canonicalPath(), cache);
    EXPECT_EQ(read(pathOf(theirs)), "theirs");
    EXPECT_EQ(read(pathOf(mine)), "mine");
  }
  theirs->setName("..");
  EXPECT_TRUE(pathOf(theirs).isNull());
}

}  // namespace
