#include "tests/restless/PhoneMemory.h"

#include <gtest/gtest.h>

#include "app/services/account/CloudSettingManager.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace restless {
namespace {

struct Listing {
  ZelvarDirList dirs;
  ZelvarFileList files;
};

}  // namespace

PhoneMemory PhoneMemory::read() {
  PhoneMemory memory;
  const auto addTasks = [&](const ZVTaskManager& manager) {
    for (const ZVTaskInfoList& list : {manager.processList(), manager.finishList()}) {
      for (const ZVTaskInfoPtr& task : list) memory.transfers[task->taskId()] = task->fileName();
    }
  };
  addTasks(*ZVUploadManager::sharedInstance());
  addTasks(*ZVDownloadManager::sharedInstance());
  const CloudSettingManager& settings = *CloudSettingManager::sharedManager();
  memory.choices = {
      {"backup", QVariant::fromValue(settings.backupAssetType())},
      {"backup on any network", settings.autoBackupAllNet()},
      {"smaller videos", settings.compressVideoBackup()},
      {"backup with a low battery", settings.backupEnableWhenLowBattery()},
      {"order of the bin", QVariant::fromValue(settings.lastRecyclebinViewOrder())},
  };
  return memory;
}

CloudContents::Folders foldersOn(app::testing::Phone& phone, const std::string& root) {
  CloudContents::Folders found;
  std::vector<std::string> folders{root};
  while (!folders.empty()) {
    const std::string key = folders.back();
    folders.pop_back();
    const auto [list] = phone.await<Listing>([&](const auto& done) {
      const auto answered = [done](auto dirs, auto files, bool isFinished, auto, auto) {
        if (isFinished) done({dirs, files});
      };
      base::shared<ZelvarSDK>()->fetchDirFileList(QByteArray::fromStdString(key), answered);
    });
    auto& names = found[key];
    for (const ZelvarDirPtr& dir : list.dirs) {
      names.insert(dir->name().toStdString() + '/');
      folders.push_back(dir->dirkey().toStdString());
    }
    for (const ZelvarFilePtr& file : list.files) names.insert(file->name().toStdString());
  }
  return found;
}

}  // namespace restless
