#include <gtest/gtest.h>

#include "app/shared/images/TZImageLoader.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/testing/MainLoop.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"

using ui::Image;

namespace {

QByteArray photoFile(int width, int height) {
  QImage pixels(width, height, QImage::Format_RGB32);
  pixels.fill(Qt::red);
  return ui::jpegFile(Image(pixels));
}

TEST(ImageSources, EachKindOfUrlHasItsOwn) {
  const base::testing::TempFolder folder;
  const auto path = [&](const char* name) {
    return QString::fromStdString((folder / name).string());
  };
  ASSERT_TRUE(platform::files::replace(path("good"), photoFile(40, 30)));
  ASSERT_TRUE(platform::files::replace(path("torn"), "no picture"));
  // Qt's reader of this format opens the files that a picture names.
  ASSERT_TRUE(platform::files::replace(
      path("svg.jpg"), "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>"));
  platform::setRootFolder(path("phone"));
  platform::photos::testing::writePhoto(path("phone/photos/good.jpg"), 1, {40, 40});
  ASSERT_TRUE(base::replaceFile(folder / "phone/photos/torn.jpg", "no picture"));
  const auto& library = platform::photos::PhotoLibrary::shared();
  library->setAuthorization(platform::photos::Authorization::authorized);
  const auto assets = library->snapshot()->cameraRoll()->assets;
  const QString good = assets.at(0)->localIdentifier;
  const QString torn = assets.at(1)->localIdentifier;
  TZImageConfig::config();

  const struct {
    QString url;
    QSizeF size;  // empty for a failure
    const char* error;
  } cases[] = {
      {"file://" + path("good"), {26, 20}, ""},
      {"file://" + path("torn"), {}, "filedata is invalid"},
      {"file://" + path("svg.jpg"), {}, "filedata is invalid"},
      {"file://" + path("none"), {}, "file not found"},
      {"phasset://" + good, {20, 20}, ""},
      {"file://x/phasset://" + good, {20, 20}, ""},
      {"phasset://" + torn, {}, "filedata is invalid"},
      {"phasset://lost", {}, "file not found"},
      {"phasset://", {}, "file not found"},
      {"logo", Image::named("logo").size(), ""},
      {"no such name", {}, "can't find image"},
  };
  for (const auto& [url, size, error] : cases) {
    std::atomic<bool> done = false;
    Image image;
    platform::Error failure;
    TZImageLoader::shareInstance()->imageWithRequest(
        TZImageRequest::requestWithUrl(url), {10, 10},
        [&](const Image& answer, const platform::Error& why, float, const auto&) {
          image = answer;
          failure = why;
          done = true;
        });
    ASSERT_TRUE(platform::testing::runUntil([&] { return done.load(); })) << qPrintable(url);
    EXPECT_EQ(image.size(), size.isValid() ? size : QSizeF(0, 0)) << qPrintable(url);
    EXPECT_EQ(failure.domain, error) << qPrintable(url);
  }
}

TEST(ImageSources, DecodeOnlyWhatCanBeSeen) {
  const double scale = ui::Screen::main().scale();
  const struct {
    QSize file;
    QSizeF view;  // in device pixels
    int width;
  } cases[] = {{{1600, 1200}, {0, 0}, 1600},
               {{1600, 1200}, {600, 600}, 800},
               {{1600, 1200}, {1600, 1600}, 1600},
               {{16000, 2600}, {750, 1334}, 8209}};
  for (const auto& [file, view, width] : cases) {
    const Image image = decodePicture(photoFile(file.width(), file.height()), view / scale);
    EXPECT_EQ(image.pixels().width(), width) << file.width();
  }
}

}  // namespace
