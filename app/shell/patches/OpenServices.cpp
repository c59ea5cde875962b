// The managers that work without a screen, and the records that they take.

#include "app/common/device/CloudNetworkUtils.h"
#include "app/features/clipboard/ZVClipboard.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/services/local/ZVAssetInfo.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shell/patches/OpenClasses.h"
#include "platform/foundation/UserDefaults.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/patch/runtime/ClassBuilder.h"

namespace shell {
namespace {

using patch::ClassBuilder;

/// A record, or a list of them, as scripts know it.
QVariant forScripts(const QVariant& value) {
  if (const auto* const record = patch::held<platform::RecordPtr>(value))
    return patch::wrap(std::dynamic_pointer_cast<ZelvarModel>(*record));
  const auto* const list = patch::held<QVariantList>(value);
  if (!list) return value;
  QVariantList converted;
  for (const QVariant& element : *list) converted.append(forScripts(element));
  return converted;
}

void openRecords() {
  ClassBuilder<platform::Error>("Error")
      .method("code", [](const platform::Error& error) { return error.code; })
      .method("text", [](const platform::Error& error) { return error.text; });
  ClassBuilder<ZelvarModel>("ZelvarModel")
      .method("valueForKey:", [](const ZelvarModel& model,
                                 const QString& key) { return forScripts(model.value(key)); })
      .method("setValue:forKey:", [](ZelvarModel& model, const QVariant& value,
                                     const QString& key) { model.setValue(key, value); });
  ClassBuilder<ZelvarItem, ZelvarModel>("ZelvarItem");
  ClassBuilder<ZelvarDir, ZelvarItem>("ZelvarDir");
  ClassBuilder<ZelvarFile, ZelvarItem>("ZelvarFile");
  ClassBuilder<ZelvarNote, ZelvarFile>("ZelvarNote");
  ClassBuilder<ZelvarNoteRet, ZelvarModel>("ZelvarNoteRet");
  ClassBuilder<ZVTaskInfo, ZelvarModel>("ZVTaskInfo");
  ClassBuilder<ZVUploadTaskInfo, ZVTaskInfo>("ZVUploadTaskInfo");
  ClassBuilder<ZVDownloadTaskInfo, ZVTaskInfo>("ZVDownloadTaskInfo");
  ClassBuilder<ZVAssetInfo>("ZVAssetInfo")
      .method("localID", &ZVAssetInfo::localID)
      .method("filename", &ZVAssetInfo::filename)
      .method("size", &ZVAssetInfo::size);
}

void openSettings() {
  using platform::UserDefaults;
  using Network = CloudNetworkUtils;
  using Settings = CloudSettingManager;
  ClassBuilder<UserDefaults>("UserDefaults")
      .classMethod("standard", &UserDefaults::standard)
      .method("objectForKey:", &UserDefaults::value)
      .method("integerForKey:", &UserDefaults::integer)
      .method("boolForKey:", &UserDefaults::boolean)
      .method("removeObjectForKey:", &UserDefaults::remove)
      .method("setObject:forKey:", [](UserDefaults& defaults, const QVariant& value,
                                      const QString& key) { return defaults.set(key, value); });
  ClassBuilder<Network>("CloudNetworkUtils")
      .classMethod("isWifi", &Network::isWifi)
      .classMethod("is3G", &Network::is3G)
      .classMethod("isNetworkEnable", &Network::isNetworkEnable);
  ClassBuilder<Settings, ZVServiceProtocol>("CloudSettingManager")
      .classMethod("sharedManager", &Settings::sharedManager)
      .replaceable<&Settings::backupAssetType>("backupAssetType")
      .replaceable<&Settings::autoBackupAllNet>("autoBackupAllNet")
      .replaceable<&Settings::compressVideoBackup>("compressVideoBackup")
      .replaceable<&Settings::intelligentFilter>("intelligentFilter")
      .replaceable<&Settings::backupEnableWhenLowBattery>("backupEnableWhenLowBattery")
      .method("setBackupAssetType:", &Settings::setBackupAssetType)
      .method("setAutoBackupAllNet:", &Settings::setAutoBackupAllNet)
      .method("setCompressVideoBackup:", &Settings::setCompressVideoBackup)
      .method("setIntelligentFilter:", &Settings::setIntelligentFilter)
      .method("setBackupEnableWhenLowBattery:", &Settings::setBackupEnableWhenLowBattery)
      .method("clearFileCache", &Settings::clearFileCache);
}

void openTasks() {
  using Tasks = ZVTaskManager;
  using Uploads = ZVUploadManager;
  ClassBuilder<Tasks, ZVServiceProtocol>("ZVTaskManager")
      .replaceable<&Tasks::startTaskConfirm>("startTaskConfirm:")
      .replaceable<&Tasks::confirmForceTranfer>("confirmForceTranfer")
      .replaceable<&Tasks::pauseTask>("pauseTask:")
      .replaceable<&Tasks::removeTask>("removeTask:")
      .replaceable<&Tasks::pauseAll>("pauseAll")
      .replaceable<&Tasks::restartAll>("restartAll")
      .replaceable<&Tasks::restartAllFailedTask>("restartAllFailedTask")
      .replaceable<&Tasks::cleanAllTask>("cleanAllTask")
      .replaceable<&Tasks::cleanFinishTask>("cleanFinishTask")
      .replaceable<&Tasks::cleanAllFailedTask>("cleanAllFailedTask")
      .method("startTask:", &Tasks::startTask)
      .method("processList", &Tasks::processList)
      .method("finishList", &Tasks::finishList);
  ClassBuilder<Uploads, Tasks>("ZVUploadManager")
      .classMethod("sharedInstance", &Uploads::sharedInstance)
      .replaceable<&Uploads::uploadShareAlbumList>(
          "uploadShareAlbumList:toDir:rootDir:force:quality:")
      .replaceable<&Uploads::uploadFile>("uploadFile:name:inDirKey:force:");
  ClassBuilder<ZVDownloadManager, Tasks>("ZVDownloadManager")
      .classMethod("sharedInstance", &ZVDownloadManager::sharedInstance);
}

void openNotes() {
  using Note = ZelvarNoteWrapper;
  ClassBuilder<ZVNoteTaskManager, ZVTaskManager>("ZVNoteTaskManager")
      .classMethod("sharedInstance", &ZVNoteTaskManager::sharedInstance)
      .replaceable<&ZVNoteTaskManager::deleteNotes>("deleteNotes:block:");
  ClassBuilder<Note>("ZelvarNoteWrapper")
      .classMethod("wrapperWithNote:",
                   [](const ZelvarNotePtr& note) { return std::make_shared<Note>(note); })
      .replaceable<&Note::saveNoteWithTitle>("saveNoteWithTitle:content:imgSrcs:")
      .replaceable<&Note::fetchNoteContentIfNeeded>("fetchNoteContentIfNeeded:")
      .method("note", &Note::note)
      .method("content", &Note::content)
      .method("noteTitle", &Note::noteTitle);
}

void openBackup() {
  using Backup = ZVAlbumBackupManager;
  using Filter = ZVPhotoFilterManager;
  ClassBuilder<Backup, ZVServiceProtocol>("ZVAlbumBackupManager")
      .classMethod("sharedInstance", &Backup::sharedInstance)
      .replaceable<&Backup::pauseBackup>("pauseBackup")
      .replaceable<&Backup::resumeBackup>("resumeBackup")
      .replaceable<&Backup::restartBackup>("restartBackup")
      .replaceable<&Backup::cleanFailedAssetItems>("cleanFailedAssetItems")
      .replaceable<&Backup::refreshLibraryList>("refreshLibraryList")
      .method("getStatus", &Backup::getStatus);
  ClassBuilder<Filter, ZVServiceProtocol>("ZVPhotoFilterManager")
      .classMethod("sharedInstance", &Filter::sharedInstance)
      .replaceable<&Filter::doRefreshCloudAlbum>("doRefreshCloudAlbum")
      .replaceable<&Filter::countOfUnbackupAssetInfoSinceLastViewTime>(
          "countOfUnbackupAssetInfoSinceLastViewTime")
      .method("updateLastViewTimeOfUnbackupAssetInfo",
              &Filter::updateLastViewTimeOfUnbackupAssetInfo);
}

void openClipboard() {
  using Clipboard = ZVClipboard;
  ClassBuilder<RecvMsgData>("RecvMsgData")
      .method("idMsg", [](const RecvMsgData& message) { return message.idMsg; })
      .method("content", [](const RecvMsgData& message) { return message.content; });
  ClassBuilder<Clipboard, ZVServiceProtocol>("ZVClipboard")
      .classMethod("sharedInstance", &Clipboard::sharedInstance)
      .replaceable<&Clipboard::checkToLoadClipboard>("checkToLoadClipboard")
      .replaceable<&Clipboard::markAsRead>("markAsRead:")
      .replaceable<&Clipboard::deleteMessage>("deleteMessage:done:")
      .replaceable<&Clipboard::setUnsentText>("setUnsentText:")
      .replaceable<&Clipboard::sendText>("sendText:done:")
      .method("unsentText", &Clipboard::unsentText)
      .method("loadMessages:done:", &Clipboard::loadMessages);
}

}  // namespace

void openServices() {
  openRecords();
  ClassBuilder<ZVServiceProtocol>("ZVServiceProtocol")
      .replaceable<&ZVServiceProtocol::willLogin>("willLogin")
      .replaceable<&ZVServiceProtocol::willLogout>("willLogout");
  openSettings();
  openTasks();
  openNotes();
  openBackup();
  openClipboard();
}

}  // namespace shell
