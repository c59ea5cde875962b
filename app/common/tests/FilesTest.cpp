#include <gtest/gtest.h>

#include <QImageReader>
#include <QImageWriter>

#include "app/common/files/CloudDiskFileHandle.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/CommonSources.h"
#include "app/common/settings/ConfigKeys.h"
#include "base/testing/ResourceLimit.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"

namespace {

namespace files = platform::files;

class CommonFilesTest : public ::testing::Test {
 protected:
  CommonFilesTest() {
    platform::setRootFolder(QString::fromStdString(folder_.path().string()));
    CommonSources::setCurrentUin(10001);
    CloudUserDefaultsUtils::setUserObject("docx|xls", kUserDefaultsOfficeSupportEditFormat);
    CloudUserDefaultsUtils::setUserObject(
        QVariantMap{{"FilePreview_support_ext", "doc|pdf"}, {"FilePreview_ext_doc", "1"}},
        kUserDefaultsFilePreviewConfigDict);
  }
  QString put(const QString& name, const QByteArray& content = "content") {
    const QString path = platform::documentsFolder() + '/' + name;
    files::replace(path, content);
    return path;
  }
  base::testing::TempFolder folder_;
};

TEST_F(CommonFilesTest, NamesTellTheKind) {
  using Utils = ZVFileUtils;
  const struct {
    bool (*test)(const QString&);
    QStringList yes, no;
  } cases[] = {
      {&Utils::isImageFile, {"a.JPEG", "a.tif"}, {"a.webp", "jpg"}},
      {&Utils::isVideoFile, {"clip.vob", "assets-library://x?id=1&ext=MOV"}, {"a.mp3"}},
      {&Utils::isAudioFile, {"a.MP3"}, {"song.ogg"}},
      {&Utils::isDocTypeFile, {"report.docx", "a.wps"}, {"a", "a.txt"}},
      {&Utils::isSupportedZelvarPreview, {"report.docx", "a.md"}, {"a.exe"}},
      {&Utils::isOfficeSupportOpenTypeFile, {"a.DOCX"}, {"a.doc"}},
      {&Utils::isOnlinePreviewSupportDocFile, {"a.PDF"}, {"a.docx", "a"}},
  };
  for (const auto& [test, yes, no] : cases) {
    for (const QString& name : yes) EXPECT_TRUE(test(name)) << name.toStdString();
    for (const QString& name : no) EXPECT_FALSE(test(name)) << name.toStdString();
  }
  EXPECT_EQ(Utils::getZelvarSupportedPreviewExtensions().size(), 50);
  EXPECT_EQ(Utils::getFileOpenTypeByFileName("a.pdf"), Utils::preview);
  EXPECT_EQ(Utils::getFileOpenTypeByFileName("a.epub"), Utils::otherApp);
  EXPECT_EQ(Utils::getFileOpenTypeByFileName("setup.exe"), Utils::none);
  EXPECT_EQ(Utils::getFileOpenTypeByFileName("a.nobodyknows"), Utils::none);
  EXPECT_EQ(Utils::officeURLSchemePrefix("a.csv"), "ms-excel");
  EXPECT_EQ(Utils::onlinePrevewConf("a.doc"), "1");
}

TEST_F(CommonFilesTest, AFullDiskBringsBackNothingThatTheBackupHasForgotten) {
  ASSERT_TRUE(ZVFileManager::storagefastFilters({"1600000000+3000"}, 10001));
  {
    const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 0);
    EXPECT_TRUE(ZVFileManager::storagefastFilters({}, 10001));
  }
  EXPECT_EQ(ZVFileManager::fastFiltersLocalStorage(10001), std::nullopt);
}

TEST_F(CommonFilesTest, NamesLeadToIcons) {
  using Utils = ZVFileUtils;
  EXPECT_EQ(Utils::getFileIconName("photo.JPEG", 639), "ico_bmp_small.png");
  EXPECT_EQ(Utils::getFileIconName("a.tar.gz", 640), "dir_grid_gz.png");
  EXPECT_EQ(Utils::getFileIconName("none", 0), "ico_unknown_small.png");
  EXPECT_EQ(Utils::getFileIcon("a.docx", 0), ui::Image::named("ico_doc_small"));
  EXPECT_EQ(Utils::getFileIcon("a.unheardof", 0), ui::Image::named("ico_normal_small"));
  EXPECT_EQ(Utils::thumbIconWithExtension("XLSX"), ui::Image::named("dir_grid_xls"));
  EXPECT_EQ(Utils::fileSmallIconWithFileName("a.docx"), ui::Image::named("dir_grid_small_doc"));
  EXPECT_TRUE(Utils::fileSmallIconWithFileName("a.docx", "unheardof"));
}

TEST_F(CommonFilesTest, NewNamesAreChecked) {
  using Utils = ZVFileUtils;
  const std::pair<QString, Utils::NameCheck> cases[] = {{"", Utils::missing},
                                                        {"a/b", Utils::badCharacter},
                                                        {"a|b", Utils::badCharacter},
                                                        {".hidden", Utils::badDot},
                                                        {"name.", Utils::badDot},
                                                        {"lpt1", Utils::reserved},
                                                        {"LPT10", Utils::valid},
                                                        {"con.txt", Utils::valid},
                                                        {QString(257, 'a'), Utils::tooLong},
                                                        {QString(256, 'a'), Utils::valid}};
  for (const auto& [name, check] : cases) {
    EXPECT_EQ(Utils::checkNameValid(name), check) << name.toStdString();
  }
}

TEST_F(CommonFilesTest, EmptyingAFolderKeepsFoldersLoginFilesAndWhatLinksLeadTo) {
  const QString top = platform::documentsFolder() + "/top";
  const QString outside = put("outside/mine");
  put("top/a");
  put("top/below/.hidden");
  put("top/below/AuthexConf/account");
  std::filesystem::create_directory_symlink(
      (platform::documentsFolder() + "/outside").toStdString(), (top + "/link").toStdString());
  ZVFileUtils::deleteFileRecursive(top);
  EXPECT_EQ(files::list(top), QStringList("below"));
  EXPECT_EQ(files::list(top + "/below"), QStringList("AuthexConf"));
  EXPECT_TRUE(files::exists(top + "/below/AuthexConf/account"));
  EXPECT_TRUE(files::exists(outside));
  ZVFileUtils::deleteFileRecursive(outside);
  EXPECT_FALSE(files::exists(outside));
}

TEST_F(CommonFilesTest, DigestsCoverTheWholeFileOrFail) {
  const QByteArray content(524'288 * 2, 'x');
  const auto file =
      CloudDiskFileHandle::fileHandleForReadingAtURL(platform::Url::fromFile(put("a b", content)));
  ASSERT_TRUE(file);
  file->seekToFileOffset(100);
  QByteArray md5;
  QByteArray sha;
  EXPECT_TRUE(file->calculateMD5(&md5, &sha));
  EXPECT_EQ(sha, CloudDiskFileHandle::calulateShaWithData(content));
  EXPECT_EQ(file->offsetInFile(), 100u);
  EXPECT_EQ(ZVFileUtils::getMd5(put("a b", content)).md5, QString(md5.toHex()));

  struct Failing : CloudDiskFileHandle {
    QByteArray readDataOfLength(size_t length) override {
      if (std::exchange(failed, true)) return {};
      return QByteArray(static_cast<qsizetype>(length), 'x');
    }
    bool failed = false;
  } failing;
  const QByteArray before = md5;
  EXPECT_FALSE(failing.calculateMD5(&md5, nullptr));
  EXPECT_EQ(md5, before);

  EXPECT_TRUE(ZVFileUtils::getMd5("/missing").md5.isNull());
  EXPECT_EQ(CloudDiskFileHandle::fileHandleForReadingAtPath("/missing"), nullptr);
  EXPECT_EQ(CloudDiskFileHandle::fileHandleForReadingAtPath("assets-library://a"), nullptr);
}

TEST_F(CommonFilesTest, WritingKeepsWhatIsThere) {
  const QString path = platform::documentsFolder() + "/new/folder/file";
  CloudDiskFileHandle::fileHandleForWritingAtPath(path)->writeData("12345");
  const auto file = CloudDiskFileHandle::fileHandleForWritingAtPath(path);
  file->writeData("ab");
  EXPECT_EQ(file->seekToEndOfFile(), 5u);
  file->writeData("6");
  EXPECT_EQ(files::read(path), "ab3456");
  EXPECT_EQ(file->fileSize(), 6);
}

TEST_F(CommonFilesTest, PicturesHaveTheSizeInWhichTheyAreShown) {
  const QString path = platform::documentsFolder() + "/a.jpg";
  const std::pair<QImageIOHandler::Transformation, QSizeF> cases[] = {
      {QImageIOHandler::TransformationNone, {40, 30}},
      {QImageIOHandler::TransformationMirror, {40, 30}},
      {QImageIOHandler::TransformationRotate180, {40, 30}},
      {QImageIOHandler::TransformationRotate90, {30, 40}},
      {QImageIOHandler::TransformationMirrorAndRotate90, {30, 40}},
      {QImageIOHandler::TransformationRotate270, {30, 40}}};
  QImage image(40, 30, QImage::Format_RGB32);
  image.fill(Qt::red);
  for (const auto& [transformation, size] : cases) {
    QImageWriter writer(path);
    writer.setTransformation(transformation);
    ASSERT_TRUE(writer.write(image));
    EXPECT_EQ(ZVFileUtils::sizeOfImagePath(path), size) << int(transformation);
  }
  EXPECT_EQ(ZVFileUtils::thumbImage(path, 20).size(), QSizeF(15, 20));
  EXPECT_EQ(ZVFileUtils::sizeOfImagePath(put("text.jpg")), QSizeF(0, 0));
  // Qt's reader of this format opens the files that a picture names.
  const QString drawing = platform::documentsFolder() + "/drawing.jpg";
  files::replace(drawing, "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>");
  EXPECT_EQ(ZVFileUtils::sizeOfImagePath(drawing), QSizeF(0, 0));
  EXPECT_TRUE(ZVFileUtils::thumbImage(drawing, 20).isNull());

  const QString other = platform::documentsFolder() + "/other";
  files::createFolder(other);
  image.fill(Qt::blue);
  image.save(other + "/a.jpg");
  EXPECT_NE(ZVFileUtils::thumbImage(other + "/a.jpg", 20).pixels(),
            ZVFileUtils::thumbImage(path, 20).pixels());
}

TEST_F(CommonFilesTest, ObjectsLieWhereTheirUserFindsThemAgain) {
  EXPECT_FALSE(ZVFileManager::assetsIdsLocalStorage(10001));
  EXPECT_TRUE(ZVFileManager::storageAssetsIds(QSet<QString>{"a", "b"}, 10001));
  EXPECT_EQ(ZVFileManager::assetsIdsLocalStorage(10001), (QSet<QString>{"a", "b"}));
  EXPECT_TRUE(files::exists(ZVFileManager::pathOfCacheRoot() + "Filter/10001_IdsBinaryName.bin"));
  CommonSources::setCurrentUin(0);
  EXPECT_FALSE(ZVFileManager::assetsIdsLocalStorage(10002));

  EXPECT_TRUE(ZVFileManager::storagePlaybackTimeDict({{"v", 12.5}}));
  EXPECT_EQ(ZVFileManager::playbackTimePlistLocalStoreage(), (QVariantMap{{"v", 12.5}}));
  const QString path = ZVFileManager::pathOfCacheRoot() + "PlayBack/0_PlaybackTime.Plist";
  files::replace(path, "damaged");
  EXPECT_TRUE(ZVFileManager::playbackTimePlistLocalStoreage().isEmpty());
  EXPECT_TRUE(ZVFileManager::removeFileWithPath("file://" + path));
  EXPECT_FALSE(ZVFileManager::removeObjectAtPath(path));
  EXPECT_FALSE(ZVFileManager::storageObject({}, path));

  EXPECT_EQ(ZVFileManager::outputUrlWithFileId("abc").path(),
            ZVFileManager::pathOfCacheRoot() + "Compress/CompressVideo_abc.MOV");
  EXPECT_EQ(ZVFileManager::uploadTaskDBName(), "taskdb/0/upload.db");
  EXPECT_TRUE(ZVFileManager::cleanAllStorageData());
  EXPECT_EQ(ZVFileManager::totalCacheSize(), 0);
}

}  // namespace
