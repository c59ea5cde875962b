#include "app/shared/images/ItemPictures.h"

#include <gtest/gtest.h>

#include "app/common/items/CloudItems.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/images/testing/PictureServer.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/testing/MainLoop.h"

namespace {

ZelvarFilePtr photoAt(const QString& thumbUrl) {
  auto file = std::make_shared<ZelvarFile>();
  file->setType(ZelvarFile::picture);
  file->setFid("id");
  file->setSha("\xAB");
  file->setThumbUrl(thumbUrl);
  return file;
}

TEST(ItemPictures, AThumbnailIsLoadedOnceAndThenLiesUnderItsKey) {
  const base::testing::TempFolder folder;
  platform::setRootFolder(QString::fromStdString(folder.path().string()));
  TZImageConfig::config();
  const PictureServer server;
  const ZelvarFilePtr photo = photoAt(server.url(3) + '?');
  EXPECT_FALSE(thumbWithSize(*photo, 256));

  std::vector<ui::Image> loaded;
  thumbWithSize(*photo, 256, [&](const ui::Image& image) { loaded.push_back(image); });
  ASSERT_TRUE(platform::testing::runUntil([&] { return !loaded.empty(); }));
  EXPECT_TRUE(loaded.front());
  EXPECT_TRUE(cachePathWithSize(*photo, 256).endsWith("/Download/All/ab_256.jpg"));
  EXPECT_TRUE(platform::files::read(cachePathWithSize(*photo, 256)));
  EXPECT_TRUE(thumbWithSize(*photo, 256));
  EXPECT_EQ(server.requests(), 1);
}

TEST(ItemPictures, AThumbnailIsFetchedFromWhereTheCloudIsNow) {
  const base::testing::TempFolder folder;
  platform::setRootFolder(QString::fromStdString(folder.path().string()));
  TZImageConfig::config();
  const PictureServer server;
  const QString url = server.url(3);
  const qsizetype path = url.indexOf('/', 8);
  base::Deployment settings;
  settings.setText("web.origin", url.left(path).toStdString());
  platform::setDeployment(settings);
  std::vector<ui::Image> loaded;
  thumbWithSize(*photoAt("http://127.0.0.1:1" + url.mid(path) + '?'), 256,
                [&](const ui::Image& image) { loaded.push_back(image); });
  ASSERT_TRUE(platform::testing::runUntil([&] { return !loaded.empty(); }));
  EXPECT_TRUE(loaded.front());
  platform::setDeployment({});
}

TEST(ItemPictures, AThumbnailIsShownThoughTheDiskTakesNoFile) {
  const base::testing::TempFolder folder;
  platform::setRootFolder(QString::fromStdString(folder.path().string()));
  TZImageConfig::config();
  ASSERT_TRUE(platform::files::replace(platform::cachesFolder() + "/Download", "no folder"));
  const PictureServer server;
  std::vector<ui::Image> loaded;
  thumbWithSize(*photoAt(server.url(3) + '?'), 256,
                [&](const ui::Image& image) { loaded.push_back(image); });
  ASSERT_TRUE(platform::testing::runUntil([&] { return !loaded.empty(); }));
  EXPECT_TRUE(loaded.front());
}

TEST(ItemPictures, AnIconEndsTheLoadOfTheItemBefore) {
  const auto view = std::make_shared<TZImageView>();
  ZelvarDir album;
  album.setCoverFile(photoAt("http://cloud/t?a"));
  setImageWithZelvarItem(*view, album, 128, false);
  EXPECT_EQ(view->request(),
            TZImageRequest::requestWithUrl("http://cloud/t?a&size=128*128", "ab_128.jpg"));

  ZelvarFile document;
  document.setName("a.pdf");
  setImageWithZelvarItem(*view, document, 128, false);
  EXPECT_FALSE(view->request());
  EXPECT_TRUE(view->image());
}

}  // namespace
