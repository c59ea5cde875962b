#include <gtest/gtest.h>

#include <QFile>

#include "base/Bytes.h"
#include "base/Files.h"
#include "base/testing/TempFolder.h"
#include "platform/media/Exif.h"
#include "platform/media/Pictures.h"
#include "platform/media/VideoExport.h"
#include "platform/media/Videos.h"

namespace platform::media {
namespace {

QString sample(const QString& name) {
  return SAMPLES + name;
}

bool isVideo(const QString& name) {
  return name.endsWith(".mp4") || name.endsWith(".mov");
}

QStringList cameraFiles() {
  QStringList names{"upright.heic", "upright.mp4", "turned.mov"};
  for (int i = 1; i <= 8; ++i) names << QString("orientation%1.jpg").arg(i);
  return names;
}

TEST(Media, FilesOfOtherProgramsTellSizeDateAndPlace) {
  for (const QString& name : cameraFiles()) {
    SCOPED_TRACE(name.toStdString());
    const auto facts = isVideo(name) ? probeVideo(sample(name)) : probePicture(sample(name));
    ASSERT_TRUE(facts);
    EXPECT_EQ(facts->pixelSize, QSize(96, 64));
    EXPECT_EQ(facts->taken.toSecsSinceEpoch(), 1'493'613'000);
    EXPECT_EQ(facts->location, (Location{-33.5, -70.25}));
    EXPECT_NEAR(facts->durationSeconds, isVideo(name) ? 2 : 0, 0.01);
  }
  EXPECT_TRUE(hasPlayableAudio(sample("tone.mp3")));
  EXPECT_FALSE(hasPlayableAudio(sample("upright.mp4")));
  EXPECT_FALSE(probeVideo(sample("tone.mp3")));
}

TEST(Media, ADateWithoutZoneCountsAlsoInTheHourThatSummerTimeSkips) {
  QFile file(sample("orientation1.jpg"));
  ASSERT_TRUE(file.open(QIODevice::ReadOnly));
  QByteArray bytes = file.readAll();
  bytes.replace("2017:05:01 12:30:00", "2017:03:26 02:30:00").replace("+08:00", "      ");
  const QByteArray zone = qgetenv("TZ");
  qputenv("TZ", "Europe/Berlin");
  const QDateTime taken = readExif(bytes).taken;
  zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
  EXPECT_EQ(taken.toUTC(), QDateTime({2017, 3, 26}, {1, 30}, Qt::UTC));
}

TEST(Media, PicturesComeUprightAtTheSizeWanted) {
  const std::pair<Target, QSize> sizes[] = {{{}, {96, 64}},
                                            {{{24, 24}, false}, {24, 16}},
                                            {{{32, 32}, true}, {48, 32}},
                                            {{{500, 500}, true}, {96, 64}}};
  for (const QString& name :
       cameraFiles() + QStringList{"upright.png", "upright.webp", "moving.webp", "upright.tif",
                                   "turned.tif", "thumbnail.heic"}) {
    for (const auto& [target, size] : sizes) {
      SCOPED_TRACE(name.toStdString());
      const QImage image =
          isVideo(name) ? firstFrame(sample(name), target) : readPicture(sample(name), target);
      ASSERT_EQ(image.size(), size);
      const int x = size.width() / 4, y = size.height() / 4;
      EXPECT_GT(image.pixelColor(x, y).red(), 200);
      EXPECT_GT(image.pixelColor(3 * x, y).blue(), 200);
      EXPECT_GT(image.pixelColor(x, 3 * y).blue(), 200);
    }
  }
}

TEST(Media, ARawPhotoHasTheSizeOfItsPictureAndNotOfItsThumbnail) {
  struct Field {
    uint16_t tag;
    uint32_t value;
    uint32_t count = 1;
  };
  const auto directory = [](std::initializer_list<Field> fields) {
    base::ByteWriter bytes(base::ByteOrder::little);
    bytes.write<uint16_t>(fields.size());
    for (const auto& [tag, value, count] : fields) {
      bytes.write<uint16_t>(tag).write<uint16_t>(4).write<uint32_t>(count).write<uint32_t>(value);
    }
    return bytes.write<uint32_t>(0).bytes();
  };
  const std::string head("II*\0\x08\0\0\0", 8);
  const std::string thumbnail =
      directory({{254, 1}, {256, 160}, {257, 120}, {274, 6}, {330, 86, 2}, {50706, 1}});
  const std::string places("\x5e\0\0\0\x7c\0\0\0", 8);  // of the two that follow
  const base::testing::TempFolder folder;
  ASSERT_TRUE(base::replaceFile(folder / "a.dng", head + thumbnail + places +
                                                      directory({{256, 1024}, {257, 768}}) +
                                                      directory({{256, 4000}, {257, 3000}})));
  const auto facts = probePicture(QString::fromStdString(folder / "a.dng"));
  ASSERT_TRUE(facts);
  EXPECT_EQ(facts->pixelSize, QSize(3000, 4000));
}

/// An ID3 frame. Encoding 0 means Latin-1, 1 UTF-16 and 3 UTF-8.
QByteArray id3Text(const char* name, char encoding, const QByteArray& text) {
  return QByteArray(name) + QByteArray(3, '\0') + char(text.size() + 1) + QByteArray(2, '\0') +
         encoding + text;
}

TEST(Media, TagsInTheEncodingOfAnOldProgramAreRead) {
  QFile file(sample("tone.mp3"));
  ASSERT_TRUE(file.open(QIODevice::ReadOnly));
  const QByteArray whole = file.readAll();
  const QByteArray sound = whole.mid(whole.indexOf("\xFF\xFB"));
  const base::testing::TempFolder folder;
  const auto tags = [&](const QByteArray& before, const QByteArray& behind = {}) {
    EXPECT_TRUE(base::replaceFile(folder / "a.mp3", (before + sound + behind).toStdString()));
    const auto song = probeSong(QString::fromStdString(folder / "a.mp3"));
    return song ? song->singer + '/' + song->album : QString();
  };
  const auto id3v2 = [&](char encoding, const QByteArray& singer, const QByteArray& album) {
    const QByteArray frames = id3Text("TPE1", encoding, singer) + id3Text("TALB", encoding, album);
    return tags(QByteArray("ID3\3\0\0\0\0\0", 9) + char(frames.size()) + frames);
  };
  EXPECT_EQ(id3v2(0, "\xD6\xDC\xBD\xDC\xC2\xD7", "\xC6\xDF\xC0\xEF\xCF\xE3"), "周杰伦/七里香");
  EXPECT_EQ(id3v2(0, "\xD6\xDC\xBD\xDC\xC2\xD7", "Jay"), "周杰伦/Jay");
  EXPECT_EQ(id3v2(0, "Bj\xF6rk", ""), "Björk/");
  EXPECT_EQ(id3v2(0, "Man\xE1", "\xC1g\xE6tis byrjun"), "Maná/Ágætis byrjun");
  EXPECT_EQ(id3v2(3, "周杰伦", "Déjà vu"), "周杰伦/Déjà vu");
  // An older tag holds 30 bytes, here with half a character at the end.
  const auto id3v1 = [&](const QByteArray& album) {
    return tags({}, "TAG" + QByteArray(60, '\0') + album + QByteArray(35, '\0'));
  };
  EXPECT_EQ(id3v1("2004: \xCE\xDE\xD3\xEB\xC2\xD7\xB1\xC8 \xD1\xDD\xB3\xAA\xBB\xE1 "
                  "\xCF\xD6\xB3\xA1\xB0\xE6 \xC2"),
            "/2004: 无与伦比 演唱会 现场版");
  EXPECT_EQ(id3v1("1无与伦比演唱会现场\xE7\x8E"), "/1无与伦比演唱会现场");
}

TEST(Media, APhotoOfAHugeSensorIsReadAndALargerOneToldFromADamagedOne) {
  QFile file(sample("orientation1.jpg"));
  ASSERT_TRUE(file.open(QIODevice::ReadOnly));
  const QByteArray small = file.readAll();
  const base::testing::TempFolder folder;
  const auto ofSize = [&](const char* size) {  // the height comes first
    QByteArray bytes = small;
    bytes.replace(QByteArray("\x08\x00\x40\x00\x60", 5), QByteArray("\x08") + QByteArray(size, 4));
    EXPECT_TRUE(base::replaceFile(folder / "a.jpg", bytes.toStdString()));
    return QString::fromStdString(folder / "a.jpg");
  };
  const QString photo = ofSize("\x2E\xE0\x3E\x80");
  // An eighth: for any other size, Qt starts threads, which the thread sanitizer does not
  // understand.
  EXPECT_EQ(readPicture(photo, {{2000, 2000}}).size(), QSize(2000, 1500));
  EXPECT_FALSE(isTooLarge(photo));
  const QString larger = ofSize("\xF0\xF0\xF0\xF0");
  EXPECT_TRUE(readPicture(larger, {{400, 400}}).isNull());
  EXPECT_TRUE(isTooLarge(larger));
}

TEST(Media, FilesThatAreCutOrReferToOthersGiveNothing) {
  const base::testing::TempFolder folder;
  const auto written = [&](const char* name, const QByteArray& bytes) {
    EXPECT_TRUE(base::replaceFile(folder / name, bytes.toStdString(), base::Durable::process));
    return QString::fromStdString(folder / name);
  };
  const QByteArray svg = "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>";
  EXPECT_TRUE(decodePicture(svg).isNull());
  const QByteArray playlist = "#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\n" +
                              sample("upright.mp4").toUtf8() + "\n#EXT-X-ENDLIST\n";
  EXPECT_TRUE(firstFrame(written("a.m3u8", playlist)).isNull());

  for (const char* name : {"orientation6.jpg", "upright.png", "upright.heic", "upright.webp",
                           "upright.tif", "turned.mov"}) {
    SCOPED_TRACE(name);
    QFile file(sample(name));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QString cut = written(name, file.read(30));
    EXPECT_TRUE(readPicture(cut).isNull());
    EXPECT_TRUE(firstFrame(cut).isNull());
    EXPECT_FALSE(probeVideo(cut));
  }
}

VideoExport::State exportWhole(const QString& source, const QString& output, QSize size) {
  VideoExport exporter(source, output, {.size = size, .videoBitRate = 100'000});
  VideoExport::State state = VideoExport::State::running;
  while (state == VideoExport::State::running) state = exporter.step();
  return state;
}

TEST(Media, APictureWithoutPixelsIsNone) {
  QFile file(sample("upright.heic"));
  ASSERT_TRUE(file.open(QIODevice::ReadOnly));
  QByteArray bytes = file.readAll();
  bytes.replace(QByteArray("ispe\0\0\0\0\0\0\0\x60", 12), QByteArray("ispe\0\0\0\0\0\0\0\0", 12));
  const base::testing::TempFolder folder;
  ASSERT_TRUE(base::replaceFile(folder / "a.heic", bytes.toStdString(), base::Durable::process));
  EXPECT_FALSE(probePicture(QString::fromStdString(folder / "a.heic")));
}

class Export : public testing::Test {
 protected:
  const base::testing::TempFolder folder;
  const QString output = QString::fromStdString(folder.path() / "out.mov");
};

TEST_F(Export, IsUprightAndKeepsLengthDateAndPlace) {
  for (const char* name : {"upright.mp4", "turned.mov"}) {
    SCOPED_TRACE(name);
    ASSERT_EQ(exportWhole(sample(name), output, {48, 31}), VideoExport::State::finished);
    const auto facts = probeVideo(output).value();
    EXPECT_EQ(facts.pixelSize, QSize(48, 32));
    EXPECT_NEAR(facts.durationSeconds, 2, 0.25);
    EXPECT_EQ(facts.taken.toSecsSinceEpoch(), 1'493'613'000);
    EXPECT_EQ(facts.location, (Location{-33.5, -70.25}));
    const QImage frame = firstFrame(output);
    EXPECT_GT(qRed(frame.pixel(8, 6)), 200);
    for (const QPoint blue : {QPoint(40, 6), QPoint(8, 26)})
      EXPECT_GT(qBlue(frame.pixel(blue)), 200);
  }
}

TEST_F(Export, KeepsTheSoundAndPutsTheIndexInFront) {
  ASSERT_EQ(exportWhole(sample("clip.mov"), output, {90, 160}), VideoExport::State::finished);
  EXPECT_TRUE(hasPlayableAudio(output));
  EXPECT_NEAR(probeVideo(output)->durationSeconds, 2, 0.1);
  const std::string bytes = base::readFile(output.toStdString()).value();
  EXPECT_LT(bytes.find("moov"), bytes.find("mdat"));
}

TEST_F(Export, LeavesNothingWhenGivenUpOrWhenTheSourceIsCutOff) {
  {
    VideoExport exporter(sample("clip.mov"), output, {.size = {90, 160}, .videoBitRate = 100'000});
    ASSERT_EQ(exporter.step(), VideoExport::State::running);
    ASSERT_TRUE(QFile::exists(output));
  }
  EXPECT_FALSE(QFile::exists(output));

  const std::string whole = base::readFile(sample("clip.mov").toStdString()).value();
  const auto cut = folder.path() / "cut.mov";
  ASSERT_TRUE(base::replaceFile(cut, whole.substr(0, whole.size() / 2)));
  EXPECT_EQ(exportWhole(QString::fromStdString(cut), output, {90, 160}),
            VideoExport::State::failed);
  EXPECT_FALSE(QFile::exists(output));
}

}  // namespace
}  // namespace platform::media
