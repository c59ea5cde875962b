#include <sys/file.h>

#include <QApplication>
#include <QCommandLineParser>
#include <QDesktopServices>
#include <QFileInfo>
#include <QThread>
#include <cstdio>

#include "app/services/account/LastLogin.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shared/screens/web/WebViewController.h"
#include "app/shared/share/partners/KXSharing.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/shell/AppDelegate.h"
#include "app/shell/FreeMemory.h"
#include "app/shell/ShownPage.h"
#include "app/shell/ZVLaunchingManager.h"
#include "app/shell/splash/LaunchPage.h"
#include "base/Files.h"
#include "base/Log.h"
#include "base/Process.h"
#include "companions/GabbloApp.h"
#include "companions/KXApp.h"
#include "companions/OfficeApp.h"
#include "platform/desk/PhoneMenu.h"
#include "platform/desk/PhoneScreen.h"
#include "platform/desk/PhoneWindow.h"
#include "platform/desk/ScreenReader.h"
#include "platform/events/Application.h"
#include "platform/events/Relaunch.h"
#include "platform/events/TerminationSignals.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Dates.h"
#include "platform/net/HttpClient.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/view/Pictures.h"
#include "platform/web/Browser.h"
#include "samples/Photo.h"
#include "samples/Video.h"
#include "sdk/link/facade/NewQelSdkHelper.h"
#include "sdk/login/store/LoginDeployment.h"

using platform::Application;
using platform::Queue;

namespace {

constexpr int kSamplePhotos = 24;
constexpr double kCloudCheckSeconds = 2;
constexpr int kMostNaps = 1000;
/// Ends the event loop; no status of the process.
constexpr int kRelaunch = -2;

void complain(const QString& text) {
  std::fprintf(stderr, "%s\n", qUtf8Printable(text));
}

/// While the application is made. Without a display, Qt would advise to install the program anew,
/// and abort. Its warnings tell of OpenGL, which is switched off.
void complainOfDisplay(QtMsgType type, const QMessageLogContext&, const QString&) {
  if (type != QtFatalMsg) return;
  complain(
      "The display cannot be reached. Without DISPLAY and WAYLAND_DISPLAY, ./run takes a client "
      "through the cloud in the terminal.");
  std::_Exit(1);
}

void describeOptions(QCommandLineParser& parser) {
  parser.setApplicationDescription("Zelvar: personal cloud storage, in a phone-size window.");
  parser.addHelpOption();
  parser.addOptions({
      {"settings", "The cloud's deployment file (else ZELVAR_DEPLOYMENT).", "file"},
      {"phone", "The folder in which this phone keeps its data (else ZELVAR_PHONE).", "folder"},
      {"photos", "A folder of your own as the camera roll.", "folder"},
      {"sample-photos", "Fills the camera roll of a new phone with made-up photos."},
      {"title", "The window's title.", "text", "Zelvar"},
      {"screen-reader", "Tells a test through this new socket what is on the screen.", "socket"},
  });
  parser.addPositionalArgument("link", "A link to open after the start.", "[link]");
}

/// People tell their phones apart by these names: the folders of their backups, the devices on the
/// clipboard page. A real phone gives its model there.
void namePhone(const QString& name) {
  platform::DeviceFacts facts = platform::DeviceFacts::current();
  facts.name = facts.model = name;
  platform::DeviceFacts::set(facts);
}

/// Also before a sign-in. Anybody can make a link: one to a file or a script gives no page.
void openInPhone(const platform::Url& url) {
  const auto page =
      WebViewController::viewControllerWithUserInfos({{"url", QVariant::fromValue(url)}});
  if (page) shell::openPage(page, ZVTransitionType::modal);
}

void openOnDesktop(const platform::Url& url) {
  if (QDesktopServices::openUrl(url.toQUrl())) return;
  if (!url.scheme().startsWith("http")) return ZVMessageTip::error("电脑上没有能打开它的程序");
  openInPhone(url);  // the computer has no browser
}

/// Links that leave the app go to the desktop's own programs, and to those that play the partners.
void installOtherApps(QMainWindow& window) {
  for (const char* const scheme : {"http", "https", "mailto", "file"}) {
    Application::shared()->urlOpener().install(scheme, openOnDesktop);
  }
  // The messenger's own browser: the cloud gives the pages that it shares through to phones alone.
  Application::shared()->urlOpener().install("mkxbrowser", [](const platform::Url& link) {
    openInPhone(platform::Url(link.text().section("url=", 1)));
  });
  using companions::CompanionApp;
  const std::shared_ptr<CompanionApp> apps[] = {CompanionApp::install<companions::GabbloApp>(),
                                                CompanionApp::install<companions::KXApp>(),
                                                CompanionApp::install<companions::OfficeApp>()};
  for (const auto& app : apps) {
    desk::addOtherApp(window, app->name(),
                      [app](bool isInstalled) { app->setInstalled(isInstalled); });
  }
}

void addSamplePhotos() {
  Queue::global().async([folder = platform::photosFolder().toStdString(), now = platform::now()] {
    samples::saveInto(folder, samples::cameraRoll(kSamplePhotos, now));
    const std::string video = samples::video(3);
    if (video.empty() || !base::replaceFile(folder + "/MOV_5000.MP4", video)) {
      base::logWarning("samples", "the camera roll gets no sample video");
    }
  });
}

std::pair<QString, quint16> cloudAddress(const base::Deployment& settings) {
  return {QString::fromStdString(settings.text("access.domain.1")),
          QString::fromStdString(settings.text("access.ports")).section(',', 0, 0).toUShort()};
}

/// A cloud whose ports were taken meanwhile comes back on others, and one that was put back from a
/// copy in another folder of the same name. At a new one, the app begins anew: nobody is signed in
/// there.
void followCloud(const std::filesystem::path& path) {
  const auto settings = base::Deployment::load(path);
  if (!settings) return;
  const account::LastLogin& login = account::LastLogin::shared();
  if (login.isOf(*platform::deployment()) && !login.isOf(*settings)) {
    Application::shared()->terminate();  // saves what is being written
    return platform::requestRelaunch();
  }
  const auto before = cloudAddress(*platform::deployment());
  platform::setDeployment(*settings);
  base::shared<LoginDeployment>()->set(*settings);
  if (cloudAddress(*settings) == before) return;
  const auto [host, port] = cloudAddress(*settings);
  NewQelSdkHelper::sharedInstance()->setTestIp(host, port, false);
}

/// The app retries in silence, as it should on the road. At home, a cloud that refuses the
/// connection has not been started, and the user can do something about that.
void checkThatCloudListens() {
  const auto [host, port] = cloudAddress(*platform::deployment());
  const QString address = QString("%1:%2").arg(host).arg(port);
  const platform::HttpRequest question{.method = "HEAD", .url = "http://" + address + '/'};
  platform::HttpClient().fetch(question, [address](const auto&, const platform::Error& error) {
    if (error.code != platform::httpRefused) return;
    complain(QString("No cloud answers at %1. Is it running?").arg(address));
    const auto alert = ui::Alert::make("无法连接到云端", address + " 没有响应，请确认云端已启动");
    alert->addCancel("知道了");
    alert->show();
  });
}

int showMissingSettings(ui::Window& screen, const QString& path) {
  complain(QString("There are no settings of a cloud in %1. Start with ./run, or name the file "
                   "with --settings.")
               .arg(path));
  screen.setRootController(
      std::make_shared<LaunchPage>("没有找到云端的设置，请先启动云端\n" + path));
  screen.makeKeyAndVisible();
  QApplication::exec();
  return 1;
}

/// The window has gone, but the last words may be on their way from an editor to the cloud. It
/// waits by turns, not by the clock: a paste in front of them holds one turn up until another
/// program has handed over its text.
void waitForLastWords() {
  for (int naps = kMostNaps; Application::shared()->isEndDelayed() && naps > 0; --naps) {
    QCoreApplication::processEvents();
    QThread::msleep(2);
  }
}

int runPhone(const QCommandLineParser& options, bool isNewPhone) {
  QApplication::setWindowIcon(QPixmap::fromImage(ui::namedPicture("AppLaunch").pixels()));
  desk::PhoneWindow window(options.value("title"));
  const auto screen = std::make_shared<ui::Window>();
  window.show();
  std::optional<desk::ScreenReader> reader;
  if (options.isSet("screen-reader")) {
    reader.emplace(window.screen(), options.value("screen-reader"));
  }

  const std::filesystem::path path = options.isSet("settings")
                                         ? options.value("settings").toStdString()
                                         : base::Deployment::defaultPath().string();
  auto settings = base::Deployment::load(path);
  if (!settings) return showMissingSettings(*screen, QString::fromStdString(path));
  platform::setDeployment(std::move(*settings));

  installOtherApps(window);
  Application::shared()->setPushToken(platform::deviceIdentifier().toUtf8());
  platform::photos::PhotoLibrary::shared()->watchFolder();
  if (isNewPhone && options.isSet("sample-photos") && !options.isSet("photos")) addSamplePhotos();
  AppDelegate::launch(*screen, {.url = platform::Url(options.positionalArguments().value(0))});

  Queue::main().after(kCloudCheckSeconds, &checkThatCloudListens);
  FreeMemory freeMemory;
  platform::Observer observer;
  observer.observe(platform::kRelaunchRequested,
                   [](const auto&) { QApplication::exit(kRelaunch); });
  observer.observe("QelConnectionStatus", [path](const auto&) { followCloud(path); });
  const int status = QApplication::exec();
  waitForLastWords();
  if (status != kRelaunch) NewQelSdkHelper::sharedInstance()->flushLog();
  return status;
}

/// The link of the first start is not opened again. Returns only on failure.
int relaunch(QStringList arguments, const QCommandLineParser& options) {
  arguments.front() = QApplication::applicationFilePath();
  for (const QString& link : options.positionalArguments()) arguments.removeOne(link);
  platform::replaceProcess(arguments);
  complain("The program could not be started again.");
  return 1;
}

}  // namespace

int main(int argc, char** argv) {
  FreeMemory::limit();
  ZVLaunchingManager::sharedInstance();
  platform::TerminationSignals::block();
  web::prepare({"zelvar", "zelvaroffice", "zelvaroauth", "jsbridge", "openjsbridge", "MWWebViewKit",
                "auth", partners::kx::kPlatformScheme});
  QStringList arguments;  // all of them: the application takes out what it knows, such as the title
  for (int i = 0; i < argc; ++i) arguments << QString::fromLocal8Bit(argv[i]);
  qInstallMessageHandler(&complainOfDisplay);
  const QApplication application(argc, argv);
  // As browsers do. In Qt's 400 ms, a calm hand selects no word.
  QApplication::setDoubleClickInterval(std::max(500, QApplication::doubleClickInterval()));
  const platform::TerminationSignals terminationSignals;
  const platform::MainQueue mainQueue;
  platform::catchQtMessages();
  web::install();

  QCommandLineParser options;
  describeOptions(options);
  options.process(application);
  if (options.isSet("phone")) {
    platform::setRootFolder(options.value("phone"));
    namePhone(QFileInfo(platform::rootFolder()).fileName());
  }
  if (options.isSet("photos")) {
    if (!platform::files::isFolder(options.value("photos"))) {
      complain(options.value("photos") + " is no folder.");
      return 2;
    }
    platform::setPhotosFolder(options.value("photos"));
  }

  const bool isNewPhone = platform::files::list(platform::documentsFolder()).isEmpty() &&
                          platform::files::list(platform::photosFolder()).isEmpty();
  // The folder itself is locked: that needs no write, and a full phone must start to be cleaned.
  const auto lock = base::File::open(platform::rootFolder().toStdString(), base::FileMode::read);
  if (!lock) {
    complain(QString("Cannot open %1.").arg(platform::rootFolder()));
    return 1;
  }
  if (::flock(lock->descriptor(), LOCK_EX | LOCK_NB) != 0) {
    complain(QString("The phone in %1 is running already.").arg(platform::rootFolder()));
    return 1;
  }
  const int status = runPhone(options, isNewPhone);
  ::flock(lock->descriptor(), LOCK_UN);
  // As on a phone, the process just ends: everything is on disk, and the workers are not joined.
  std::fflush(nullptr);
  std::_Exit(status == kRelaunch ? relaunch(arguments, options) : status);
}
