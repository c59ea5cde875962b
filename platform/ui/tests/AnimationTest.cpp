#include <gtest/gtest.h>

#include "platform/ui/motion/KeyAnimations.h"
#include "platform/ui/testing/Phone.h"

namespace ui {
namespace {

using testing::Phone;

struct Moving : ::testing::Test {
  std::string log;  // outlives the views
  Phone phone;
  ViewPtr view;

  void SetUp() override {
    phone.run(
        [this] { view = phone.window().add(std::make_shared<View>(QRectF(0, 0, 100, 100))); });
  }
  void TearDown() override {
    phone.run([this] { view.reset(); });
  }
  Finished note(char letter) {
    return [this, letter](bool finished) { log += {letter, finished ? '+' : '-'}; };
  }
  double seenX() {
    double x = 0;
    phone.run([&] { x = view->seenFrame().x(); });
    return x;
  }
};

TEST_F(Moving, ReadsItsEndAtOnceAndIsSeenOnItsWay) {
  phone.run([this] {
    animate(
        Movement{.seconds = 1, .curve = kLinear},
        [this] {
          view->setFrame(QRectF(200, 0, 100, 100));
          view->setAlpha(0);
        },
        note('a'));
    EXPECT_EQ(view->frame().x(), 200);
    EXPECT_EQ(view->seenFrame().x(), 0);
  });
  phone.driver.wait(0.5);
  EXPECT_NEAR(seenX(), 100, 5);
  phone.run([this] { EXPECT_NEAR(view->seenAlpha(), 0.5, 0.05); });
  // The next movement begins where the view is seen, and the first one hears that it was cut short.
  phone.run([this] {
    animate(
        Movement{.seconds = 1, .curve = kLinear},
        [this] { view->setFrame(QRectF(0, 0, 100, 100)); }, note('b'));
    EXPECT_NEAR(view->seenFrame().x(), 100, 5);
  });
  phone.driver.wait(2);
  EXPECT_EQ(log, "a-b+");
  EXPECT_EQ(seenX(), 0);
}

TEST_F(Moving, CompletionsRunOnceWhateverHappens) {
  phone.run([this] {
    animate(
        0, [this] { view->setAlpha(0.5); }, note('0'));
    base::postToMain([this] { log += '|'; });
    animate(
        0.3, [] {}, note('n'));  // nothing to move
    animate(
        0.2, [this] { view->setFrame(QRectF(9, 9, 9, 9)); }, note('r'));
    view->removeFromParent();
    EXPECT_EQ(log, "") << "never inside the call";
  });
  phone.driver.wait(1);
  EXPECT_EQ(log, "0+|r-n+");
}

TEST_F(Moving, ChangesInsideWithoutAnimationDoNotMove) {
  phone.run([this] {
    animate(1, [this] { withoutAnimation([this] { view->setFrame(QRectF(50, 0, 100, 100)); }); });
    EXPECT_EQ(view->seenFrame().x(), 50);
  });
}

TEST_F(Moving, TimelineIsSetByHandAndPlayedForthOrBack) {
  std::shared_ptr<Timeline> timeline;
  phone.run([&] {
    timeline = makeTimeline([this] {
      view->setFrame(QRectF(100, 0, 100, 100));
      animate(
          Movement{.seconds = 0.5, .curve = kLinear}, [this] { view->setAlpha(0); }, note('i'));
    });
    timeline->setProgress(0.4);
    EXPECT_NEAR(view->seenFrame().x(), 40, 0.01);
    EXPECT_NEAR(view->seenAlpha(), 0.6, 0.01);
  });
  phone.driver.wait(3);
  EXPECT_NEAR(seenX(), 40, 0.01) << "time alone moves nothing";
  phone.run([&] { timeline->finish(false, 0.2, note('t')); });
  phone.driver.wait(1);
  phone.run([this] {
    EXPECT_EQ(view->frame().x(), 0) << "the old values are back";
    EXPECT_EQ(view->alpha(), 1);
  });
  EXPECT_EQ(log, "i-t+");
}

TEST_F(Moving, KeyedAnimationsLeaveThePropertiesAlone) {
  phone.run([this] {
    auto fade = KeyAnimation::fromTo(KeyAnimation::What::opacity, 1, 0, 0.5);
    fade.finished = note('k');
    play(*view, "fade", fade);
    play(*view, "turn", KeyAnimation::turning(1));
  });
  phone.driver.wait(0.25);
  phone.run([this] {
    EXPECT_NEAR(view->seenAlpha(), 0.5, 0.05);
    EXPECT_EQ(view->alpha(), 1);
  });
  phone.driver.wait(1);
  phone.run([this] {
    EXPECT_EQ(view->seenAlpha(), 1);
    EXPECT_TRUE(isPlaying(*view, "turn"));
    stopPlaying(*view, "turn");
  });
  EXPECT_EQ(log, "k+");
}

TEST_F(Moving, KeyedAnimationsPassEachKeyAndTurnBack) {
  phone.run([this] {
    play(*view, "pulse",
         {.keys = {{0, 1}, {0.5, 0}, {1, 0.5}}, .seconds = 1, .repeats = 2, .reverses = true});
  });
  for (const double alpha : {0.5, 0.0, 0.25, 0.5, 0.25, 0.0, 0.5, 1.0}) {
    phone.driver.wait(0.25);
    phone.run([&] { EXPECT_NEAR(view->seenAlpha(), alpha, 0.05); });
  }
}

}  // namespace
}  // namespace ui
