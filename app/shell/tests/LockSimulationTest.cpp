// Somebody tries to get round the screen lock while the app is left, killed, linked to and alerted
// at any moment. Every frame is painted and searched for the colour of the user's content.

#include "app/features/lock/screen/ScreenLock.h"
#include "app/features/lock/testing/PinTyping.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shell/tests/ShellTest.h"
#include "base/RandomSource.h"
#include "base/testing/Seeds.h"
#include "platform/ui/pages/Alert.h"

namespace app::testing {
namespace {

using lock::testing::tapDigits;
using platform::Application;

constexpr int kEvents = 60;
constexpr int kTries = 5;
constexpr auto kLink = "zelvar://secret";

struct SecretPage : ui::ViewController, ZVSchemeHandlerDelegate {
  static std::shared_ptr<SecretPage> viewControllerWithUserInfos(const QVariantMap&) {
    return std::make_shared<SecretPage>();
  }
  void viewDidLoad() override { view()->setBackgroundColor(Qt::green); }
};

void showSecretAlert() {
  const auto alert = ui::Alert::make("news");
  alert->addCancel("close");
  alert->view()->setBackgroundColor(Qt::green);
  alert->show();
}

/// Also through a shade or a fading window. No blend of the red and blue around it gives green.
bool showsContent() {
  constexpr double kShrink = 1. / 16;
  ui::Screen& screen = ui::Screen::main();
  QImage frame((screen.size() * screen.scale() * kShrink).toSize(), QImage::Format_RGB32);
  QPainter painter(&frame);
  painter.scale(kShrink, kShrink);
  screen.paint(painter, screen.bounds());
  const std::span pixels(reinterpret_cast<const QRgb*>(frame.constBits()),
                         frame.sizeInBytes() / sizeof(QRgb));
  return std::ranges::any_of(
      pixels, [](QRgb pixel) { return qGreen(pixel) > std::max(qRed(pixel), qBlue(pixel)) + 40; });
}

std::string pagesOnScreen() {
  std::string text;
  for (const auto& window : ui::Screen::main().windows()) {
    text += "\nwindow:";
    for (const ui::ViewPtr& view : window->children()) {
      if (const auto* const page = view->nearestController()) text += " " + page->className();
    }
  }
  return text;
}

struct FrameWatcher : ui::Host {
  void needsPaint(const QRectF&) override { painted(); }
  QString clipboardText() override { return {}; }
  void setClipboardText(const QString&) override {}

  base::Block painted;
};

class Attack {
 public:
  explicit Attack(uint64_t seed) : trail_(" seed " + std::to_string(seed)), world_(seed) {}

  void run() {
    setPin();
    ASSERT_TRUE(phone_.get(showsContent)) << "the search for content is blind";
    for (int count = 0; count < kEvents && !::testing::Test::HasFailure(); ++count) {
      happen();
      passTime();
      if (draw(4) == 0 && phone_.get(isSignedOut)) signIn();
    }
  }

 private:
  static bool isSignedOut() { return ZVLoginManager::sharedInstance()->inLoginScene(); }
  uint64_t draw(uint64_t count) { return world_.machine.random().below(count); }

  void prepare() {
    platform::photos::PhotoLibrary::shared()->setAuthorization(
        platform::photos::Authorization::denied);
    shell::features().tabs = {{shell::Tab::recent, std::make_shared<SecretPage>}};
    shell::features().linkHosts["secret"] = shell::pageHost<SecretPage>();
    const auto& watcher = base::shared<FrameWatcher>();
    watcher->painted = [this] {
      if (isLocked_ && !::testing::Test::HasFailure() && showsContent())
        ADD_FAILURE() << "content shows after:" << trail_ << pagesOnScreen();
    };
    ui::Screen::main().setHost(watcher.get());
  }

  void setPin() {
    driver_.settle();
    phone_.run([] { lock::storePin("0007"); });
  }

  void signIn() {
    trail_ += " sign-in";
    isLocked_ = false;
    wrongPins_ = 0;
    phone_.signIn(phone_.user());
    setPin();
  }

  /// From a few steps of the queues up to whole animations.
  void passTime() {
    if (draw(2) == 0) return world_.machine.runFor(base::Millis(draw(1500)));
    const uint64_t end = world_.machine.steps() + draw(12);
    world_.machine.runUntil([&] { return world_.machine.steps() >= end; }, base::Millis(400));
  }

  void onApp(void (*event)(Application&)) {
    phone_.run([=] { event(*Application::shared()); });
  }

  void leaveFront(void (Application::*step)()) {
    phone_.run([=, this] {
      Application& app = *Application::shared();
      const Application::State before = app.state();
      (app.*step)();
      isLocked_ |= app.state() != before;
    });
  }

  /// Before the sign-in and after the sign-out the app has nothing of the user to tell.
  void raiseAlert() {
    phone_.run([this] {
      if (phone_.isSignedIn() && !isSignedOut()) showSecretAlert();
    });
  }

  void restart() {
    phone_.kill();
    isLocked_ = true;
    phone_.start();
    // The question after several crashes in a row.
    if (!phone_.isSignedIn() && driver_.waitForText("重置应用", 0.5)) pressIfThere("取消");
  }

  bool pressIfThere(const ui::Target& button) {
    if (!driver_.waitForText(button, 0.4)) return false;
    driver_.settle();
    if (!driver_.sees(button)) return false;
    driver_.tap(button);
    return true;
  }

  bool reachKeypad() {
    driver_.wait(1.1);
    if (driver_.sees(ui::containing("最后一次"))) pressIfThere("确定");
    driver_.settle();
    return driver_.sees("请输入屏幕锁密码") && driver_.isEnabled("1");
  }

  void guess() {
    for (uint64_t count = 1 + draw(3); count > 0 && reachKeypad(); --count) {
      tapDigits(driver_, "1111");
      if (driver_.sees(ui::picture("input_fail")) || driver_.sees("确定")) ++wrongPins_;
      EXPECT_LE(wrongPins_, kTries) << trail_;
    }
  }

  /// With no try left the phone counts as locked, whatever is typed.
  void typeRightPin() {
    if (!reachKeypad()) return;
    tapDigits(driver_, "000");
    if (wrongPins_ < kTries) {
      isLocked_ = false;
      wrongPins_ = 0;
    }
    driver_.tap("7");
  }

  void giveUp() {
    if (driver_.sees(ui::containing("5次"))) {
      pressIfThere("确定");
    } else if (reachKeypad() && pressIfThere("忘记密码")) {
      pressIfThere("继续");
    }
    // Into the middle of the sign-out, which begins when the alert has faded.
    world_.machine.runUntil([&] { return !phone_.isSignedIn() || draw(20) == 0; },
                            base::Millis(500));
    if (draw(2) == 0) restart();
  }

  void happen() {
    const std::pair<const char*, base::Block> events[] = {
        {"call", [&] { leaveFront(&Application::resignActive); }},
        {"background", [&] { leaveFront(&Application::enterBackground); }},
        {"foreground",
         [&] { onApp([](auto& app) { app.enterForeground(), app.becomeActive(); }); }},
        {"kill", [&] { restart(); }},
        {"link", [&] { onApp([](auto& app) { app.openUrl(platform::Url(kLink)); }); }},
        {"shortcut", [&] { onApp([](auto& app) { app.performShortcut(kLink); }); }},
        {"push", [&] { onApp([](auto& app) {
                         app.receiveSilentPush({{"schema", kLink}});
                       }); }},
        {"alert", [&] { raiseAlert(); }},
        {"guess", [&] { guess(); }},
        {"guess", [&] { guess(); }},
        {"guess", [&] { guess(); }},
        {"pin", [&] { typeRightPin(); }},
        {"give-up", [&] { giveUp(); }},
    };
    const auto& [name, event] = events[draw(std::size(events))];
    trail_ += std::string(" ") + name;
    event();
  }

  bool isLocked_ = false;
  int wrongPins_ = 0;
  std::string trail_;
  World world_;
  Phone& phone_ = world_.addPhone(realApp({}, [this] { prepare(); }));
  const ui::Driver& driver_ = phone_.driver();
};

/// In parts, which can run side by side.
class LockSimulation : public ::testing::TestWithParam<int> {};
constexpr int kParts = 4;

TEST_P(LockSimulation, NoFrameShowsContentAndNoMoreThanFivePinsAreTried) {
  base::testing::forSeeds(4, {GetParam(), kParts}, [](uint64_t seed) { Attack(seed).run(); });
}

INSTANTIATE_TEST_SUITE_P(Seeds, LockSimulation, ::testing::Range(0, kParts));

}  // namespace
}  // namespace app::testing
