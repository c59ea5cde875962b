#include <gtest/gtest.h>

#include <QDir>

#include "app/common/NotificationNames.h"
#include "app/services/local/AssetFile.h"
#include "app/services/local/CloudSystemAlbumRWManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "base/Digest.h"
#include "base/testing/QuietLog.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Archive.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "platform/ui/testing/Phone.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

using platform::photos::Authorization;
using platform::photos::PhotoLibrary;
using platform::photos::testing::writePhoto;

class Albums : public testing::Test {
 protected:
  QString path(const QString& name) const { return root + "/photos/" + name; }

  /// Starts the scanner and counts its notifications from then on.
  void start() {
    phone.show([] { return std::make_shared<ui::ViewController>(); });
    phone.run([this] {
      auto& observer = *base::shared<platform::Observer>();
      observer.observe(kZVLoadPhotoAssetsFinishNotification, [this](auto&) { ++finished; });
      observer.observe(kZVEnumPhotoAssetsRefreshNotification, [this](auto&) { ++refreshed; });
      observer.observe(kCloudSavePhotoSuccessNotification, [this](auto&) { ++saved; });
      ZVAlbumsManager::sharedInstance();
    });
    driver.wait(2);
  }

  void startWithAccess() {
    phone.run([] { PhotoLibrary::shared()->setAuthorization(Authorization::authorized); });
    driver.wait(1);
    start();
  }

  void rescan(double seconds = 2) {
    phone.run([] { PhotoLibrary::shared()->rescan(); });
    driver.wait(seconds);
  }

  ZVAssetInfoList album(const QString& name = "相机胶卷") {
    ZVAssetInfoList records;
    phone.run([&] {
      for (const auto& group : ZVAlbumsManager::sharedInstance()->groups()) {
        if (group->name() == name) records = *group->photoAssets();
      }
    });
    return records;
  }

  std::optional<bool> remove(const ZVAssetInfoList& records, const QString& button) {
    std::optional<bool> result;
    phone.run([&] {
      ZVAlbumsManager::deleteAssetInfosFromSystemAlbum(
          records, [&](bool success, auto&) { result = success; });
    });
    driver.wait(1);
    driver.tap(button);
    driver.wait(2);
    return result;
  }

  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  const QString root = QString::fromStdString(folder.path());
  base::Simulation machine{1};
  ui::testing::Phone phone{machine, "phone", [this] { platform::setRootFolder(root); }};
  const ui::Driver& driver = phone.driver;
  int finished = 0;
  int refreshed = 0;
  int saved = 0;
};

TEST_F(Albums, APhotoBecomesAFileThatMatchesItInTheCloud) {
  writePhoto(path("a.jpg"), 1, {40, 30});
  startWithAccess();
  const ZVAssetInfoPtr photo = album().at(0);
  phone.run([&] {
    const ZelvarFilePtr file = fileWithZVAssetInfo(photo);
    EXPECT_EQ(file->name(), "a.jpg");
    EXPECT_EQ(QString("%1+%2").arg(file->ttime() / 1000).arg(file->size()),
              photo->fastFilterString());
    EXPECT_EQ(std::pair(file->width(), file->height()), std::pair(40ul, 30ul));
  });
}

TEST_F(Albums, FillInStepsAfterAccessIsGrantedAndFollowTheFolder) {
  for (int i = 0; i < 600; ++i) {
    writePhoto(path(QString(i < 5 ? "旅行/%1.jpg" : "%1.jpg").arg(i)), i, {8, 8});
  }
  start();
  EXPECT_TRUE(album().empty());
  driver.tap("好");
  driver.wait(2);
  ASSERT_EQ(album().size(), 600u);
  EXPECT_EQ(album().front()->filename(), "599.jpg");
  EXPECT_EQ(album("旅行").back(), album().back());
  EXPECT_EQ(refreshed, 2);
  EXPECT_EQ(finished, 2);

  // A new album and its photo come in one change: both must arrive.
  writePhoto(path("新/Screenshot 1.jpg"), 600);
  rescan();
  EXPECT_EQ(finished, 3);
  EXPECT_EQ(album("新"), ZVAssetInfoList{album().back()});
  EXPECT_EQ(album("屏幕快照"), album("新"));

  ASSERT_TRUE(QDir(path("旅行")).removeRecursively());
  rescan();
  EXPECT_EQ(finished, 4);
  EXPECT_EQ(album().size(), 596u);
  EXPECT_TRUE(album("旅行").empty());
}

TEST_F(Albums, IdentifiersOutliveARestartAndADamagedIndex) {
  writePhoto(path("a.jpg"), 1, {250, 279});
  startWithAccess();
  const QByteArray archive = platform::Archive::write(*album().at(0));
  const QByteArray content = *platform::files::read(path("a.jpg"));

  for (const bool damaged : {false, true}) {
    phone.kill();
    if (damaged) {
      ASSERT_TRUE(base::replaceFile(folder / "photo-index.db", std::string(9000, 'x')));
    }
    phone.start();
    phone.run([&] {
      const auto record = platform::Archive::readRecord<ZVAssetInfo>(archive);
      EXPECT_EQ(record->fastFilterString(), "1500000060+" + QString::number(content.size()));
      EXPECT_TRUE(record->isLowQuality());
      EXPECT_EQ(record->thumbnail().pixels().width(), 128);
      ASSERT_TRUE(record->calculateSha());
      EXPECT_EQ(record->sha().toStdString(), base::sha1(content.toStdString()));
    });
  }
}

TEST_F(Albums, ARewrittenFileIsAnotherAssetAndIsNotDeletedForTheOldOne) {
  writePhoto(path("a.jpg"), 1);
  startWithAccess();
  const ZVAssetInfoPtr old = album().at(0);
  writePhoto(path("a.jpg"), 2);

  phone.run([&] { EXPECT_FALSE(old->calculateSha()); });
  remove({old}, "删除");
  EXPECT_TRUE(QFile::exists(path("a.jpg")));
  EXPECT_NE(album().at(0)->localID(), old->localID());
}

TEST_F(Albums, AnEditThatKeepsSizeAndDateSavesThePhotoFromItsDeletion) {
  writePhoto(path("a.jpg"), 1);
  startWithAccess();
  const ZVAssetInfoList records = album();
  const QFileInfo before(path("a.jpg"));
  const QDateTime changed = before.metadataChangeTime();
  const QDateTime date = before.lastModified();
  do {  // the disk's clock is coarse
    QFile file(path("a.jpg"));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(before.size() - 4));
    file.write("edit");
    ASSERT_TRUE(file.flush() && file.setFileTime(date, QFileDevice::FileModificationTime));
  } while (QFileInfo(path("a.jpg")).metadataChangeTime() == changed);

  EXPECT_EQ(remove(records, "删除"), false);
  EXPECT_TRUE(QFile::exists(path("a.jpg")));
  EXPECT_EQ(remove(album(), "删除"), true);
}

TEST_F(Albums, AFileThatStillGrowsIsNotListedAndADamagedOneIs) {
  startWithAccess();
  QFile file(path("copy.mp4"));
  ASSERT_TRUE(file.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
  for (int i = 0; i < 6; ++i) {
    file.write("no video");
    rescan(0.45);
    EXPECT_TRUE(album().empty());
  }
  driver.wait(2);
  const ZVAssetInfoPtr record = album().at(0);
  phone.run([&] {
    EXPECT_EQ(record->size(), 48);
    EXPECT_FALSE(record->isLowQuality());
    EXPECT_FALSE(record->thumbnail());
  });
}

TEST_F(Albums, DeletingAsksFirstAndTheFileCanBeTakenBack) {
  writePhoto(path("旅行/a.jpg"), 1);
  writePhoto(path(".trash/旅行/a.jpg"), 2);
  const auto earlier = platform::files::read(path(".trash/旅行/a.jpg"));
  startWithAccess();
  const ZVAssetInfoList records = album();

  EXPECT_EQ(remove(records, "不允许"), false);
  EXPECT_EQ(album(), records);
  EXPECT_EQ(remove(records, "删除"), true);
  EXPECT_TRUE(album().empty());
  EXPECT_EQ(platform::files::read(path(".trash/旅行/a.jpg")), earlier);

  ASSERT_TRUE(QFile::rename(path(".trash/旅行/a (2).jpg"), path("旅行/a.jpg")));
  rescan();
  EXPECT_EQ(album(), records);
}

TEST_F(Albums, SavingReplacesNothingAndRefusesWhatIsNoPicture) {
  writePhoto(path("a.jpg"), 1);
  writePhoto(root + "/a.jpg", 2);
  ASSERT_TRUE(base::replaceFile(folder / "text.jpg", "text"));
  const auto original = platform::files::read(path("a.jpg"));
  startWithAccess();

  using Type = ZVAssetInfo::Type;
  const std::tuple<QString, Type, bool> cases[] = {{"a.jpg", Type::image, true},
                                                   {"a.jpg", Type::unknown, false},
                                                   {"a.jpg", Type::video, false},
                                                   {"text.jpg", Type::image, false},
                                                   {"missing.jpg", Type::image, false}};
  for (const auto& [name, type, expected] : cases) {
    std::optional<bool> result;
    phone.run([&] {
      ZVAlbumsManager::saveFileToPhotoAlbum(platform::Url::fromFile(root + "/" + name), type,
                                            [&](bool success, auto&) { result = success; });
    });
    driver.wait(1);
    EXPECT_EQ(result, expected) << name.toStdString();
  }
  EXPECT_EQ(saved, 1);
  EXPECT_EQ(album().size(), 2u);
  EXPECT_EQ(platform::files::read(path("a.jpg")), original);
  EXPECT_EQ(platform::files::read(path("a (2).jpg")), platform::files::read(root + "/a.jpg"));
}

TEST_F(Albums, ASaveCanBeRepeatedAfterAKill) {
  writePhoto(root + "/a.jpg", 1);
  writePhoto(path("a.jpg"), 2);
  startWithAccess();
  QString draft;
  phone.run([&] { draft = path(".adding-" + platform::deviceIdentifier()); });
  ASSERT_TRUE(base::replaceFile(draft.toStdString(), "half a photo"));
  for (int i = 0; i < 2; ++i) {
    phone.run([&] {
      ZVAlbumsManager::saveFileToPhotoAlbum(platform::Url::fromFile(root + "/a.jpg"),
                                            ZVAssetInfo::Type::image, {});
    });
    driver.wait(1);
  }
  EXPECT_EQ(saved, 2);
  const auto files = QDir(path("")).entryList(QDir::Files | QDir::Hidden);
  EXPECT_EQ(files, (QStringList{"a (2).jpg", "a.jpg"}));
}

TEST_F(Albums, AnOriginalIsNotSavedBesideItself) {
  writePhoto(path("旅行/a.jpg"), 1);
  startWithAccess();
  phone.run([&] {
    ZVAlbumsManager::saveFileToPhotoAlbum(platform::Url::fromFile(path("旅行/a.jpg")),
                                          ZVAssetInfo::Type::image, {});
  });
  driver.wait(1);
  EXPECT_EQ(saved, 1);
  EXPECT_EQ(album().size(), 1u);
}

TEST_F(Albums, TheWriterAnswersInTheOrderOfTheCalls) {
  writePhoto(root + "/a.jpg", 1);
  startWithAccess();
  QStringList results;
  const auto note = [&](const platform::Url& url, const platform::Error& error) {
    results << (error ? error.text : QImage(url.path()).text());
  };
  phone.run([&] {
    const QByteArray picture = *platform::files::read(root + "/a.jpg");
    CloudSystemAlbumRWManager::cloudWriteImageDataToAlbum(picture, {{"by", "李"}}, note);
    CloudSystemAlbumRWManager::cloudWriteVideoToAlbum(platform::Url::fromFile(root + "/a.jpg"),
                                                      note);
  });
  driver.wait(1);
  ASSERT_EQ(results.size(), 2);
  EXPECT_TRUE(results[0].contains("李"));
  EXPECT_EQ(results[1], "此视频格式无法保存至相册");
}

}  // namespace
