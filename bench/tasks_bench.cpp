// links: app_tasks journey service_home
// What the task managers cost: a day's files beside rclone, transfers through them beside check and
// engine alone, against a cloud on loopback, and the loading of a long list. "copy" as an argument
// measures only the day's files.

#include <signal.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QTcpSocket>

#include "app/common/files/ZVFileManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/download/ZVDownloadUtil.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/net/LoopbackServer.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "journey/Phone.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/transfer/download/DownloadCache.h"
#include "sdk/transfer/download/DownloadSDK.h"
#include "service/home/HomeCloud.h"

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

void report(const std::string& what, double ours, const char* limitName, double limit) {
  printRatio(what, "ms", ours * 1e3, limitName, limit * 1e3);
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

/// rclone at its defaults, with a server of its own on loopback that ends with us. It syncs
/// nothing.
class PlainTool {
 public:
  explicit PlainTool(const fs::path& folder) {
    fs::create_directories(folder);
    // A free port, which somebody else might take meanwhile.
    const uint16_t port = base::LoopbackServer([](base::Connection&) {}).port();
    const std::string address = "127.0.0.1:" + std::to_string(port);
    server_ = fork();
    if (server_ == 0) {
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      execlp("rclone", "rclone", "serve", "sftp", folder.c_str(), "--addr", address.c_str(),
             "--user", "ada", "--pass", "ada", "--log-level", "ERROR", nullptr);
      std::abort();
    }
    // Not by a base::Connection: from a phone, those reach nothing on loopback but its cloud.
    base::wait([&] {
      QTcpSocket probe;
      probe.connectToHost("127.0.0.1", port);
      return probe.waitForConnected();
    });
    remote_ = "\":sftp,host=127.0.0.1,port=" + std::to_string(port) +
              ",user=ada,pass=$(rclone obscure ada):";
  }
  ~PlainTool() { ::kill(server_, SIGTERM); }
  PlainTool(const PlainTool&) = delete;
  PlainTool& operator=(const PlainTool&) = delete;

  void upload(const fs::path& from, const std::string& name) const {
    run("rclone copy " + from.string() + " " + remote_ + name + "\" 2>/dev/null");
  }
  void download(const std::string& name, const fs::path& to) const {
    run("rclone copy " + remote_ + name + "\" " + to.string() + " 2>/dev/null");
  }

 private:
  pid_t server_ = 0;
  std::string remote_;
};

/// What a user moves in a day, from the tap to the last stored end, one task after the other.
void copyMixture(journey::Phone& phone, const fs::path& work, int small, int large) {
  if (std::system("command -v rclone >/dev/null") != 0) return void(std::puts("no rclone here"));
  const QByteArray root = ZVUserManager::sharedInstance()->user()->mainkey();
  const PlainTool plain(work / "served");
  for (int round = 0; round < 3; ++round) {
    const std::string name = "mixture " + std::to_string(round);
    const QByteArray folder = phone.folder(root, QString::fromStdString(name));
    const std::string plainName = "mixture" + std::to_string(round);
    auto files = makeFiles(work / "files", small, 10'000);
    for (const fs::path& path : makeFiles(work / "large", large, 3'000'000)) {
      files.push_back(work / "files" / (path.filename().string() + "l"));
      fs::rename(path, files.back());
    }
    const double plainUp = secondsOnQuietDisk([&] { plain.upload(work / "files", plainName); });
    const double up = secondsOnQuietDisk([&] {
      for (const fs::path& path : files) {
        ZVUploadManager::sharedInstance()->uploadFile(path.c_str(), path.filename().c_str(), folder,
                                                      false);
      }
      drain(*ZVUploadManager::sharedInstance());
    });
    const ZelvarFileList listed = phone.list(folder).files;
    if (listed.size() != std::ssize(files)) std::abort();
    const double plainDown =
        secondsOnQuietDisk([&] { plain.download(plainName, work / "fetched"); });
    const double down = secondsOnQuietDisk([&] {
      for (const auto& file : listed) {
        ZVDownloadManager::sharedInstance()->startTask(std::make_shared<ZVDownloadTaskInfo>(file));
      }
      drain(*ZVDownloadManager::sharedInstance());
    });
    const std::string what = std::to_string(small) + "+" + std::to_string(large) + " files ";
    report(what + "up", up, "rclone", plainUp);
    report(what + "down", down, "rclone", plainDown);
    report(what + "both", up + down, "rclone", plainUp + plainDown);
    for (const char* const each : {"files", "large", "fetched"}) fs::remove_all(work / each);
    DownloadKeyCache::sharedInstance().clearAllCache();
  }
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

void measure(const fs::path& folder, bool isCopyOnly) {
  service::HomeCloud home(folder / "cloud");
  journey::Phone phone(home.deployment(), folder / "phone");
  constexpr uint64_t kUser = 700'100;
  home.cloud().addUser(kUser, "Ada");
  phone.signIn([&] { return home.access().authorise(kUser); });
  tasks::startTransfers();
  for (const auto& service : tasks::services()) service->willLogin();
  copyMixture(phone, folder / "work", amountOr(2000), amountOr(100));
  if (isCopyOnly) return;
  transfer(phone, folder / "work", "2000 files of 20 KB", amountOr(2000), 20'000);
  transfer(phone, folder / "work", "1 GB", 1, amountOr(1 << 30));
  load(amountOr(10'000));
}

}  // namespace

int main(int count, char** arguments) {
  const QCoreApplication application(count, arguments);
  const base::testing::TempFolder folder;
  measure(folder.path(), count > 1 && arguments[1] == std::string_view("copy"));
}
