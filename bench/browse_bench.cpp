// links: app_files app_picker app_tasks service_home service_account platform_ui
//
// The time to the first painted rows of a cached folder, of a category and of the photo picker,
// beside the source of their data alone, and the longest block of the main queue. On one core.
#include <sched.h>

#include <QGuiApplication>

#include "app/features/files/categories/ZVDocumentViewController.h"
#include "app/features/files/directory/ZVDirectoryViewController.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/picker/ZVImagePickerViewController.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "bench/SignedInPhone.h"
#include "bench/TimedApplication.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/queues/MainQueue.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Window.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "service/account/CloudCaller.h"

namespace {

using PhoneApplication = TimedApplication<QGuiApplication>;

constexpr int kFolders = 10;
const int kFolderSize = amountOr(10'000);
const int kPhotos = amountOr(50'000);
constexpr int kDocuments = 1;

void keepToOneCore() {
  cpu_set_t core;
  CPU_ZERO(&core);
  CPU_SET(sched_getcpu(), &core);
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    sched_setaffinity(std::stoi(thread.path().filename()), sizeof core, &core);
  }
}

/// Milliseconds of the whole program's processor time, which a busy machine does not stretch.
double timeOf(const base::Block& work) {
  const double begin = clockMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
  work();
  return clockMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - begin;
}

using MakeList = std::function<std::shared_ptr<ZVCollectionViewController>()>;

void measure(const char* what, size_t items, const MakeList& make, double alone) {
  std::shared_ptr<ZVCollectionViewController> list;
  const auto holds = [&](size_t least) {
    bool enough = false;
    onMain([&] { enough = list->itemCount() >= least; });
    return enough;
  };
  PhoneApplication::longestCpu = 0;
  const double firstRows = timeOf([&] {
    onMain([&] {
      ui::Screen::main().keyWindow()->setRootController(
          std::make_shared<ui::NavigationController>(list = make()));
    });
    while (!holds(1)) base::pause(base::Millis(2));
    onMain([] { ui::Screen::main().picture(); });
  });
  base::pause(base::Millis(4000));  // for the later answers
  if (!holds(items)) std::abort();
  printRatio(std::string("first rows, ") + what, "ms", firstRows, "their source alone", alone);
  std::printf("longest block of the main thread: %.0f ms\n", PhoneApplication::longestCpu.load());
  onMain([&] { list = nullptr; });
}

/// Returns when the request has given the first answer for which `isAwaited` holds.
template <class Request, class Test>
void await(const Request& request, const Test& isAwaited) {
  const base::Signal answered;
  request([=](const auto&... answer) {
    if (isAwaited(answer...)) answered.raise();
  });
  answered.wait();
}

/// Before the cloud starts, which brings each change to the disk. Gives the last of the folders.
ZelvarDirPtr fillCloud(const std::filesystem::path& path) {
  std::filesystem::create_directories(path);
  service::Cloud accounts(path);
  service::CloudCaller cloud(accounts, kUser);
  const auto dir = std::make_shared<ZelvarDir>();
  for (int folder = 0; folder < kFolders; ++folder) {
    const std::string key = cloud.makeFolder(cloud.root(), std::to_string(folder));
    for (int file = 0; file < kFolderSize; ++file) {
      cloud.addFile(key, "报告 " + std::to_string(folder * kFolderSize + file) + ".docx", "text");
    }
    dir->setDirkey(QByteArray::fromStdString(key));
  }
  return dir;
}

void measureLists(const ZelvarDirPtr& dir) {
  const auto sdk = base::shared<ZelvarSDK>();
  const auto folder = [&](auto block) { sdk->fetchDirFileList(dir->dirkey(), block); };
  const auto category = [&](auto block) { sdk->fetchFileList(true, kDocuments, block); };
  const auto isLast = [](auto&, auto&, bool finished, auto&...) { return finished; };
  await(folder, isLast);
  await([&](auto block) { sdk->fetchFileListRecursively(kDocuments, block); }, isLast);
  keepToOneCore();

  const auto root = [&](auto block) { sdk->fetchDirFileList({}, block); };
  const double rootAlone = timeOf([&] { await(root, isLast); });
  // The user comes from the root, which has loaded the fonts and icons.
  measure(
      "the root", kFolders, [] { return std::make_shared<ZVDirectoryViewController>(); },
      rootAlone);

  // Both times from the database.
  const auto alone = [&](const auto& request, const auto& hasRows) {
    sdk->reset();
    const double taken = timeOf([&] { await(request, hasRows); });
    await(request, isLast);
    sdk->reset();
    return taken;
  };
  const double folderAlone =
      alone(folder, [](auto&, auto& files, auto&...) { return !files.isEmpty(); });
  measure(
      "folder of 10,000", kFolderSize,
      [&] { return std::make_shared<ZVDirectoryViewController>(dir); }, folderAlone);

  const double categoryAlone =
      alone(category, [](auto& files, auto&...) { return !files.isEmpty(); });
  measure(
      "category of 100,000", 1,  // it is loaded page after page
      [] { return std::make_shared<ZVDocumentViewController>(); }, categoryAlone);
}

void measurePicker() {
  const auto& albums = ZVAlbumsManager::sharedInstance();
  base::wait([&] { return albums->albumsStatus() == ZVAlbumsManager::Status::complete; });
  const double alone = timeOf([&] {
    ZVAlbumFileListHandleForIPhone(*albums->groups().front(), ZVAssetFilterType::both).fileList();
  });
  using Picker = ZVImagePickerViewController;
  measure(
      "picker over 50,000", kPhotos, [] { return std::make_shared<Picker>(Picker::Options{}); },
      alone);
}

}  // namespace

int main(int count, char** arguments) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const PhoneApplication application(count, arguments);
  const platform::MainQueue main;
  const base::testing::TempFolder folder;
  const ZelvarDirPtr dir = fillCloud(folder / "cloud");
  service::HomeCloud home(folder / "cloud");
  home.content().add("text");
  platform::setRootFolder(QString::fromStdString(folder / "phone"));
  platform::setDeployment(home.deployment());
  const ui::ImageHost host;
  TZImageConfig::config();
  std::make_shared<ui::Window>()->makeKeyAndVisible();
  base::globalExecutor()->post([&] {
    writePhotos("IMG_", kPhotos, 100, 1'400'000'000, 3600);
    signIn(home);
    measureLists(dir);
    measurePicker();
    std::fflush(stdout);
    std::error_code ignored;
    std::filesystem::remove_all(folder.path(), ignored);
    std::_Exit(0);
  });
  return QGuiApplication::exec();
}
