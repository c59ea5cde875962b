#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

#include <random>

#include "platform/ui/controls/Button.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/FrameScaler.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Pictures.h"

namespace ui {
namespace {

using testing::Phone;

int pixelsUnlike(const QImage& image, const QRectF& points, double scale, const QColor& color) {
  const QRect area = QRectF(points.topLeft() * scale, points.size() * scale).toRect();
  int count = 0;
  for (int y = area.top(); y <= area.bottom(); ++y) {
    for (int x = area.left(); x <= area.right(); ++x) {
      const QColor seen = image.pixelColor(x, y);
      count += std::abs(seen.red() - color.red()) + std::abs(seen.green() - color.green()) > 4;
    }
  }
  return count;
}

/// In points: how much white a row of a black and white picture holds between two places.
double whiteBetween(const QImage& image, double left, double right, double y, double scale) {
  double pixels = 0;
  for (int x = qRound(left * scale); x < qRound(right * scale); ++x) {
    pixels += qGreen(image.pixel(x, qRound(y * scale))) / 255.0;
  }
  return pixels / scale;
}

class AtScale : public ::testing::TestWithParam<double> {};
INSTANTIATE_TEST_SUITE_P(Display, AtScale, ::testing::Values(0.75, 1.016, 1.25, 1.484, 2.2));

TEST_P(AtScale, FillsSlicesAndGapsAreClean) {
  const double scale = GetParam();
  Phone phone;
  phone.run([&] {
    Screen& screen = Screen::main();
    screen.configure({375, 667}, scale);
    Window& window = phone.window();
    window.setBackgroundColor(Qt::white);
    const auto addButton = [&](const Image& background, const QRectF& frame) {
      const auto button = window.add(std::make_shared<Button>());
      button->setBackgroundImage(background);
      button->setFrame(frame);
    };
    addButton(
        drawImage({1, 1}, screen.scale(), false,
                  [](QPainter& painter, const QRectF& rect) { painter.fillRect(rect, Qt::red); }),
        {10, 10, 70, 55});
    addButton(Image::named("btn_blue"), {100.3, 10.3, 90, 36});
    for (int column = 0; column < 4; ++column) {
      window.add(std::make_shared<View>(QRectF(column * 94, 100, 93, 93)))
          ->setBackgroundColor(Qt::black);
    }

    const QImage shown = screen.picture(scale);
    EXPECT_EQ(pixelsUnlike(shown, {12, 12, 66, 51}, scale, Qt::red), 0);
    EXPECT_EQ(pixelsUnlike(shown, {103, 13, 84, 30}, scale, QColor(0x367BE7)), 0);
    for (const double gap : {93, 187, 281}) {
      EXPECT_NEAR(whiteBetween(shown, gap - 5, gap + 5, 150, scale), 1, 0.03) << gap;
    }
    EXPECT_EQ(Image::named("navbar_ic_back").size(), QSizeF(24, 24));
  });
}

TEST(Display, PartialUpdatesEqualAWholeOne) {
  std::mt19937 random(1);
  FrameScaler inParts({150, 200}, {111, 148});
  for (int round = 0; round < 100; ++round) {
    const QRect part(random() % 150, random() % 200, 1 + random() % 60, 1 + random() % 60);
    QPainter(&inParts.canvas()).fillRect(part, QColor(static_cast<QRgb>(random())));
    inParts.update(part);
  }
  FrameScaler whole({150, 200}, {111, 148});
  whole.canvas() = inParts.canvas();
  whole.update(whole.canvas().rect());
  EXPECT_EQ(inParts.output(), whole.output());
}

TEST(Pictures, StaySharpWhenTheWindowGrows) {
  Phone phone;
  phone.run([&] {
    const auto view = phone.window().add(std::make_shared<ImageView>(Image::named("tab_ic_file")));
    view->setTemplate(true);
    view->setTintColor(Qt::green);
    Screen::main().picture();
    Screen::main().configure({375, 667}, 3);
    const QImage old = Screen::main().picture();
    view->setImage(Image::named("tab_ic_file"));
    EXPECT_EQ(view->image().scale(), 3);
    EXPECT_EQ(old, Screen::main().picture());
  });
}

TEST(Pictures, EveryRecipeDrawsSomething) {
  Phone phone;
  phone.run([] {
    for (const QString& name : pictureNames()) {
      const QImage pixels = Image::named(name).pixels();
      const uchar* const bytes = pixels.constBits();
      EXPECT_TRUE(std::any_of(bytes, bytes + pixels.sizeInBytes(), std::identity()))
          << qPrintable(name);
    }
  });
}

TEST(Pictures, AnUnknownNameFailsTheTest) {
  EXPECT_NONFATAL_FAILURE_ON_ALL_THREADS(Phone().run([] { Image::named("no_such_picture.png"); }),
                                         "no_such_picture");
}

}  // namespace
}  // namespace ui
