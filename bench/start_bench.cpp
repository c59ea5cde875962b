// links: app_shell platform_desk platform_web service_home
//
// From the start of the process to the first painted screen of a signed-in user who has 100,000
// files in the cache, beside bare_window_bench. It starts itself as the phone, with the libraries
// of the real program. The launch picture's fade, another 0.3 s, is not counted.
#include <QApplication>
#include <QProcess>

#include "app/common/NotificationNames.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shell/AppDelegate.h"
#include "app/shell/tabs/MainFrameViewController.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "platform/desk/PhoneScreen.h"
#include "platform/desk/PhoneWindow.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/view/Screen.h"
#include "platform/web/Browser.h"
#include "service/account/CloudCaller.h"
#include "service/home/HomeCloud.h"

namespace {

constexpr uint64_t kUser = 700'100;
constexpr int kFolders = 100;
const int kFilesInFolder = amountOr(1000);
const int kRounds = roundsOr(7);

[[noreturn]] void finish(const char* line) {
  platform::Application::shared()->terminate();
  std::puts(line);
  std::fflush(stdout);
  std::_Exit(0);
}

/// The launch picture lets touches through as soon as it begins to fade.
bool isCovered() {
  return std::ranges::any_of(ui::Screen::main().windows(), [](const auto& window) {
    return window->level() != ui::WindowLevel::normal && !window->isHidden() &&
           window->takesTouches();
  });
}

/// Ends the program after the first paint of a main screen that can be used.
class PaintWatcher final : public QObject {
 public:
  explicit PaintWatcher(const ui::Window& screen) : screen_(screen) {}

  bool eventFilter(QObject*, QEvent* event) override {
    const bool isMain = dynamic_cast<MainFrameViewController*>(screen_.rootController().get());
    if (event->type() == QEvent::Paint && isMain && !isCovered()) {
      platform::Queue::main().async([] { finish("painted"); });
    }
    return false;
  }

 private:
  const ui::Window& screen_;
};

/// With an authorisation code it signs in and fills the cache instead.
int runPhone(int argc, char** argv) {
  const std::filesystem::path folder = argv[1];
  const QString code = argc > 2 ? argv[2] : "";
  web::prepare({"zelvar"});
  const QApplication application(argc, argv);
  const platform::MainQueue mainQueue;
  web::install();
  platform::setRootFolder(QString::fromStdString(folder / "phone"));
  platform::setDeployment(*base::Deployment::load(folder / "cloud/deployment"));
  desk::PhoneWindow window("Zelvar");
  const auto screen = std::make_shared<ui::Window>();
  window.show();
  AppDelegate::launch(*screen);

  PaintWatcher watcher(*screen);
  platform::Observer observer;
  if (code.isEmpty()) {
    window.screen().installEventFilter(&watcher);
  } else {
    platform::photos::PhotoLibrary::shared()->setAuthorization(
        platform::photos::Authorization::authorized);
    observer.observe(kCloudAlbumFetchFinishedNotification, [](const platform::Notification& note) {
      const auto files = note.value(kCloudAlbumFileListKey).value<ZelvarFileList>();
      finish(files.size() == kFolders * kFilesInFolder ? "cached" : "incomplete");
    });
    ZVLoginManager::sharedInstance()->loginWithGabbloCode(code, {});
  }
  return QApplication::exec();
}

/// Before the cloud starts, which brings each change to the disk.
void fillCloud(const std::filesystem::path& folder) {
  service::Cloud cloud(folder);
  service::CloudCaller user(cloud, kUser);
  for (int number = 0; number < kFolders; ++number) {
    const std::string parent = user.makeFolder(user.root(), std::to_string(number));
    for (int file = 0; file < kFilesInFolder; ++file) {
      user.addFile(parent, "IMG_" + std::to_string(file) + ".JPG", "picture");
    }
  }
}

double secondsUntil(const QByteArray& line, const QString& program, const QStringList& arguments) {
  QProcess process;
  const double taken = seconds([&] {
    process.start(program, arguments);
    process.waitForReadyRead(600'000);
  });
  process.waitForFinished();
  if (process.readAllStandardOutput().trimmed() != line) std::abort();
  return taken;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc > 1) return runPhone(argc, argv);
  const QGuiApplication application(argc, argv);  // the cloud draws avatars
  const QString self = QCoreApplication::applicationFilePath();
  const QString bare = QCoreApplication::applicationDirPath() + "/bare_window_bench";
  const base::testing::TempFolder folder;
  const QString path = QString::fromStdString(folder.path());

  // The contents first: a cloud that starts without them takes the files for lost.
  service::HomeCloud(folder / "cloud").content().add("picture");
  fillCloud(folder / "cloud");
  service::HomeCloud home(folder / "cloud");
  secondsUntil("cached", self, {path, QString::fromStdString(home.access().authorise(kUser))});

  double ours = 1e9;
  double limit = 1e9;
  for (int round = 0; round < kRounds; ++round) {
    limit = std::min(limit, secondsUntil("painted", bare, {}));
    ours = std::min(ours, secondsUntil("painted", self, {path}));
  }
  printRatio("first screen", "ms", ours * 1e3, "bare window", limit * 1e3);
}
