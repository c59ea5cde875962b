// links: app_shell platform_desk platform_web service_home samples
//
// An account of 100,000 files, half of them photos, and a camera roll of 50,000: the first sign-in,
// a later start, and a tour of the app. Prints the time to the first screen, the longest
// block of the main queue, the memory and the processor time of an idle minute, and what a sign-out
// gives back. It starts itself as the phone, with the libraries of the real program; the cloud runs
// in the parent.
#include <fcntl.h>
#include <sys/stat.h>

#include <QApplication>
#include <QMouseEvent>
#include <QProcess>
#include <QTimer>

#include "app/common/NotificationNames.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shell/AppDelegate.h"
#include "app/shell/FreeMemory.h"
#include "app/shell/tabs/MainFrameViewController.h"
#include "base/Files.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "bench/TimedApplication.h"
#include "platform/desk/PhoneScreen.h"
#include "platform/desk/PhoneWindow.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/view/Screen.h"
#include "platform/web/Browser.h"
#include "samples/Photo.h"
#include "service/account/CloudCaller.h"
#include "service/home/HomeCloud.h"

namespace {

using PhoneApplication = TimedApplication<QApplication>;

constexpr uint64_t kUser = 700'100;
constexpr int kFolders = 100;
const int kFilesInFolder = amountOr(1000);
const int kCameraRoll = amountOr(50'000);
const int kIdleSeconds = amountOr(60);

const std::string kText = "报告";

/// Of this process alone: the web engine's helpers count for themselves.
double residentMegabytes() {
  const std::string status = base::readFile("/proc/self/status").value_or("");
  const size_t at = status.find("VmRSS:");
  return at == std::string::npos ? 0 : std::stod(status.substr(at + 6)) / 1024;
}

class Phone {
 public:
  explicit Phone(const std::filesystem::path& folder) {
    platform::setRootFolder(QString::fromStdString(folder / "phone"));
    platform::setDeployment(*base::Deployment::load(folder / "cloud/deployment"));
    window_.emplace("Zelvar");
    window_->show();
    platform::photos::PhotoLibrary::shared()->setAuthorization(
        platform::photos::Authorization::authorized);
    AppDelegate::launch(*screen_);
  }

  void awaitMainScreen() {
    awaitCondition("main screen", [&] {
      const bool isMain = dynamic_cast<MainFrameViewController*>(screen_->rootController().get());
      return isMain && std::ranges::none_of(ui::Screen::main().windows(), [](const auto& window) {
               return window->level() != ui::WindowLevel::normal && !window->isHidden() &&
                      window->takesTouches();
             });
    });
  }
  void awaitCondition(const char* what, const std::function<bool()>& condition) {
    if (driver_.waitUntil(condition, 600)) return;
    std::fprintf(stderr, "waited in vain for the %s; on the screen: %s\n", what,
                 qUtf8Printable(driver_.texts().join(" | ")));
    std::_Exit(1);
  }
  /// With a mouse event, so that the touch counts as a block.
  void tap(const ui::Target& target) {
    driver_.waitFor(target, 60);
    tap(driver_.frameOf(target).center());
  }
  void tap(QPointF at) {
    desk::PhoneScreen& screen = window_->screen();
    const double zoom = screen.width() / ui::Screen::main().bounds().width();
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
      const bool isDown = type == QEvent::MouseButtonPress;
      QCoreApplication::postEvent(
          &screen, new QMouseEvent(type, at * zoom, at * zoom, Qt::LeftButton,
                                   isDown ? Qt::LeftButton : Qt::NoButton, Qt::NoModifier));
      driver_.wait(0.05);
    }
    driver_.settle();
  }
  void flick() { driver_.drag({180, 550}, {180, 100}, 0.1); }
  const ui::Driver& driver() const { return driver_; }

  void report(const char* what, double sinceMs) {
    std::printf("%-32s %6.0f ms  longest main block %3.0f ms (processor %3.0f)  memory %.0f MB\n",
                what, clockMilliseconds(CLOCK_MONOTONIC) - sinceMs,
                PhoneApplication::longest.load(), PhoneApplication::longestCpu.load(),
                residentMegabytes());
    std::fflush(stdout);
    PhoneApplication::longest = PhoneApplication::longestCpu = 0;
  }

 private:
  const std::shared_ptr<ui::Window> screen_ = std::make_shared<ui::Window>();
  std::optional<desk::PhoneWindow> window_;
  const ui::Driver driver_;
};

void signIn(Phone& phone, const QString& code, double beginMs) {
  bool isCached = false;
  platform::Observer observer;
  observer.observe(kCloudAlbumFetchFinishedNotification, [&](const platform::Notification& note) {
    const auto files = note.value(kCloudAlbumFileListKey).value<ZelvarFileList>();
    isCached = isCached || files.size() == kFolders * kFilesInFolder / 2;
  });
  ZVLoginManager::sharedInstance()->loginWithGabbloCode(code, {});
  phone.awaitMainScreen();
  phone.report("first sign-in: first screen", beginMs);
  phone.awaitCondition("whole list of photos", [&] { return isCached; });
  phone.report("first sign-in: all is cached", beginMs);
}

void tour(Phone& phone) {
  const ui::Driver& driver = phone.driver();
  const auto step = [&](const char* what, const std::function<void()>& walk) {
    const double beginMs = clockMilliseconds(CLOCK_MONOTONIC);
    walk();
    phone.report(what, beginMs);
  };
  step("tour: files", [&] {
    phone.tap("文件");
    driver.waitFor("99", 60);
  });
  step("tour: a folder", [&] {
    phone.tap("99");
    driver.waitFor(ui::containing("IMG_"), 60);
    phone.flick();
    driver.settle();
    phone.tap(ui::picture("navbar_ic_back"));
  });
  step("tour: photos", [&] {
    phone.tap("照片");
    driver.wait(2);
    for (int i = 0; i < 5; ++i) phone.flick();
    driver.settle();
  });
  step("tour: a picture", [&] {
    phone.tap(QPointF(180, 300));
    driver.wait(1);
    phone.tap(ui::picture("navbar_ic_back"));
  });
  step("tour: search", [&] {
    platform::Application::shared()->openUrl(platform::Url("zelvar://search"));
    driver.wait(1);
    const QString number = QString::number(kFolders * kFilesInFolder / 2);
    for (const QChar digit : number) driver.type(digit);
    driver.waitFor("IMG_" + number + ".JPG", 60);
    phone.tap("取消");
  });
  step("tour: me", [&] { phone.tap("我"); });
  step("tour: 20 s of backup", [&] {
    CloudSettingManager::sharedManager()->setBackupAssetType(3);
    phone.tap("最近");
    driver.wait(20);
    CloudSettingManager::sharedManager()->setBackupAssetType(0);
  });
}

void signOut(Phone& phone) {
  const double beginMs = clockMilliseconds(CLOCK_MONOTONIC);
  ZVLoginManager::sharedInstance()->logoutWithTips();
  phone.awaitCondition("sign-out", [] { return !ZVLoginManager::sharedInstance()->hasSession(); });
  phone.driver().wait(15);
  phone.report("15 s after the sign-out", beginMs);
}

void idle() {
  const double begin = clockMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
  const double beginMs = clockMilliseconds(CLOCK_MONOTONIC);
  QTimer::singleShot(kIdleSeconds * 1000, [] { QApplication::quit(); });
  QApplication::exec();
  const double passed = clockMilliseconds(CLOCK_MONOTONIC) - beginMs;
  const double busy = clockMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - begin;
  std::printf("an idle minute takes %.2f %% of one core\n", busy / passed * 100);
}

/// With an authorisation code it signs in; without one it is a later start.
int runPhone(int argc, char** argv) {
  const double beginMs = clockMilliseconds(CLOCK_MONOTONIC);
  FreeMemory::limit();
  web::prepare({"zelvar"});
  const PhoneApplication application(argc, argv);
  const platform::MainQueue mainQueue;
  FreeMemory freeMemory;
  web::install();
  Phone phone(argv[1]);
  if (argc > 2) {
    signIn(phone, argv[2], beginMs);
  } else {
    phone.awaitMainScreen();
    phone.report("later start: first screen", beginMs);
    phone.driver().wait(20);  // the lists are compared with the cloud
    phone.report("later start: 20 s later", beginMs);
    tour(phone);
    phone.driver().wait(20);
    idle();
    signOut(phone);
  }
  std::fflush(stdout);
  std::_Exit(0);
}

/// Before the cloud starts, which brings each change to the disk.
void fillCloud(const std::filesystem::path& folder, const std::vector<std::string>& pictures) {
  service::Cloud cloud(folder);
  service::CloudCaller user(cloud, kUser);
  for (int number = 0; number < kFolders; ++number) {
    const std::string parent = user.makeFolder(user.root(), std::to_string(number));
    for (int file = 0; file < kFilesInFolder; ++file) {
      const int each = number * kFilesInFolder + file;
      if (each % 2) {
        user.addFile(parent, "报告 " + std::to_string(each) + ".docx", kText);
        continue;
      }
      zelvar::FileExtInfo media;
      media.set_taken_time(1'700'000'000'000 - each * 1'800'000LL);
      user.addFile(parent, "IMG_" + std::to_string(each) + ".JPG",
                   pictures[each / 2 % pictures.size()], media);
    }
  }
}

void fillCameraRoll(const std::filesystem::path& folder, const std::vector<std::string>& pictures) {
  for (int number = 0; number < kCameraRoll; ++number) {
    const std::filesystem::path path = folder / ("ROLL_" + std::to_string(number) + ".JPG");
    const auto file = base::File::open(path, base::FileMode::write);
    if (!file || !file->write(pictures[number % pictures.size()] + std::to_string(number))) {
      std::abort();
    }
    const timespec taken{1'500'000'000 + number * 3600, 0};
    const timespec times[2] = {taken, taken};
    ::utimensat(AT_FDCWD, path.c_str(), times, 0);
  }
}

void startPhone(const QStringList& arguments) {
  if (QProcess::execute(QCoreApplication::applicationFilePath(), arguments) != 0) std::exit(1);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc > 1) return runPhone(argc, argv);
  const QGuiApplication application(argc, argv);  // the cloud draws avatars
  const base::testing::TempFolder folder;
  const QString path = QString::fromStdString(folder.path());
  std::vector<std::string> pictures;
  for (samples::Photo motif : samples::trips(3, 1)) {
    motif.size = {320, 240};
    motif.taken = {};  // so that each file's own time counts
    pictures.push_back(motif.jpeg());
  }
  // The contents first: a cloud that starts without them takes the files for lost.
  {
    service::HomeCloud home(folder / "cloud");
    for (const std::string& picture : pictures) home.content().add(picture);
    home.content().add(kText);
  }
  fillCloud(folder / "cloud", pictures);
  service::HomeCloud home(folder / "cloud");
  platform::setRootFolder(path + "/phone");
  fillCameraRoll(platform::photosFolder().toStdString(), pictures);
  startPhone({path, QString::fromStdString(home.access().authorise(kUser))});
  startPhone({path});
}
