#include "platform/foundation/files/Files.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include <cerrno>
#include <thread>

#include "base/testing/ResourceLimit.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Folders.h"

/// Takes the place of the system's, so that small files are copied as the end of a large one is.
extern "C" [[gnu::visibility("default")]] ssize_t sendfile(int, int, off_t*, size_t) {
  errno = EINVAL;
  return -1;
}

static bool hasTwoDisks = false;

/// The system's, which moves nothing from one disk to another.
extern "C" [[gnu::visibility("default")]] int rename(const char* from, const char* to) noexcept {
  if (!hasTwoDisks) return ::renameat(AT_FDCWD, from, AT_FDCWD, to);
  errno = EXDEV;
  return -1;
}

namespace platform {
namespace {

class FilesTest : public ::testing::Test {
 protected:
  void SetUp() override {
    setRootFolder(QString::fromStdString(folder_.path().string()));
    home_ = documentsFolder();
  }
  QString put(const QString& name, const QByteArray& content = "content") {
    const QString path = home_ + '/' + name;
    files::createFolder(path.left(path.lastIndexOf('/')));
    EXPECT_TRUE(base::replaceFile(path.toStdString(), content.toStdString()));
    return path;
  }

  base::testing::TempFolder folder_;
  QString home_;
};

TEST_F(FilesTest, RemovesLinksAndNeverWhatTheyLeadTo) {
  const QString kept = put("outside/kept");
  put("tree/a/b");
  std::filesystem::create_directory_symlink((home_ + "/outside").toStdString(),
                                            (home_ + "/tree/link").toStdString());
  EXPECT_TRUE(files::remove(home_ + "/tree"));
  EXPECT_TRUE(files::isFile(kept));
  EXPECT_FALSE(files::exists(home_ + "/tree"));
  EXPECT_FALSE(files::remove(home_ + "/tree")) << "nothing there";
}

TEST_F(FilesTest, MovesAndCopiesOverATarget) {
  const QString from = put("from", "new");
  const QString to = put("to", "old");
  EXPECT_TRUE(files::copy(from, to));
  EXPECT_EQ(files::read(to), "new");
  EXPECT_TRUE(files::move(from, put("full/folder/file").chopped(5)));
  EXPECT_EQ(files::read(home_ + "/full/folder"), "new");
  EXPECT_TRUE(files::move(to, to));
  EXPECT_EQ(files::read(to), "new") << "a move onto itself loses nothing";
  EXPECT_TRUE(files::link(to, home_ + "/second"));
  EXPECT_TRUE(files::move(home_ + "/second", to)) << "two names of one file";
  EXPECT_FALSE(files::move(home_ + "/missing", to));
  EXPECT_EQ(files::read(to), "new") << "the target stays when there is nothing to move";
  EXPECT_EQ(files::list(home_), QStringList({"full", "to"}));
}

TEST_F(FilesTest, AMoveThatFailsLosesNothing) {
  const QString inner = put("outer/inner/file");
  EXPECT_FALSE(files::move(inner, home_ + "/outer")) << "onto the folder that holds it";
  EXPECT_FALSE(files::move(home_ + "/outer", home_ + "/outer/inner")) << "into itself";
  EXPECT_EQ(files::read(inner), "content");
  EXPECT_EQ(files::list(home_), QStringList("outer"));
  EXPECT_EQ(files::list(home_ + "/outer"), QStringList("inner"));

  put("other/old");
  EXPECT_TRUE(files::move(home_ + "/outer", home_ + "/other/"));
  EXPECT_EQ(files::list(home_), QStringList("other"));
  EXPECT_EQ(files::list(home_ + "/other"), QStringList("inner"));
}

TEST_F(FilesTest, ACopyThatTheDiskCutsOffIsNone) {
  const QString film = put("film", QByteArray(100'000, 'x'));
  const QString copy = put("copy", "before");
  {
    const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 50'000);
    EXPECT_FALSE(files::copy(film, copy));
  }
  EXPECT_EQ(files::read(copy), "before");
  EXPECT_EQ(files::list(home_), QStringList({"copy", "film"}));
  EXPECT_TRUE(files::copy(film, copy));
  EXPECT_EQ(files::size(copy), 100'000);
}

TEST_F(FilesTest, AFolderStaysWhenAnotherDiskCutsItOff) {
  const QString film = put("trip/day/film", QByteArray(100'000, 'x'));
  const QString to = home_ + "/other";
  hasTwoDisks = true;
  {
    const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 50'000);
    EXPECT_FALSE(files::move(home_ + "/trip", to));
  }
  EXPECT_EQ(files::size(film), 100'000);
  EXPECT_FALSE(files::exists(to));
  EXPECT_TRUE(files::move(home_ + "/trip", to));
  hasTwoDisks = false;
  EXPECT_EQ(files::size(to + "/day/film"), 100'000);
  EXPECT_EQ(files::list(home_), QStringList("other"));
}

TEST_F(FilesTest, AFolderIsReplacedInOneStep) {
  const QString file = put("package/file");
  std::atomic<int> misses = 0;
  std::jthread reader([&](const std::stop_token& stop) {
    while (!stop.stop_requested()) misses += files::exists(file) ? 0 : 1;
  });
  for (int version = 0; version < 300; ++version) {
    put("next/file");
    ASSERT_TRUE(files::move(home_ + "/next", home_ + "/package"));
  }
  EXPECT_EQ(misses, 0);
}

TEST_F(FilesTest, PhotoOriginalsSurviveEverything) {
  const QString photo = photosFolder() + "/a.jpg";
  ASSERT_TRUE(base::replaceFile(photo.toStdString(), "original"));
  const QString link = home_ + "/link.jpg";
  std::filesystem::create_symlink(photo.toStdString(), link.toStdString());
  const QString second = home_ + "/second.jpg";

  EXPECT_FALSE(files::remove(photo));
  EXPECT_FALSE(files::remove(home_ + "/../../photos/a.jpg"));
  for (const char* way : {"", "/", "/.", "/home/..", "/photos/", "/photos"}) {
    EXPECT_FALSE(files::remove(rootFolder() + way)) << way;
  }
  EXPECT_FALSE(files::move(photo, home_ + "/mine.jpg"));
  EXPECT_FALSE(files::move(put("other"), photo));
  EXPECT_FALSE(files::replace(photo, "x"));
  EXPECT_FALSE(files::open(photo, base::FileMode::write));
  EXPECT_FALSE(files::open(link, base::FileMode::write));
  EXPECT_TRUE(files::link(photo, second));
  EXPECT_TRUE(files::open(second, base::FileMode::readWrite)->writeAt(0, "scribble"));
  EXPECT_TRUE(files::remove(link));
  EXPECT_EQ(files::read(photo), "original");
}

TEST_F(FilesTest, MeasuresFoldersByEntry) {
  put("size/a", QByteArray(10, 'x'));
  EXPECT_EQ(files::folderSize(home_ + "/size"), 10);
  put("size/below/b", QByteArray(5, 'x'));
  ASSERT_TRUE(files::link(home_ + "/size/a", home_ + "/size/below/a.txt"));
  EXPECT_EQ(files::folderSize(home_ + "/size"), 15 + files::size(home_ + "/size/below"));
  EXPECT_EQ(files::folderSize(home_ + "/missing"), 0);
}

TEST_F(FilesTest, MakesNamesFromOutsideSafe) {
  const std::pair<QString, QString> cases[] = {
      {"a.txt", "a.txt"}, {"../../etc/passwd", ".._.._etc_passwd"}, {"..", "___"}, {"", "_"}};
  for (const auto& [name, safe] : cases) EXPECT_EQ(files::safeName(name), safe);

  const QString longName = QString(200, QChar(0x4e2d));
  const QString cut = files::safeName(longName + "1.jpeg");
  EXPECT_LE(cut.toUtf8().size(), 255);
  EXPECT_TRUE(cut.endsWith(".jpeg"));
  EXPECT_TRUE(files::replace(home_ + '/' + cut, "fits the disk"));
  EXPECT_TRUE(files::copy(home_ + '/' + cut, home_ + '/' + files::safeName(longName)));
  EXPECT_NE(cut, files::safeName(longName + "2.jpeg"));
}

TEST_F(FilesTest, LeadsStoredPathsToTodaysHome) {
  EXPECT_EQ(movedHome("/old/place/home/Documents/Caches/a"), home_ + "/Caches/a");
  EXPECT_EQ(movedHome("/elsewhere/a"), "/elsewhere/a");
  EXPECT_EQ(movedHome("/disk/home/Documents/zelvar/home/Documents/Caches/a"), home_ + "/Caches/a");
  setPhotosFolder("/disk/home/Documents/Pictures");
  const QString photo = photosFolder() + "/Trip/IMG_1.JPG";
  EXPECT_EQ(movedHome(photo), photo);
}

}  // namespace
}  // namespace platform
