#include "platform/foundation/files/Unzip.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <zip.h>

#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Files.h"

namespace platform {
namespace {

struct Entry {
  std::string name;
  std::string content;
  uint32_t mode = S_IFREG | 0644;
};

class UnzipTest : public ::testing::Test {
 protected:
  bool unzipped(const std::vector<Entry>& entries, int64_t cap = 1000) {
    const zipFile zip = zipOpen64(archive_.toLocal8Bit().constData(), APPEND_STATUS_CREATE);
    for (const Entry& entry : entries) {
      zip_fileinfo info{};
      info.external_fa = uLong{entry.mode} << 16;
      zipOpenNewFileInZip(zip, entry.name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr,
                          Z_DEFLATED, 9);
      zipWriteInFileInZip(zip, entry.content.data(), static_cast<unsigned>(entry.content.size()));
      zipCloseFileInZip(zip);
    }
    zipClose(zip, nullptr);
    return unzip(archive_, target_, cap);
  }

  base::testing::TempFolder folder_;
  const QString archive_ = QString::fromStdString((folder_ / "a.zip").string());
  const QString target_ = QString::fromStdString((folder_ / "target").string());
};

TEST_F(UnzipTest, UnpacksOverWhatIsThere) {
  ASSERT_TRUE(unzipped({{"config.json", "old"}, {"patch/a.js", "a"}}));
  ASSERT_TRUE(unzipped({{"config.json", "new"}, {"patch/", ""}, {"patch/b.js", "b"}}));
  EXPECT_EQ(files::read(target_ + "/config.json"), "new");
  EXPECT_EQ(files::list(target_ + "/patch"), QStringList({"a.js", "b.js"}));
}

TEST_F(UnzipTest, ReadsThePathsOfOtherPrograms) {
  ASSERT_TRUE(unzipped({{"./", ""}, {"./day/plan.txt", "a"}, {"day\\list.txt", "b"}}));
  EXPECT_EQ(files::list(target_ + "/day"), QStringList({"list.txt", "plan.txt"}));
}

TEST_F(UnzipTest, RefusesTheWholeArchiveForOneBadEntry) {
  const Entry good{"good", "good"};
  const std::vector<Entry> bad{{"../out", "x"},
                               {"a/../../out", "x"},
                               {"/tmp/out", "x"},
                               {"..\\out", "x"},
                               {"good/inside", "x"},
                               {"\xff\xff", "x"},
                               {"large", std::string(1000, 'x')}};
  for (const Entry& entry : bad) EXPECT_FALSE(unzipped({good, entry})) << entry.name;
  EXPECT_TRUE(files::list(target_).isEmpty());
  EXPECT_EQ(files::list(QString::fromStdString(folder_.path().string())),
            QStringList({"a.zip", "target"}));
  files::replace(archive_, "no archive");
  EXPECT_FALSE(unzip(archive_, target_));
}

TEST_F(UnzipTest, LeavesLinksOutAndNumbersTheSecondFileOfAName) {
  ASSERT_TRUE(unzipped({{"link", "/etc/passwd", S_IFLNK | 0777},
                        {"a/b.txt", "1"},
                        {"a/b(1).txt", "2"},
                        {"a/b.txt", "3"},
                        {"a/.b", "4"},
                        {"a/.b", "5"}}));
  EXPECT_EQ(files::list(target_), QStringList("a"));
  const std::pair<const char*, const char*> contents[] = {
      {"b.txt", "1"}, {"b(1).txt", "2"}, {"b(2).txt", "3"}, {".b", "4"}, {".b(1)", "5"}};
  for (const auto& [name, content] : contents) {
    EXPECT_EQ(files::read(target_ + "/a/" + name), content) << name;
    EXPECT_EQ(readFromZip(archive_, QString("a/") + name, 10), content) << name;
  }
}

TEST_F(UnzipTest, RefusesFewEntriesThatNameCountlessFolders) {
  const std::string deep = QString("/a").repeated(100).toStdString();
  std::vector<Entry> apart, together;
  for (int i = 0; i < 600; ++i) {
    apart.push_back({std::to_string(i) + deep, ""});
    together.push_back({"b" + deep + "/", ""});
  }
  EXPECT_FALSE(unzipped(apart));
  EXPECT_TRUE(unzipped(together));
}

TEST_F(UnzipTest, TakesAnArchiveWithoutEntries) {
  EXPECT_TRUE(unzipped({}));
  EXPECT_EQ(files::size(archive_), 22);
  EXPECT_TRUE(files::isFolder(target_));
  const auto entries = zipEntries(archive_);
  EXPECT_TRUE(entries && entries->empty());
  // The end of another archive, which has lost its entries.
  const QByteArray empty = files::read(archive_).value();
  for (const int place : {8, 10, 12, 16}) {
    QByteArray cut = empty;
    cut[place] = 1;
    files::replace(archive_, cut);
    EXPECT_FALSE(zipEntries(archive_)) << place;
  }
}

TEST_F(UnzipTest, DecodesNamesInGbk) {
  ASSERT_TRUE(unzipped({{"\xb1\xb1\xbe\xa9.txt", "1"},
                        {"\xba\xbc\xd6\xdd.txt", "2"},
                        {"\xb3\xc9\xb6\xbc.txt", "3"}}));
  EXPECT_EQ(files::list(target_), QStringList({"北京.txt", "成都.txt", "杭州.txt"}));
}

}  // namespace
}  // namespace platform
