#include "app/tasks/notes/ZVNoteTaskManager.h"

#include <QDir>

#include "app/account/ZVLoginManager.h"
#include "app/common/CloudNetworkUtils.h"
#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVFileManager.h"
#include "app/common/ZVFileUtils.h"
#include "app/common/ZVNotification.h"
#include "app/common/ZelvarErrorMessage.h"
#include "app/tasks/notes/NotePictures.h"
#include "app/tasks/notes/ZelvarNoteWrapper.h"
#include "app/views/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/Folders.h"
#include "platform/foundation/Log.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

using platform::Error;

/// One attempt at one version of a note.
struct ZVNoteTaskManager::Save {
  ZVTaskInfoPtr task;
  /// The task's file when the attempt began; a newer save replaces that.
  ZelvarFilePtr version;
  /// The copy that is sent, and the editor's record of it, which a restart has lost.
  ZelvarNotePtr note;
  ZelvarNotePtr handedOver;
  /// There until the pictures have arrived.
  std::shared_ptr<NotePictures> pictures;
};

namespace {

constexpr double kTicketRetrySeconds = 20;

ZelvarNotePtr noteOf(const ZVTaskInfo& task) {
  return std::dynamic_pointer_cast<ZelvarNote>(task.file());
}

ZelvarNotePicList picturesOf(const ZelvarNote& note) {
  const ZelvarHtmlPtr html = note.htmlText();
  return html ? html->notePics() : ZelvarNotePicList();
}

ZelvarNotePicList localPicturesOf(const ZelvarNote& note) {
  ZelvarNotePicList pictures = picturesOf(note);
  pictures.removeIf([](const ZelvarNotePicPtr& each) { return each->localPath().isEmpty(); });
  return pictures;
}

ZelvarNotePtr deepCopyOf(const ZelvarNote& note) {
  const ZelvarNotePtr copy = copyOf(note);
  if (const auto remark = note.noteArtcileComment()) copy->setNoteArtcileComment(copyOf(*remark));
  if (const ZelvarHtmlPtr html = note.htmlText()) {
    ZelvarNotePicList pictures = html->notePics();
    for (ZelvarNotePicPtr& picture : pictures) picture = copyOf(*picture);
    copy->setHtmlText(copyOf(*html));
    copy->htmlText()->setNotePics(pictures);
  }
  return copy;
}

/// False when the text does not name the source.
bool replaceSource(ZelvarHtml& html, const QString& source, const QString& replacement) {
  QString text = html.noteHtmlContent();
  if (!text.contains(source)) return false;
  html.setNoteHtmlContent(text.replace(source, replacement));
  return true;
}

/// The app's folder may have moved since the note was written.
void refreshPicturePaths(ZelvarNote& note) {
  for (const ZelvarNotePicPtr& picture : localPicturesOf(note)) {
    const QString path = ZVFileUtils::refreshNoteImagePath(picture->localPath());
    if (!ZVFileUtils::checkFileExists(path)) continue;
    replaceSource(*note.htmlText(), picture->localPath(), path);
    picture->setLocalPath(path);
  }
}

/// Makes the note refer to the service's copies of those pictures that it names by their files.
void useAddresses(ZelvarNote& note, const ZelvarNotePicList& uploaded) {
  const ZelvarHtmlPtr html = note.htmlText();
  if (!html) return;
  ZelvarNotePicList pictures = html->notePics();
  for (const ZelvarNotePicPtr& each : uploaded) {
    const bool isShown = replaceSource(*html, each->localPath(), each->picUrl());
    const auto listed = std::ranges::find(pictures, each->localPath(), &ZelvarNotePic::localPath);
    if (listed != pictures.end()) {
      *listed = copyOf(*each);
    } else if (isShown) {
      pictures << copyOf(*each);
    }
  }
  html->setNotePics(pictures);
}

ZelvarNotePicList uploadedPicturesOf(const ZelvarNote& note) {
  ZelvarNotePicList pictures = localPicturesOf(note);
  pictures.removeIf([](const ZelvarNotePicPtr& each) { return each->picUrl().isEmpty(); });
  return pictures;
}

/// Only the editor's own copies: a note's HTML can name any file.
void removeCachedPicture(const QString& path) {
  const bool isCached = QDir::cleanPath(path).startsWith(platform::temporaryFolder());
  if (!isCached || !ZVFileUtils::checkFileExists(path)) return;
  if (ZVFileUtils::removeFileAtPath(path)) return;
  platform::log(base::LogLevel::error, kModuleTask, "删除笔记缓存图片失败! path:" + path);
}

}  // namespace

const std::shared_ptr<ZVNoteTaskManager>& ZVNoteTaskManager::sharedInstance() {
  return base::shared<ZVNoteTaskManager>();
}

ZVNoteTaskManager::ZVNoteTaskManager()
    : ZVTaskManager("com.zelvar.noteImageUploadManager_processUp") {
  ticketObserver_.observe(kZVGabbloTicketReadyNotification,
                          [this](const auto&) { gabbloTicketReady(); });
}

QString ZVNoteTaskManager::taskDBName() const {
  return ZVFileManager::noteTaskDBName();
}

void ZVNoteTaskManager::willLogin() {
  const auto& login = ZVLoginManager::sharedInstance();
  const bool awaits = login->loginType() == ZVLoginType::gabblo && login->gabbloTicket().isNull();
  onQueue([this, awaits] {
    beginLogin();
    awaitsTicket_ = awaits;
    awaits ? askForTicketLater() : loadListsLater();
  });
}

/// The login asks once. After a start without network, the saves would wait for the next start.
void ZVNoteTaskManager::askForTicketLater() {
  taskQueue().after(
      kTicketRetrySeconds, ofThisLogin([this] {
        if (!awaitsTicket_) return;
        if (CloudNetworkUtils::isNetworkEnable()) {
          ZVLoginManager::sharedInstance()->refreshGabbloTicketWithCompletionHandler({});
        }
        askForTicketLater();
      }));
}

void ZVNoteTaskManager::gabbloTicketReady() {
  onQueue([this] {
    if (std::exchange(awaitsTicket_, false)) loadListsLater();
  });
}

void ZVNoteTaskManager::willLogout() {
  taskQueue().sync([this] {
    ZVTaskManager::willLogout();
    current_.reset();
    awaitsTicket_ = false;
    handedOver_.clear();
    uploadedPictures_.clear();
    notesUpdateMap_.clear();
  });
}

void ZVNoteTaskManager::startTask(const ZVTaskInfoPtr& given) {
  const ZelvarNotePtr original = given ? noteOf(*given) : nullptr;
  if (!original) return platform::log(base::LogLevel::error, kModuleNone, "传入任务类型错误");
  onQueue([this, original, note = deepCopyOf(*original), fresh = given->copy()] {
    if (!openLists()) return;
    useAddresses(*note, uploadedPictures_);
    fresh->setFile(note);
    if (!findTask(*fresh)) appendTask(fresh);
    const ZVTaskInfoPtr task = internalTask(fresh);
    task->setFile(note);
    task->setForceTransfer(true);
    if (!current_ || current_->task != task) task->setStatus(ZVTaskStatus::waiting);
    handedOver_.insert(task->taskId(), original);
    saveDBTask(task);
    processNextTask();
  });
}

bool ZVNoteTaskManager::isHeldBack(const ZVTaskInfo& task) const {
  const ZelvarNotePtr note = noteOf(task);
  return !note || (awaitsTicket_ && !localPicturesOf(*note).isEmpty());
}

void ZVNoteTaskManager::processNextTask() {
  const ZVTaskInfoPtr task = current_ ? nullptr : firstAvaibleTask();
  if (!task) return;
  task->setStatus(ZVTaskStatus::running);
  const ZelvarNotePtr note = deepCopyOf(*noteOf(*task));
  refreshPicturePaths(*note);
  current_ = std::make_shared<Save>(task, task->file(), note, handedOver_.value(task->taskId()),
                                    std::make_shared<NotePictures>(taskQueue()));
  current_->pictures->uploadPhotos(
      picturesOf(*note), ofThisSave([this](const Error& error) { picturesEnded(error); }));
}

void ZVNoteTaskManager::picturesEnded(const Error& error) {
  current_->pictures.reset();
  if (error) return saveEnded(nullptr, error);
  const ZelvarNotePtr note = current_->note;
  useAddresses(*note, uploadedPicturesOf(*note));
  const ZelvarNotePicList pictures = picturesOf(*note);
  note->setThumbUrl(pictures.isEmpty() ? "" : pictures.first()->picUrl());
  const ZVTaskInfoPtr task = current_->task;
  if (task->file() == current_->version) {
    task->setFile(current_->version = note);
    saveDBTask(task);
  }

  const auto answered = ofThisSave([this](const ZelvarNotePtr& added, const Error& error) {
    if (error) ZVMessageTip::error(cloudErrorDesc(error, "操作失败!"));
    saveEnded(added, error);
  });
  const auto& cloud = base::shared<ZelvarSDK>();
  if (task->userInfo().value(kIsNewNoteMark, true).toBool()) return cloud->addNote(note, answered);
  cloud->modifyNote(note, [answered](uint64_t, const QByteArray&, const Error& error) {
    answered(ZelvarNotePtr(), error);
  });
}

void ZVNoteTaskManager::saveEnded(const ZelvarNotePtr& added, const Error& error) {
  const SavePtr save = std::exchange(current_, nullptr);
  const ZVTaskInfoPtr task = save->task;
  if (task->file() != save->version || (error && !isTaskAvaible(task))) {
    if (task->isActive()) task->setStatus(ZVTaskStatus::waiting);
  } else if (!error) {
    task->setStatus(ZVTaskStatus::finished);
    forgetTask(task);
    handedOver_.remove(task->taskId());
  }
  if (added) notesUpdateMap_.insert(task->taskId(), added);
  if (!error) sendSuccess(*save);
  processNextTask();
}

void ZVNoteTaskManager::sendSuccess(const Save& save) {
  const ZelvarNotePicList uploaded = uploadedPicturesOf(*save.note);
  if (!uploaded.isEmpty()) {
    // Saves that wait must not need the files any more, not even after a restart.
    uploadedPictures_ << uploaded;
    for (const ZVTaskInfoPtr& task : processList()) {
      if (const ZelvarNotePtr note = noteOf(*task)) useAddresses(*note, uploaded);
    }
    saveDBTasks(processList());
  }
  // On main, where the editor changes its record.
  platform::Queue::main().async([note = save.handedOver ? save.handedOver : save.note, uploaded,
                                 thumbUrl = save.note->thumbUrl(), queue = taskQueue()] {
    useAddresses(*note, uploaded);
    note->setThumbUrl(thumbUrl);
    ZVNotification::postNotificationName(kNoteUploadSuccessNotification, note);
    queue.async([uploaded] {
      for (const ZelvarNotePicPtr& picture : uploaded) removeCachedPicture(picture->localPath());
    });
  });
}

bool ZVNoteTaskManager::updateNoteWrapper(ZelvarNoteWrapper& wrapper) {
  const ZelvarNotePtr sent = wrapper.note();
  ZelvarNotePtr added;
  taskQueue().sync([&] {
    added = sent ? notesUpdateMap_.value(sent->fid()) : nullptr;
    if (added) notesUpdateMap_.clear();
  });
  if (!added) return false;
  if (!added->htmlText()) added->setHtmlText(sent->htmlText());
  wrapper.setNote(added);
  return true;
}

/// A text that is on its way is left to end: sent again, a new note would be added twice.
void ZVNoteTaskManager::cancelProcessTask() {
  if (current_ && current_->pictures) current_.reset();
}

void ZVNoteTaskManager::cancelTask(const ZVTaskInfoPtr& task) {
  if (current_ && current_->task == task) cancelProcessTask();
}
