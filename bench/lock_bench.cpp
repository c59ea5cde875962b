// links: app_shell platform_ui platform_foundation

#include <cstdio>
#include <vector>

#include "app/features/lock/screen/ScreenLock.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shell/ZVLaunchingManager.h"
#include "app/shell/overlay/ZVOverlayManager.h"
#include "bench/Measure.h"
#include "bench/ScreenProgram.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/view/Label.h"

/// The time from leaving the front to the painted lock, at the scale of the real window, beside
/// painting the frame without the lock.
namespace {

const int kRounds = roundsOr(15);

void paintFrame() {
  ui::Screen::main().picture(ui::Driver::kWindowScale);
}

double median(std::vector<double> times) {
  std::ranges::sort(times);
  return times[times.size() / 2];
}

}  // namespace

int main(int argc, char** argv) {
  const ScreenProgram program(argc, argv);
  const auto window = std::make_shared<ui::Window>();
  window->setBackgroundColor(Qt::white);
  window->add(std::make_shared<ui::Label>("文件 2016"))->sizeToFit();
  window->makeKeyAndVisible();
  // What a running app has behind it.
  paintFrame();
  ZVLoginManager::sharedInstance()->loginState();
  if (!lock::storePin("0007")) return 1;

  const auto& overlay = ZVOverlayManager::sharedInstance();
  std::vector<double> plain;
  std::vector<double> locked;
  for (int round = 0; round < kRounds; ++round) {
    plain.push_back(seconds(paintFrame));
    locked.push_back(seconds([] {
      ZVLaunchingManager::sharedInstance()->appWillResignActive();
      paintFrame();
    }));
    if (overlay->stage() != ZVOverlayStage::screenLock) return 1;
    overlay->hideOverlayWindow();
    ui::Driver().waitUntil([&] { return !overlay->isOverlayWindowShowing(); });
  }
  printRatio("painted lock", "ms", median(locked) * 1e3, "frame alone", median(plain) * 1e3);
  std::printf("the first took %.1f ms\n", locked.front() * 1e3);
  std::fflush(stdout);
  std::_Exit(0);
}
