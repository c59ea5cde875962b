#include "app/services/tasks/tests/TaskPhone.h"

#include <QFileInfo>
#include <random>

#include "app/common/files/ZVFileManager.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/ConfigKeys.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "base/Digest.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"

using platform::Error;
using platform::photos::PhotoLibrary;

namespace {

void launch() {
  tasks::startTransfers();
  PhotoLibrary::shared()->setAuthorization(platform::photos::Authorization::authorized);
}

}  // namespace

TaskPhone::TaskPhone(uint64_t seed, unsigned transferFaults)
    : world(seed),
      phone(world.addPhone(
          {.transferFaults = transferFaults, .services = tasks::services, .launched = launch})) {
  phone.show([] { return std::make_shared<ui::ViewController>(); });
}

void TaskPhone::settle() {
  const auto isBusy = [](const ZVTaskInfoPtr& task) {
    return task->isActive() || task->status() == Status::waiting;
  };
  for (int round = 0; round < 200; ++round) {
    world.machine.runFor(5s);
    if (std::ranges::none_of(unfinished<ZVDownloadManager>(), isBusy) &&
        std::ranges::none_of(unfinished<ZVUploadManager>(), isBusy)) {
      return;
    }
  }
  throw std::runtime_error("a task stands still");
}

void TaskPhone::runUntil(const std::function<bool()>& condition) {
  if (!world.machine.runUntil(condition, 2min)) throw std::runtime_error("waited in vain");
}

void TaskPhone::setNetwork(Network status) {
  if (status == Network::none) return world.setOnline(false);
  world.network->setConditions({runtime::SimulatedNetwork::Answer::accept});
  phone.run([status] {
    auto facts = platform::NetworkFacts::current();
    facts.status = status;
    platform::NetworkFacts::set(facts);
  });
  if (status == Network::wifi) world.setOnline(true);
}

std::string TaskPhone::content(int number, size_t size) {
  std::string bytes(size, '\0');
  std::ranges::generate(bytes, std::minstd_rand(number + 1));
  return bytes;
}

std::string TaskPhone::read(const QString& path) {
  return base::readFile(path.toStdString()).value_or("");
}

QByteArray TaskPhone::sha(const std::string& content) {
  return QByteArray::fromStdString(base::sha1(content));
}

ZelvarFilePtr TaskPhone::cloudFile(const QString& name, const std::string& content) {
  world.addFile(name.toStdString(), content, {},
                phone.get([] { return ZVUserManager::sharedInstance()->uin(); }));
  const ZelvarFileList files = listing();
  return copyOf(**std::ranges::find(files, name, &ZelvarFile::name));
}

ZVTaskInfoPtr TaskPhone::download(const ZelvarFilePtr& file, int32_t flags) {
  const auto task = std::make_shared<ZVDownloadTaskInfo>(file, flags);
  phone.run([&] {
    downloads().startTask(task);
    downloads().processList();
  });
  return task;
}

std::string TaskPhone::localCopy(const ZelvarFilePtr& file) {
  return read(phone.get([&] { return ZVLocalFileManager::localFilePath(*file); }));
}

ZelvarFileList TaskPhone::listing(QByteArray dirkey) {
  const auto [files, error] = phone.await<ZelvarFileList, Error>([&](auto done) {
    if (dirkey.isNull()) dirkey = ZVUserManager::sharedInstance()->user()->mainkey();
    base::shared<ZelvarSDK>()->fetchDirFileList(
        dirkey, [done](auto, auto files, bool finished, auto, auto error) {
          if (finished) done(files, error);
        });
  });
  if (error) throw std::runtime_error("no listing: " + std::to_string(error.code));
  return files;
}

QString TaskPhone::localFile(const QString& name, const std::string& content) {
  return phone.get([&] {
    const QString path = platform::documentsFolder() + '/' + name;
    EXPECT_TRUE(platform::files::replace(path, QByteArray::fromStdString(content)));
    return path;
  });
}

QString TaskPhone::addPhoto(int number) {
  const QString path = phone.get(platform::photosFolder) + QString("/IMG_%1.JPG").arg(number);
  platform::photos::testing::writePhoto(path, number, {64, 48});
  return path;
}

QString TaskPhone::addVideo() {
  const QString path = phone.get(platform::photosFolder) + "/CLIP.MOV";
  std::filesystem::copy_file(SAMPLE_VIDEO, path.toStdString());
  phone.run([] {
    CloudUserDefaultsUtils::setUserObject(QString("60000|160|90"), kUserDefaultsVideoCompressParam);
  });
  return path;
}

ZVAssetInfoPtr TaskPhone::asset(const QString& path) {
  ZVAssetInfoPtr found;
  for (int round = 0; round < 10 && !found; ++round) {
    if (round > 0) {
      phone.run([] { PhotoLibrary::shared()->rescan(); });
      world.machine.runFor(3s);
    }
    phone.run([&] {
      const auto snapshot = PhotoLibrary::shared()->snapshot();
      for (const auto& each : snapshot->cameraRoll()->assets) {
        const auto record = ZVAssetInfo::assetInfoWithPHAsset(each);
        if (record->filename() == QFileInfo(path).fileName()) found = record;
      }
    });
  }
  if (!found) throw std::runtime_error("not in the library: " + path.toStdString());
  return found;
}

QStringList TaskPhone::compressedFiles() {
  return phone.get([] { return platform::files::list(ZVFileManager::compressCachePath()); });
}

QString TaskPhone::notePicture(int number) {
  const QString path =
      phone.get([&] { return ZVFileUtils::noteImageCachePathWithName(QString::number(number)); });
  platform::photos::testing::writePhoto(path, number, {64, 48});
  return path;
}

ZelvarNoteList TaskPhone::cloudNotes() {
  const auto listed = std::make_shared<ZelvarNoteList>();
  phone.run([&] {
    base::shared<ZelvarSDK>()->fetchNoteList([listed](auto notes, auto...) { *listed = notes; });
  });
  world.machine.runFor(5s);
  ZelvarNoteList whole;
  for (const ZelvarNotePtr& note : *listed) {
    whole << std::get<0>(phone.await<ZelvarNotePtr, Error>(
        [&](auto done) { base::shared<ZelvarSDK>()->fetchNoteDetail(note->fid(), done); }));
  }
  return whole;
}
