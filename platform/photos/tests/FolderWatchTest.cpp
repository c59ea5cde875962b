#include <gtest/gtest.h>

#include <QFile>

#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/testing/MainLoop.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"

namespace platform::photos {
namespace {

TEST(PhotoLibrary, FollowsAFolderOfTheUsersOwnAndWritesNothingIntoIt) {
  const base::testing::TempFolder phone;
  const base::testing::TempFolder pictures;
  const QString own = QString::fromStdString(pictures.path());
  setRootFolder(QString::fromStdString(phone.path()));
  setPhotosFolder(own);
  testing::writePhoto(own + "/a.jpg", 1);

  const auto& library = PhotoLibrary::shared();
  library->setAuthorization(Authorization::authorized);
  library->watchFolder();
  const auto comesToHold = [&](size_t count) {
    return platform::testing::runUntil(
        [&] { return library->snapshot()->cameraRoll()->assets.size() == count; });
  };
  ASSERT_TRUE(comesToHold(1));
  testing::writePhoto(own + "/new/folder/b.jpg", 2);
  ASSERT_TRUE(comesToHold(2));
  EXPECT_FALSE(files::remove(own + "/new/folder/b.jpg"));
  ASSERT_TRUE(QFile::remove(own + "/new/folder/b.jpg"));
  ASSERT_TRUE(comesToHold(1));
  EXPECT_EQ(files::list(own), (QStringList{"a.jpg", "new"}));
}

}  // namespace
}  // namespace platform::photos
