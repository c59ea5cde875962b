// links: app_transfers app_tasks service_home service_account platform_ui
//
// The longest block of the main queue while 2,000 uploads and then 2,000 downloads run with the
// transfer list open, which is painted anew for each frame.
#include <QGuiApplication>
#include <QPainter>

#include "app/services/account/ZVUserManager.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/transfers/ZVTaskTableViewController.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "bench/SignedInPhone.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

constexpr int kFiles = 2000;
constexpr base::Millis kFrame(16);

/// Times each event of the main thread, with all that it waits for.
class TimedApplication final : public QGuiApplication {
 public:
  using QGuiApplication::QGuiApplication;

  bool notify(QObject* receiver, QEvent* event) override {
    const int64_t begin = base::clock().monotonicUs();
    const bool handled = QGuiApplication::notify(receiver, event);
    longestBlock = std::max<int64_t>(longestBlock, base::clock().monotonicUs() - begin);
    return handled;
  }

  static inline std::atomic<int64_t> longestBlock = 0;
};

void paintFrame() {
  static QImage screen(750, 1334, QImage::Format_RGB32);
  ui::Screen::main().layoutNow();
  QPainter painter(&screen);
  ui::Screen::main().paint(painter, ui::Screen::main().bounds());
}

void measure(const char* what, const ZVTaskManager& manager, const base::Block& start) {
  onMain([] {
    ui::Screen::main().keyWindow()->setRootController(
        std::make_shared<ui::NavigationController>(std::make_shared<ZVTaskTableViewController>()));
    paintFrame();
  });
  base::pause(base::Millis(300));
  TimedApplication::longestBlock = 0;
  int frames = 0;
  const double time = seconds([&] {
    start();
    for (; manager.hasRunningTask(); ++frames) {
      onMain(paintFrame);
      base::pause(kFrame);
    }
  });
  if (manager.finishList().size() != kFiles) std::abort();
  std::printf("%-16s %.2f s  %d frames  longest main block %.1f ms  (limit 16)\n", what, time,
              frames, static_cast<double>(TimedApplication::longestBlock) / 1000);
}

void measureBoth(const std::filesystem::path& folder) {
  std::filesystem::create_directories(folder);
  const QByteArray root = ZVUserManager::sharedInstance()->user()->mainkey();
  measure("2000 uploads", *ZVUploadManager::sharedInstance(), [&] {
    for (int i = 0; i < kFiles; ++i) {
      const std::filesystem::path path = folder / (std::to_string(i) + ".txt");
      if (!base::replaceFile(path, base::random().bytes(10'000), base::Durable::process)) {
        std::abort();
      }
      ZVUploadManager::sharedInstance()->uploadFile(path.c_str(), path.filename().c_str(), root,
                                                    false);
    }
  });
  const auto files = std::make_shared<ZelvarFileList>();
  const base::Signal listed;
  base::shared<ZelvarSDK>()->fetchDirFileList(
      root, [=](auto, const auto& found, bool finished, auto, const auto&) {
        if (!finished) return;
        *files = found;
        listed.raise();
      });
  listed.wait();
  measure("2000 downloads", *ZVDownloadManager::sharedInstance(), [&] {
    for (const ZelvarFilePtr& file : *files) {
      ZVDownloadManager::sharedInstance()->startTask(std::make_shared<ZVDownloadTaskInfo>(file));
    }
  });
}

}  // namespace

int main(int count, char** arguments) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const TimedApplication application(count, arguments);
  const platform::MainQueue main;
  const base::testing::TempFolder folder;
  service::HomeCloud home(folder / "cloud");
  home.cloud().addUser(kUser, "Ada");
  platform::setRootFolder(QString::fromStdString(folder / "phone"));
  platform::setDeployment(home.deployment());
  const ui::ImageHost host;
  TZImageConfig::config();
  std::make_shared<ui::Window>()->makeKeyAndVisible();
  base::globalExecutor()->post([&] {
    signIn(home);
    for (const auto& service : tasks::services()) service->willLogin();
    measureBoth(folder / "files");
    std::fflush(stdout);
    std::error_code ignored;
    std::filesystem::remove_all(folder.path(), ignored);
    std::_Exit(0);
  });
  return QGuiApplication::exec();
}
