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
constexpr int kFolderSize = 10'000;
constexpr int kPhotos = 50'000;
constexpr int kDocuments = 1;

void keepToOneCore() {
  cpu_set_t core;
  CPU_ZERO(&core);
  CPU_SET(sched_getcpu(), &core);
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    sched_setaffinity(std::stoi(thread.path().filename()), sizeof core, &core);
  }
}

/// With the whole program's processor time, which a busy machine does not stretch.
std::string timeOf(const base::Block& work) {
  const double begin = clockMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
  const double wall = seconds(work) * 1000;
  const double cpu = clockMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - begin;
  return QString("%1 ms (processor %2)").arg(wall, 0, 'f', 0).arg(cpu, 0, 'f', 0).toStdString();
}

using MakeList = std::function<std::shared_ptr<ZVCollectionViewController>()>;

void measure(const char* what, size_t items, const MakeList& make, const std::string& alone) {
  std::shared_ptr<ZVCollectionViewController> list;
  const auto holds = [&](size_t least) {
    bool enough = false;
    onMain([&] { enough = list->itemCount() >= least; });
    return enough;
  };
  PhoneApplication::longestCpu = 0;
  const std::string firstRows = timeOf([&] {
    onMain([&] {
      ui::Screen::main().keyWindow()->setRootController(
          std::make_shared<ui::NavigationController>(list = make()));
    });
    while (!holds(1)) base::pause(base::Millis(2));
    onMain([] { ui::Screen::main().picture(); });
  });
  base::pause(base::Millis(4000));  // for the later answers
  if (!holds(items)) std::abort();
  std::printf("%-22s first rows %s  its source alone %s  longest main block %.0f ms\n", what,
              firstRows.c_str(), alone.c_str(), PhoneApplication::longestCpu.load());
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

/// Gives the last of the folders.
ZelvarDirPtr fillCloud(service::HomeCloud& home) {
  service::CloudCaller cloud(home.cloud(), kUser);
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
  const auto category = [&](auto block) { sdk->fetchFileListRecursively(kDocuments, block); };
  const auto isLast = [](auto&, auto&, bool finished, auto&...) { return finished; };
  await(folder, isLast);
  await(category, isLast);
  keepToOneCore();

  // The user comes from the root, which has loaded the fonts and icons.
  measure(
      "root, the first screen", kFolders,
      [] { return std::make_shared<ZVDirectoryViewController>(); }, "not measured");

  sdk->reset();  // so that the folder comes from the database
  const std::string folderAlone =
      timeOf([&] { await(folder, [](auto&, auto& files, auto&...) { return !files.isEmpty(); }); });
  await(folder, isLast);
  sdk->reset();
  measure(
      "folder of 10,000", kFolderSize,
      [&] { return std::make_shared<ZVDirectoryViewController>(dir); }, folderAlone);

  await(category, isLast);
  const std::string categoryAlone =
      timeOf([&] { await(category, [](auto& files, auto&...) { return !files.isEmpty(); }); });
  await(category, isLast);
  measure(
      "category of 100,000", kFolders * kFolderSize,
      [] { return std::make_shared<ZVDocumentViewController>(); }, categoryAlone);
}

void measurePicker() {
  const auto& albums = ZVAlbumsManager::sharedInstance();
  base::wait([&] { return albums->albumsStatus() == ZVAlbumsManager::Status::complete; });
  const std::string alone = timeOf([&] {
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
  service::HomeCloud home(folder / "cloud");
  platform::setRootFolder(QString::fromStdString(folder / "phone"));
  platform::setDeployment(home.deployment());
  const ui::ImageHost host;
  TZImageConfig::config();
  std::make_shared<ui::Window>()->makeKeyAndVisible();
  base::globalExecutor()->post([&] {
    const ZelvarDirPtr dir = fillCloud(home);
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
