#include "app/common/items/CloudItems.h"

#include <gtest/gtest.h>

#include "base/Simulation.h"
#include "base/testing/QuietLog.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace {

ZelvarFilePtr fileOf(int type, const QString& name, const QString& fid, const QByteArray& sha) {
  auto file = std::make_shared<ZelvarFile>();
  file->setType(type);
  file->setName(name);
  file->setFid(fid);
  file->setSha(sha);
  return file;
}

TEST(CloudItems, CacheKeysNameContentSizeAndKind) {
  const base::testing::QuietLog quiet;
  const struct {
    ZelvarFilePtr file;
    int64_t size;
    const char* key;
  } cases[] = {
      {fileOf(ZelvarFile::picture, "a.png", "f", "\xAB"), 256, "ab_256.jpg"},
      {fileOf(ZelvarFile::picture, "a.png", "f", "\xAB"), kFullSize, "ab.jpg"},
      {fileOf(ZelvarFile::video, "clip.MOV", "f", "\xAB"), 640, "ab_640.jpg"},
      {fileOf(ZelvarFile::video, "clip.MOV", "f", "\xAB"), kFullSize, "ab.MOV"},
      {fileOf(ZelvarFile::video, "clip", "f", "\xAB"), kFullSize, "ab"},
      {fileOf(ZelvarFile::document, "a.pdf", "f", "\xAB"), 128, "ab_128"},
      {fileOf(ZelvarFile::picture, "a.png", "f", {}), 256, "f_256.jpg"},
      {fileOf(ZelvarFile::picture, "a.png", {}, "\xAB"), 256, ""},
  };
  for (const auto& [file, size, key] : cases) {
    EXPECT_EQ(cacheKeyWithSize(*file, size).toStdString(), key);
  }
  EXPECT_EQ(cacheKeyForUrlString(ZelvarFile(), "/var/tmp/x.jpg", 256), "x.jpg");
  EXPECT_TRUE(cacheKeyForUrlString(ZelvarFile(), "http://cloud/x.jpg", 256).isNull());
}

TEST(CloudItems, AnIdThatWouldLeaveTheCacheFolderIsHashed) {
  const base::testing::QuietLog quiet;
  ZelvarNote note;
  note.setFid("../../Documents/x");
  for (const QString& key : {downloadKey(note), downloadKey(*fileOf(1, "a", "..", {}))}) {
    EXPECT_EQ(QByteArray::fromHex(key.toUtf8()).size(), 20) << key.toStdString();
  }
}

TEST(CloudItems, TheCategoryDecidesTheKindBeforeTheNameDoes) {
  EXPECT_TRUE(isVideoFile(*fileOf(0, "a.mp4", {}, {})));
  EXPECT_FALSE(isVideoFile(*fileOf(ZelvarFile::picture, "a.mp4", {}, {})));
  ZelvarNote note;
  note.setName("trip.jpg");
  note.setThumbUrl("http://");
  EXPECT_FALSE(isThumbType(note));
  note.setThumbUrl("http://a");
  EXPECT_TRUE(isThumbType(note));
  EXPECT_EQ(thumbURLWithSize(note, 640), "http://a");
}

TEST(CloudItems, LogosAreThoseOfTheFirstFourMembers) {
  ZelvarUserList members;
  for (const char* logo : {"1", "2", "", "4", "5"}) {
    members.emplaceBack(std::make_shared<ZelvarUser>())->setLogo(logo);
  }
  ZelvarDir album;
  album.setUserList(members);
  EXPECT_EQ(userListLogos(album), QStringList({"1", "2", "4"}));
}

TEST(CloudItems, ThereIsNoRootUntilTheUsersRecordNamesOne) {
  const base::testing::QuietLog quiet;
  base::Simulation machine(1);
  machine.call(machine.start("phone"), [] {
    EXPECT_FALSE(rootZelvarDir());
    setCurrentLoginUser(std::make_shared<ZelvarUser>());
    EXPECT_FALSE(rootZelvarDir());
    currentLoginUser()->setMainkey("key");
    EXPECT_EQ(rootZelvarDir()->dirkey(), "key");
    EXPECT_EQ(fullPath(*rootZelvarDir()), "Zelvar");
  });
}

}  // namespace
