#include <gtest/gtest.h>

#include <QPainterPath>
#include <random>

#include "platform/ui/controls/Button.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/testing/Phone.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/ShapeView.h"

namespace ui {
namespace {

using testing::Phone;

TEST(View, ConvertsThroughScrolledTurnedAndScaledParents) {
  Phone phone;
  phone.run([&] {
    auto outer = phone.window().add(std::make_shared<View>(QRectF(100, 100, 100, 100)));
    auto inner = outer->add(std::make_shared<View>(QRectF(10, 20, 30, 40)));
    outer->setBounds(QRectF(0, 5, 100, 100));
    EXPECT_EQ(inner->convert(QPointF(1, 1), nullptr), QPointF(111, 116));
    outer->setTransform(QTransform::fromScale(2, 2));
    EXPECT_EQ(outer->frame(), QRectF(50, 50, 200, 200)) << "grows around its centre";
    EXPECT_EQ(inner->convert(QPointF(1, 1), nullptr), QPointF(72, 82));
    EXPECT_EQ(inner->fromScreen(QPointF(72, 82)), QPointF(1, 1));
    EXPECT_EQ(outer->bounds().size(), QSizeF(100, 100));
    outer->removeFromParent();
  });
}

TEST(View, LayoutAskedForDuringTheLayoutIsServedInTheSameFrame) {
  struct Late final : View {
    std::shared_ptr<View> child = add(std::make_shared<View>());
    int passes = 0;
    void layout() override {
      if (++passes < 3) setNeedsLayout();
      child->setFrame(QRectF(0, 0, passes, 1));
    }
  };
  Phone phone;
  phone.run([&] {
    auto view = phone.window().add(std::make_shared<Late>());
    view->layoutNow();
    EXPECT_EQ(view->child->width(), 3);
    view->removeFromParent();
  });
}

/// Whatever changes, painting only what changed gives the same screen as painting all of it.
TEST(View, PaintsEverythingThatChanged) {
  struct Retained final : ImageHost {
    QImage shown{750, 1334, QImage::Format_RGB32};
    void needsPaint(const QRectF& part) override {
      QPainter painter(&shown);
      Screen::main().paint(painter, part.toAlignedRect());
    }
  };
  Phone phone(5);
  std::mt19937 random(7);
  const auto pick = [&](int count) { return static_cast<int>(random() % count); };
  std::shared_ptr<Retained> host;
  std::vector<ViewPtr> views;
  phone.run([&] {
    host = std::make_shared<Retained>();
    for (int i = 0; i < 40; ++i) {
      ViewPtr view;
      if (i % 4 == 0) {
        view = std::make_shared<Label>(QString("第%1个文件").arg(i), systemFont(15));
      } else if (i % 4 == 1) {
        view = std::make_shared<ImageView>(Image::named("ico_folder_small"));
      } else {
        view = std::make_shared<View>();
      }
      view->setBackgroundColor(rgb(random() & 0xFFFFFF, 0.8));
      view->setFrame(QRectF(pick(300), pick(500), 20 + pick(150), 20 + pick(150)));
      view->setClips(pick(3) == 0);
      (i < 8 ? phone.window() : *views[pick(i)]).add(view);
      views.push_back(view);
    }
  });
  for (int step = 0; step < 60; ++step) {
    phone.run([&] {
      View& view = *views[pick(40)];
      const auto change = [&] {
        switch (pick(8)) {
          case 0:
            return view.setFrame(QRectF(pick(300), pick(500), 20 + pick(99), 20 + pick(99)));
          case 1:
            return view.setHidden(!view.isHidden());
          case 2:
            return view.setAlpha(pick(10) / 9.0);
          case 3:
            return view.setTransform(QTransform().rotate(pick(90)).scale(1.2, 0.8));
          case 4:
            return view.setCornerRadius(pick(20));
          case 5:
            return view.setBounds(QRectF(pick(20), pick(20), view.width(), view.height()));
          case 6:
            if (view.parent()) view.parent()->bringToFront(&view);
            return;
          default:
            return view.setBackgroundColor(rgb(random() & 0xFFFFFF));
        }
      };
      pick(3) == 0 ? animate(0.1, change) : change();
    });
    phone.driver.wait(0.02 + 0.03 * pick(3));
    if (step % 3 > 0) continue;
    phone.driver.settle();
    phone.run([&] {
      const QImage whole = Screen::main().picture();
      int different = 0;
      for (int y = 0; y < whole.height(); ++y) {
        for (int x = 0; x < whole.width(); ++x) {
          const QRgb a = whole.pixel(x, y);
          const QRgb b = host->shown.pixel(x, y);
          different += std::abs(qRed(a) - qRed(b)) + std::abs(qGreen(a) - qGreen(b)) > 24;
        }
      }
      EXPECT_LT(different, 40) << "step " << step;  // the rims of clipped parts may differ
    });
  }
  phone.run([&] {
    views.clear();
    host.reset();
  });
}

TEST(Constraints, PlaceByRulesLimitsAndPriorities) {
  Phone phone;
  phone.run([&] {
    auto box = phone.window().add(std::make_shared<View>(QRectF(0, 0, 300, 100)));
    auto icon = box->add(std::make_shared<View>());
    auto title =
        box->add(std::make_shared<Label>("很长很长很长很长很长很长很长很长的标题", systemFont(20)));
    auto badge = box->add(std::make_shared<View>());
    Pin(icon).left(10).centerY().size({40, 40});
    Pin(badge).right(10).centerY().height(20).width(52, Relation::greaterOrEqual);
    Pin(badge).width(125, Relation::lessOrEqual);
    Constraint::make(
        {.first = badge.get(), .attribute = Attribute::width, .constant = 200, .priority = 500})
        ->activate();
    Pin(title)
        .after(icon.get(), 8)
        .centerY()
        .to(Attribute::right, badge.get(), Attribute::left, -8, Relation::lessOrEqual);
    box->layoutNow();
    EXPECT_EQ(icon->frame(), QRectF(10, 30, 40, 40));
    EXPECT_EQ(badge->frame(), QRectF(165, 40, 125, 20)) << "the limit beats the weaker wish";
    EXPECT_EQ(title->frame().left(), 58);
    EXPECT_EQ(title->frame().right(), 157) << "cut short rather than over the badge";
    title->setText("短");
    box->layoutNow();
    EXPECT_EQ(title->width(), measure("短", systemFont(20)).width());
    EXPECT_EQ(Constraint::make({icon.get(), Attribute::left, Relation::equal, nullptr}), nullptr);
    EXPECT_EQ(
        Constraint::make({icon.get(), Attribute::left, Relation::equal, box.get(), Attribute::top}),
        nullptr);
    box->removeFromParent();
  });
}

TEST(Constraints, ReachThroughViewsInViews) {
  Phone phone;
  phone.run([&] {
    auto box = phone.window().add(std::make_shared<View>(QRectF(0, 0, 300, 100)));
    auto card = box->add(std::make_shared<View>());
    auto label = card->add(std::make_shared<Label>("一二", systemFont(20)));
    auto after = box->add(std::make_shared<View>());
    Pin(label).left(5).top(5).right(5).bottom(5);
    Pin(card).left(10).top(10);
    Pin(after).after(label.get(), 3).top().size({10, 10});
    box->layoutNow();
    EXPECT_EQ(card->frame(), QRectF(10, 10, 50, 36)) << "as large as what is in it";
    EXPECT_EQ(after->frame().left(), 58);
    label->setText("一二三");
    box->layoutNow();
    EXPECT_EQ(after->frame().left(), 78);
    box->removeFromParent();
  });
}

TEST(Image, NamedPicturesWithAndWithoutEnding) {
  EXPECT_EQ(Image::named("btn_blue.png"), Image::named("btn_blue"));
  EXPECT_EQ(Image::named("tab_ic_file@2x.png").size(), QSizeF(25, 25));
  EXPECT_TRUE(Image::named("no_such_picture").isNull());
  EXPECT_TRUE(Image::decoded("not a picture").isNull());
  // Such a picture could name local files.
  EXPECT_TRUE(
      Image::decoded("<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>").isNull());
}

}  // namespace
}  // namespace ui
