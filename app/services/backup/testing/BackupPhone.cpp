#include "app/services/backup/testing/BackupPhone.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <QFileInfo>

#include "app/services/account/CloudSettingManager.h"
#include "app/services/backup/cleaner/ZVLocalAssetStorage.h"
#include "app/services/backup/reminders/ZVLocalPushManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "base/Files.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/photos/testing/CameraRoll.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "service/account/CloudCaller.h"

using platform::photos::PhotoLibrary;

namespace app::testing {
namespace {

PhoneOptions withBackup(PhoneOptions options) {
  options.services = [more = options.services] {
    PhotoLibrary::shared()->setAuthorization(platform::photos::Authorization::authorized);
    tasks::startTransfers();
    ZVLocalPushManager::registeNotifications();
    ZVServiceManager::Services services{ZVUploadManager::sharedInstance(),
                                        ZVPhotoFilterManager::sharedInstance(),
                                        ZVAlbumBackupManager::sharedInstance()};
    if (more) std::ranges::copy(more(), std::back_inserter(services));
    return services;
  };
  return options;
}

void overwrite(const std::filesystem::path& path, const std::string& content, timespec date) {
  const timespec dates[] = {date, date};
  const auto file = base::File::open(path, base::FileMode::readWrite);
  if (!file || !file->writeAt(0, content) || ::utimensat(AT_FDCWD, path.c_str(), dates, 0) != 0) {
    throw std::runtime_error("cannot write " + path.string());
  }
}

std::vector<zelvar::FileItem> picturesAndVideos(service::CloudCaller& cloud) {
  zelvar::LibInfoListGetMsgReq request;
  request.set_file_type(24);
  request.set_load_type(1);
  const auto reply = cloud.ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
  if (!reply.finish_flag()) throw std::runtime_error("the cloud's list has more than one page");
  std::vector<zelvar::FileItem> files(reply.files().begin(), reply.files().end());
  std::erase_if(files, [](const auto& file) { return file.change_status() == 1; });  // deleted
  return files;
}

}  // namespace

BackupPhone::BackupPhone(World& world, PhoneOptions options)
    : phone(world.addPhone(withBackup(std::move(options)))),
      world_(world),
      folder_(phone.get(platform::photosFolder).toStdString()) {}

std::string BackupPhone::add(Kind kind, size_t videoBytes) {
  const std::string number = std::to_string(++lastNumber_);
  if (kind == Kind::video) {
    const std::string name = "MOV_" + number + ".mp4";
    addFile(name, number + std::string(videoBytes, 'v'), 1'500'000'000 + 60 * lastNumber_);
    return name;
  }
  const std::string name = (kind == Kind::screenshot ? "Screenshot_" : "IMG_") + number + ".jpg";
  platform::photos::testing::writePhoto(QString::fromStdString(pathOf(name)), lastNumber_,
                                        kind == Kind::lowQuality ? QSize(80, 60) : QSize(320, 240));
  didAdd(name);
  return name;
}

BackupPhone::Names BackupPhone::addPhotos(int count) {
  Names names;
  while (std::ssize(names) < count) names.insert(add());
  return names;
}

void BackupPhone::addFile(const std::string& name, const std::string& content, int64_t seconds) {
  overwrite(pathOf(name), content, {.tv_sec = seconds});
  didAdd(name);
}

void BackupPhone::didAdd(const std::string& name) {
  originals_[name] = base::readFile(pathOf(name)).value();
  rescan();
}

void BackupPhone::remove(const std::string& name) {
  std::filesystem::remove(pathOf(name));
  originals_.erase(name);
  rescan();
}

void BackupPhone::edit(const std::string& name, bool keepsDate) {
  const std::string path = pathOf(name);
  std::string& content = originals_.at(name);
  const std::string mark = std::to_string(++lastEdit_);
  content.replace(content.size() - mark.size(), mark.size(), mark);
  struct stat before {};
  struct stat after {};
  ::lstat(path.c_str(), &before);
  const timespec date{before.st_mtim.tv_sec, before.st_mtim.tv_nsec + (keepsDate ? 0 : 1)};
  do {  // the disk's clock is coarser than a simulated edit is quick
    overwrite(path, content, date);
    ::lstat(path.c_str(), &after);
  } while (after.st_ctim.tv_sec == before.st_ctim.tv_sec &&
           after.st_ctim.tv_nsec == before.st_ctim.tv_nsec);
  rescan();
}

void BackupPhone::rename(const std::string& from, const std::string& to) {
  std::filesystem::rename(pathOf(from), pathOf(to));
  auto original = originals_.extract(from);
  original.key() = to;
  originals_.insert(std::move(original));
  rescan();
}

void BackupPhone::setPlugged(bool isPlugged) {
  const std::filesystem::path away = folder_.string() + "-away";
  if (isPlugged) {
    std::filesystem::remove(folder_);
    std::filesystem::rename(away, folder_);
  } else {
    std::filesystem::rename(folder_, away);
    std::filesystem::create_directory(folder_);  // what a disk was mounted on stays
  }
  rescan();
}

void BackupPhone::rescan() {
  if (phone.isRunning()) phone.run([] { PhotoLibrary::shared()->rescan(); });
}

void BackupPhone::change(const std::function<void(CloudSettingManager&)>& settings) {
  phone.run([&] { settings(*CloudSettingManager::sharedManager()); });
}

void BackupPhone::switchBackupOn(int64_t assetType) {
  change([&](CloudSettingManager& settings) { settings.setBackupAssetType(assetType); });
}

void BackupPhone::setCellular(bool isCellular) {
  phone.run([&] {
    auto facts = platform::NetworkFacts::current();
    facts.status = isCellular ? platform::NetworkFacts::cellular : platform::NetworkFacts::wifi;
    platform::NetworkFacts::set(facts);
  });
}

void BackupPhone::setBattery(double level, bool isCharging) {
  using Battery = platform::DeviceFacts::Battery;
  phone.run([&] {
    auto facts = platform::DeviceFacts::current();
    facts.batteryLevel = level;
    facts.battery = isCharging ? Battery::charging : Battery::unplugged;
    platform::Application::shared()->changeDevice(facts);
  });
}

ZVAlbumBackupManager& BackupPhone::engine() {
  return *phone.get([] { return ZVAlbumBackupManager::sharedInstance(); });
}

ZVPhotoFilterManager& BackupPhone::filter() {
  return *phone.get([] { return ZVPhotoFilterManager::sharedInstance(); });
}

BackupPhone::Names BackupPhone::namesOf(const ZVAssetInfoList& assets) {
  Names names;
  for (const ZVAssetInfoPtr& asset : assets) names.insert(asset->filename().toStdString());
  return names;
}

void BackupPhone::putInCloud(const std::string& name, bool withDate, uint64_t user) {
  zelvar::FileExtInfo media;
  if (withDate) media.set_taken_time(QFileInfo(pathOf(name)).lastModified().toMSecsSinceEpoch());
  const auto put = [&](service::CloudCaller& cloud) {
    world_.home.content().add(originals_.at(name));
    cloud.addFile(cloud.root(), withDate ? name : "copy of " + name, originals_.at(name), media);
  };
  world_.inCloud(put, user);
}

BackupPhone::Names BackupPhone::clean() {
  const auto cleaner = phone.get([] {
    PhotoLibrary::shared()->conditions.set({.consent = true});
    const auto storage = std::make_shared<ZVLocalAssetStorage>();
    storage->reloadData();
    storage->selectAllItems();
    return storage;
  });
  using Step = void (ZVLocalAssetStorage::*)(ZVPhotoCleanerStorage::Finish);
  for (const Step step : {Step(&ZVLocalAssetStorage::verifySelection),
                          Step(&ZVLocalAssetStorage::deleteSelectedItemsWithFinish)}) {
    const auto [done, problem] =
        phone.await<bool, QString>([&](auto finish) { ((*cleaner).*step)(finish); });
    if (!done) break;
  }
  Names gone;
  for (const auto& [name, content] : originals_)
    if (!std::filesystem::exists(pathOf(name))) gone.insert(name);
  for (const std::string& name : gone) originals_.erase(name);
  return gone;
}

void BackupPhone::deleteInCloud(const std::string& name, uint64_t user) {
  world_.inCloud(
      [&](service::CloudCaller& cloud) {
        zelvar::DiskDirFileBatchDeleteExMsgReq request;
        for (const zelvar::FileItem& file : picturesAndVideos(cloud)) {
          if (file.file_name() != name) continue;
          zelvar::DiskSimpleFileItem& item = *request.add_files();
          item.set_file_id(file.file_id());
          item.set_parent_dirkey(file.parent_dirkey());
        }
        cloud.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
      },
      user);
  if (cloudNames(user).contains(name)) throw std::runtime_error("cannot delete " + name);
}

std::multimap<std::string, std::string> BackupPhone::cloudFiles(uint64_t user) {
  std::multimap<std::string, std::string> files;
  const auto list = [&](service::CloudCaller& cloud) {
    for (const zelvar::FileItem& file : picturesAndVideos(cloud)) {
      files.emplace(file.file_name(), world_.home.content().read(file.sha()).value_or(""));
    }
  };
  world_.inCloud(list, user);
  return files;
}

BackupPhone::Names BackupPhone::cloudNames(uint64_t user) {
  Names names;
  for (const auto& [name, content] : cloudFiles(user)) names.insert(name);
  return names;
}

size_t BackupPhone::checks() {
  return world_.home.faults().count("2803");
}

}  // namespace app::testing
