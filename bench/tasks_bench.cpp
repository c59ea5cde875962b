// links: app_tasks tests_journey service_home
// What the task managers cost: transfers through them beside check and engine alone, against a
// cloud on loopback, and the loading of a long list.

#include <unistd.h>

#include <QCoreApplication>

#include "app/account/ZVUserManager.h"
#include "app/common/ZVFileManager.h"
#include "app/tasks/TaskStartup.h"
#include "app/tasks/download/ZVDownloadManager.h"
#include "app/tasks/download/ZVDownloadUtil.h"
#include "app/tasks/upload/ZVUploadManager.h"
#include "base/MainLoop.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/transfer/download/DownloadCache.h"
#include "sdk/transfer/download/DownloadSDK.h"
#include "service/home/HomeCloud.h"
#include "tests/journey/Phone.h"

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

void report(const std::string& what, double ours, const char* limitName, double limit) {
  std::printf("%-26s %.2f s  %s %.2f s  ratio %.2f\n", what.c_str(), ours, limitName, limit,
              limit / ours);
}

/// What an earlier part has left to be written would slow this one.
template <class Work>
double secondsOnQuietDisk(const Work& work) {
  ::sync();
  return seconds(work);
}

/// Contents that the cloud has not seen.
std::vector<fs::path> makeFiles(const fs::path& folder, int count, size_t size) {
  fs::create_directories(folder);
  const std::string piece = base::random().bytes(std::min<size_t>(size, 1 << 20));
  std::vector<fs::path> paths;
  for (int i = 0; i < count; ++i) {
    const auto file =
        base::File::open(paths.emplace_back(folder / std::to_string(i)), base::FileMode::write);
    for (size_t written = 0; written < size; written += piece.size()) {
      if (!file->write(piece)) std::abort();
    }
    if (!file->writeAt(0, base::random().bytes(16))) std::abort();
  }
  return paths;
}

/// Waits until the manager has finished everything. Gives the main queue's longest delay meanwhile.
double drain(const ZVTaskManager& manager) {
  double longest = 0;
  while (manager.hasRunningTask()) {
    longest = std::max(longest, seconds([] {
                         const base::Signal served;
                         base::postToMain([served] { served.raise(); });
                         served.wait(1min);
                       }));
    base::pause(5ms);
  }
  if (!manager.processList().empty()) std::abort();
  return longest;
}

void fetchAlone(const ZelvarFilePtr& file) {
  const base::Signal done;
  base::shared<ZelvarSDK>()->checkDownloadFile(file, [=](const auto&, const auto&) {
    DownloadSDK::sharedInstance()->requestWithURL(
        file->downloadUrl(), file->sha().toHex(),
        [file] { return ZVDownloadUtil::downloadRequestHeaders(*file); }, nullptr,
        [done](const auto&, const auto&, const platform::Error& error, const auto&) {
          error ? std::abort() : done.raise();
        });
  });
  done.wait(10min);
}

void transfer(journey::Phone& phone, const fs::path& work, const std::string& name, int count,
              size_t size) {
  const QByteArray root = ZVUserManager::sharedInstance()->user()->mainkey();
  const QByteArray plainFolder = phone.folder(root, QString::fromStdString(name + " alone"));
  const QByteArray folder = phone.folder(root, QString::fromStdString(name));
  const auto plainFiles = makeFiles(work / "alone", count, size);
  const auto files = makeFiles(work / "managed", count, size);
  const auto& uploads = ZVUploadManager::sharedInstance();
  const auto& downloads = ZVDownloadManager::sharedInstance();
  double longestDelay = 0;

  const double plainUp = secondsOnQuietDisk([&] {
    for (const fs::path& path : plainFiles) phone.upload(plainFolder, path);
  });
  const double up = secondsOnQuietDisk([&] {
    for (const fs::path& path : files) {
      uploads->uploadFile(path.c_str(), path.filename().c_str(), folder, false);
    }
    longestDelay = drain(*uploads);
  });
  report(name + " up", up, "check and engine", plainUp);
  fs::remove_all(work);

  const ZelvarFileList plainListed = phone.list(plainFolder).files;
  const ZelvarFileList listed = phone.list(folder).files;
  const double plainDown = secondsOnQuietDisk([&] {
    for (const ZelvarFilePtr& file : plainListed) fetchAlone(file);
  });
  const double down = secondsOnQuietDisk([&] {
    for (const auto& file : listed)
      downloads->startTask(std::make_shared<ZVDownloadTaskInfo>(file));
    longestDelay = std::max(longestDelay, drain(*downloads));
  });
  report(name + " down", down, "check and engine", plainDown);
  std::printf("%-26s %.1f ms\n", "  longest main-queue delay", longestDelay * 1000);
  DownloadKeyCache::sharedInstance().clearAllCache();
}

/// Copies the files as a plain tool would that answers for them: each is on the disk before the
/// next.
double copyAlone(const std::vector<fs::path>& files, const fs::path& to) {
  fs::create_directories(to);
  return seconds([&] {
    for (const fs::path& file : files) {
      if (!base::replaceFile(to / file.filename(), *base::readFile(file))) std::abort();
    }
  });
}

/// What a user moves in a day, from the tap to the last stored end, one task after the other.
void copyMixture(journey::Phone& phone, const fs::path& work) {
  const QByteArray root = ZVUserManager::sharedInstance()->user()->mainkey();
  const QByteArray folder = phone.folder(root, "mixture");
  auto files = makeFiles(work / "small", 2000, 10'000);
  for (const fs::path& path : makeFiles(work / "large", 100, 3'000'000)) {
    files.push_back(fs::path(path.string() + "l"));
    fs::rename(path, files.back());
  }
  const double plain = copyAlone(files, work / "copies");
  const double up = secondsOnQuietDisk([&] {
    for (const fs::path& path : files) {
      ZVUploadManager::sharedInstance()->uploadFile(path.c_str(), path.filename().c_str(), folder,
                                                    false);
    }
    drain(*ZVUploadManager::sharedInstance());
  });
  report("2000 of 10 KB, 100 of 3 MB", up, "synced copy", plain);
  const ZelvarFileList listed = phone.list(folder).files;
  if (listed.size() != std::ssize(files)) std::abort();
  const double down = secondsOnQuietDisk([&] {
    for (const auto& file : listed) {
      ZVDownloadManager::sharedInstance()->startTask(std::make_shared<ZVDownloadTaskInfo>(file));
    }
    drain(*ZVDownloadManager::sharedInstance());
  });
  report("  and down again", down, "synced copy", plain);
  fs::remove_all(work);
  DownloadKeyCache::sharedInstance().clearAllCache();
}

void load(size_t count) {
  const auto& uploads = ZVUploadManager::sharedInstance();
  const ZVTaskInfoPtr model = uploads->finishList().front();
  uploads->cleanAllTask();
  uploads->willLogout();
  ZVTaskInfoList tasks(count);
  for (ZVTaskInfoPtr& task : tasks) {
    task = model->copy();
    task->setValue(u"_taskId", QString());
  }
  const QString name = ZVFileManager::uploadTaskDBName();
  TaskStore(name).save(tasks);
  const double plain = seconds([&] {
    platform::KeyValueStore::open(name)->walk([](const auto&, const auto&) { return true; });
  });
  uploads->willLogin();
  const double ours = seconds([&] {
    uploads->startTask(model);  // which loads the lists at once
    if (uploads->finishList().size() < count) std::abort();
  });
  report(std::to_string(count) + " tasks loaded", ours, "leveldb", plain);
  uploads->willLogout();
}

void measure(const fs::path& folder) {
  service::HomeCloud home(folder / "cloud");
  journey::Phone phone(home.deployment(), folder / "phone");
  constexpr uint64_t kUser = 700'100;
  home.cloud().addUser(kUser, "Ada");
  phone.signIn([&] { return home.access().authorise(kUser); });
  tasks::startTransfers();
  for (const auto& service : tasks::services()) service->willLogin();
  copyMixture(phone, folder / "work");
  transfer(phone, folder / "work", "2000 files of 20 KB", 2000, 20'000);
  transfer(phone, folder / "work", "1 GB", 1, 1 << 30);
  load(10'000);
}

}  // namespace

int main(int count, char** arguments) {
  const QCoreApplication application(count, arguments);
  const base::testing::TempFolder folder;
  base::MainLoop loop;
  const base::ExecutorPtr worker = base::makeExecutor("bench");
  worker->post([&] {
    measure(folder.path());
    loop.quit();
  });
  loop.run();
}
