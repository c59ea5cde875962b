// links: app_backup service_home
//
// The scan and comparison of a large camera roll at a second start, beside a stat of each file; and
// a backup over loopback, beside the check and the upload engine alone.
#include <sys/stat.h>

#include <QCoreApplication>
#include <QProcess>
#include <span>

#include "app/common/files/Coding.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/services/local/AssetFile.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "base/Process.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "bench/SignedInPhone.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/QueueTimer.h"
#include "platform/photos/PhotoLibrary.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/transfer/facade/RESTfulSDK.h"
#include "service/home/HomeCloud.h"

namespace {

namespace fs = std::filesystem;
using platform::photos::PhotoLibrary;

const int kLibrarySize = amountOr(50'000);
const int kTurn = amountOr(250);
const int kUploads = 8 * kTurn;
constexpr size_t kUploadBytes = 200'000;

void scanAndCompare(size_t expected) {
  const auto& filter = ZVPhotoFilterManager::sharedInstance();
  onMain([&] { filter->willLogin(); });
  base::wait([&] { return filter->result()->isComplete; });
  const auto lists = filter->result();
  if (lists->unbackupAssetInfos.size() + lists->backupedAssetInfos.size() != expected) std::abort();
}

void measureScan(const char* what) {
  const double ours = seconds([] { scanAndCompare(kLibrarySize); });
  const double plain = seconds([] {
    struct stat status;
    for (const auto& entry : fs::directory_iterator(platform::photosFolder().toStdString())) {
      ::stat(entry.path().c_str(), &status);
    }
  });
  printRatio(std::string("scan at the ") + what, "ms", ours * 1e3, "a stat of each", plain * 1e3);
}

/// Hashes, checks and sends one asset, with nothing around it.
void uploadAlone(const ZVAssetInfoPtr& asset) {
  struct End : ZVUploadTaskDelegate {
    void uploadFinished(const std::shared_ptr<ZVUploadTask>&, int64_t code,
                        const QString&) override {
      code == 0 ? signal.raise() : std::abort();
    }
    void uploadCancelled(const std::shared_ptr<ZVUploadTask>&) override { std::abort(); }
    base::Signal signal;
  };
  const auto end = std::make_shared<End>();
  const auto& engine = RESTfulSDK::sharedInstance();
  const QString id = asset->photoUploadIdentifier();
  const QList<QByteArray> digests = engine->calcSHA(id, 0);
  const ZelvarFilePtr file = fileWithZVAssetInfo(asset);
  file->setSha(digests.last());
  base::shared<ZelvarSDK>()->checkBackupFile(file, true, [=](const auto&, const auto& error) {
    if (error) std::abort();
    engine
        ->createUploadTask(kUser, id, 0, co_hexString(file->check_key()), digests,
                           file->server_name(), file->server_ip(), file->server_port(),
                           file->channel_count() > 0, end)
        ->start();
  });
  end->signal.wait();
}

/// How long a block has waited for the main queue at most, while `work` ran: in milliseconds.
template <class Work>
double longestWait(const Work& work) {
  const auto longestUs = std::make_shared<std::atomic<int64_t>>(0);
  platform::QueueTimer probe(platform::Queue::global(), 0.005, [longestUs] {
    base::postToMain([longestUs, posted = base::clock().monotonicUs()] {
      *longestUs = std::max<int64_t>(*longestUs, base::clock().monotonicUs() - posted);
    });
  });
  probe.start();
  work();
  return static_cast<double>(*longestUs) / 1000;
}

/// Lets the engine back up until so many photos have arrived.
void backUpTo(qsizetype count) {
  const auto& engine = ZVAlbumBackupManager::sharedInstance();
  engine->resumeBackup();
  base::wait([&] { return engine->successAssetItems().size() >= count; });
  engine->pauseBackup();
  base::wait([&] { return engine->getStatus() != ZVAlbumBackupManager::Status::backingUp; });
}

void measureBackup() {
  writePhotos("screenshot", kUploads, kUploadBytes, 1'500'000'000);  // not for the backup
  writePhotos("backup", kUploads, kUploadBytes, 1'600'000'000);
  ZVAssetInfoList alone;
  for (const auto& asset : PhotoLibrary::shared()->snapshot()->cameraRoll()->assets) {
    if (asset->filename().startsWith("screenshot"))
      alone.push_back(ZVAssetInfo::assetInfoWithPHAsset(asset));
  }
  scanAndCompare(2 * kUploads);
  onMain([] {
    CloudSettingManager::sharedManager()->setIntelligentFilter(true);
    CloudSettingManager::sharedManager()->setBackupAssetType(3);
    ZVAlbumBackupManager::sharedInstance()->willLogin();
  });

  // In turns, so that a busy disk slows both.
  double ours = 0;
  double plain = 0;
  double ourWait = 0;
  double plainWait = 0;
  for (int done = 0; done < kUploads; done += kTurn) {
    const auto turn = std::span(alone).subspan(done, kTurn);
    ourWait =
        std::max(ourWait, longestWait([&] { ours += seconds([&] { backUpTo(done + kTurn); }); }));
    plainWait = std::max(plainWait, longestWait([&] {
                           plain += seconds([&] { std::ranges::for_each(turn, uploadAlone); });
                         }));
  }
  printRatio("backup of " + std::to_string(kUploads) + " photos", "ms", ours * 1e3,
             "check and upload engine", plain * 1e3);
  std::printf("longest wait for main: %.1f ms  alone %.1f ms  memory with the service: %.0f MB\n",
              ourWait, plainWait, megabytes());
}

/// One start of the app.
void runStep(const QString& step, const fs::path& folder) {
  service::HomeCloud home(folder / "cloud");
  home.cloud().addUser(kUser, "Ada");
  platform::setRootFolder(QString::fromStdString(folder / "phone"));
  platform::setDeployment(home.deployment());
  signIn(home);
  if (step == "first start") writePhotos("IMG_", kLibrarySize, 100, 1'500'000'000);
  step == "backup" ? measureBackup() : measureScan(qPrintable(step));
  std::fflush(stdout);
  std::_Exit(0);
}

}  // namespace

int main(int count, char** arguments) {
  const QCoreApplication application(count, arguments);
  if (count == 3) runStep(arguments[1], arguments[2]);
  const base::testing::TempFolder folder;
  const std::pair<const char*, const char*> steps[] = {
      {"first start", "large"}, {"second start", "large"}, {"backup", "small"}};
  for (const auto& [step, subfolder] : steps) {
    const QStringList options{step, QString::fromStdString(folder / subfolder)};
    if (QProcess::execute(QCoreApplication::applicationFilePath(), options) != 0) return 1;
  }
}
