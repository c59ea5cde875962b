#include <gtest/gtest.h>

#include "app/shared/images/TZImageCache.h"
#include "app/shared/images/TZImageOperation.h"
#include "app/shared/images/TZImageView.h"
#include "platform/events/Application.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"

using ui::Image;

namespace {

Image square(int side) {
  return Image(QImage(side, side, QImage::Format_RGB32));
}

TEST(ImageCache, NewPicturesLeaveByAgeAndSeenOnesMakeRoom) {
  TZImageCache cache;
  for (int i = 0; i < 100; ++i) cache.cacheImage(square(8), QString::number(i));
  EXPECT_TRUE(cache.hasCacheWithUrl("1"));  // from now on a seen one
  cache.cacheImage(square(8), "100");
  EXPECT_TRUE(cache.hasCacheWithUrl("0")) << "a seen one made room among the new";
  cache.cacheImage(square(8), "101");
  cache.cacheImage(square(8), "102");
  EXPECT_FALSE(cache.hasCacheWithUrl("2"));
  EXPECT_TRUE(cache.hasCacheWithUrl("1")) << "the limit is on new ones";

  const int large = 2048;  // 16 MiB each
  for (int i = 0; i < 5; ++i) cache.cacheImage(square(large), "large" + QString::number(i));
  EXPECT_TRUE(cache.hasCacheWithUrl("large0"));
  cache.cacheImage(square(large), "large5");
  EXPECT_LE(cache.cacheSize(), TZImageCache::kMostBytes);
  EXPECT_FALSE(cache.hasCacheWithUrl("large0")) << "seen ones go first when bytes are short";
  EXPECT_TRUE(cache.hasCacheWithUrl("large1"));
}

TEST(ImageCache, KeepsTheFirstOfAKeyAndClearsByText) {
  TZImageCache cache;
  cache.cacheImage(square(8), "a:small-");
  cache.cacheImage(square(64), "a:small-");
  EXPECT_EQ(cache.imageWithURL("a:small-", {8, 8}).size(), QSizeF(8, 8));
  EXPECT_FALSE(cache.imageWithURL("a:small-", {64, 64}));
  EXPECT_EQ(cache.cacheSize(), 8 * 8 * 4);
  cache.cacheImage(square(8), "a:grey-");
  cache.cacheImage(square(8), "b:small-");
  cache.clearWithURL("a:");
  EXPECT_FALSE(cache.hasCacheWithUrl("a:small-") || cache.hasCacheWithUrl("a:grey-"));
  EXPECT_EQ(cache.cacheSize(), 8 * 8 * 4);
  cache.cacheImageSize({640, 480}, "b");
  platform::Application::shared()->warnOfMemory();
  EXPECT_EQ(cache.cacheSize(), 0);
  EXPECT_EQ(cache.imageSizeForUrl("b"), QSizeF(640, 480));
}

TEST(ImageCache, TakesWhatIsAsGoodAsTheSourceOrLargeEnough) {
  const struct {
    QSizeF cached, requested, source;
    bool taken;
  } cases[] = {
      {{100, 100}, {100, 100}, {640, 640}, true}, {{100, 100}, {101, 100}, {640, 640}, false},
      {{100, 100}, {300, 300}, {0, 0}, true},     {{100, 100}, {300, 300}, {100, 100}, false},
      {{100, 100}, {300, 300}, {100, 99}, true},
  };
  for (const auto& [cached, requested, source, taken] : cases) {
    const TZSizedImages images{{cached, square(100)}};
    EXPECT_EQ(bool(TZImageUtil::intelligentFiter()(images, requested, source)), taken);
  }
  EXPECT_FALSE(TZImageUtil::intelligentFiter()({}, {1, 1}, {0, 0}));
}

TEST(ImageOperations, PicturesLieWhereTheirModeAndFocusSay) {
  const struct {
    QSizeF image, room;
    int mode;
    QPointF focus;
    QRectF place;
  } cases[] = {
      {{200, 100}, {100, 100}, kScaleAspectFill, {0.5, 0.5}, {-50, 0, 200, 100}},
      {{200, 100}, {100, 100}, kScaleAspectFill, {0, 0}, {0, 0, 200, 100}},
      {{100, 200}, {100, 100}, kScaleAspectFill, {0, 1}, {0, -100, 100, 200}},
      {{200, 100}, {100, 100}, kScaleAspectFit, {0.5, 0.5}, {0, 25, 100, 50}},
      {{100, 200}, {100, 100}, kScaleAspectFit, {1, 0}, {50, 0, 50, 100}},
      {{200, 100}, {30, 40}, kScaleStretch, {0.5, 0.5}, {0, 0, 30, 40}},
      {{200, 100}, {30, 40}, kScaleNothing, {0.5, 0.5}, {}},
  };
  for (const auto& [image, room, mode, focus, place] : cases) {
    EXPECT_EQ(TZImageUtil::resultRectFromInteralSize(image, room, mode, focus), place);
  }
}

TEST(ImageOperations, DrawAtTheSizeOfTheView) {
  // Left half red, right half blue.
  QImage halves(400, 200, QImage::Format_RGB32);
  halves.fill(Qt::blue);
  QPainter(&halves).fillRect(0, 0, 200, 200, Qt::red);
  const double scale = ui::Screen::main().scale();
  const auto draw = [&](QPointF focus, int mode = kScaleAspectFill) {
    return TZImagePredrawOperation({50, 50}, mode, focus).processOperation(Image(halves)).image;
  };
  const Image left = draw({0, 0});
  EXPECT_EQ(left.size(), QSizeF(50, 50));
  EXPECT_EQ(left.pixels().width(), 50 * scale);
  EXPECT_FALSE(left.pixels().hasAlphaChannel());
  EXPECT_EQ(left.pixels().pixelColor(10, 10), QColor(Qt::red));
  EXPECT_EQ(draw({1, 0}).pixels().pixelColor(10, 10), QColor(Qt::blue));
  EXPECT_TRUE(draw({0, 0}, kScaleAspectFit).pixels().hasAlphaChannel())
      << "there is room beside it";
  EXPECT_FALSE(TZImagePredrawOperation({0, 0}, kScaleAspectFill, {}).processOperation(left).image);

  const Image grey = TZImageGrayOperation().processOperation(left).image;
  EXPECT_EQ(grey.size(), QSizeF(50, 50));
  EXPECT_EQ(grey.pixels().pixelColor(10, 10).saturation(), 0);
  // Three passes of three pixels each reach three pixels far.
  const Image soft = TZImageBlurOperation(0.3).processOperation(Image(halves)).image;
  EXPECT_EQ(soft.pixels().pixelColor(196, 50), QColor(Qt::red));
  EXPECT_GT(soft.pixels().pixelColor(197, 50).blue(), 0);
}

TEST(ImageView, SizesOfOnePictureShareAKey) {
  const QString key = TZImageView::MD5String("http://a.test/photo");
  EXPECT_EQ(TZImageView::keyForUrl("http://a.test/photo/120"), key);
  EXPECT_EQ(TZImageView::keyForUrl("http://a.test/photo/-5"), key);
  for (const char* url : {"http://a.test/photo/0120", "http://a.test/photo/"}) {
    EXPECT_EQ(TZImageView::keyForUrl(url), TZImageView::MD5String(url));
  }
}

}  // namespace
