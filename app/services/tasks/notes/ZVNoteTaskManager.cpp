#include "app/services/tasks/notes/ZVNoteTaskManager.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/tasks/notes/NoteLength.h"
#include "app/services/tasks/notes/NotePictures.h"
#include "app/services/tasks/notes/PictureSources.h"
#include "app/services/tasks/notes/TellUser.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/patch/runtime/Stubs.h"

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
  /// Until the files of its pictures have gone, too.
  std::shared_ptr<void> delay = platform::Application::shared()->delayEnd();
};

namespace {

constexpr double kTicketRetrySeconds = 20;
constexpr double kRetrySeconds = 60;
/// By then, the cloud has a note as a rule.
constexpr double kArrivalSeconds = 2;
/// Before the id of a note, the one under which its draft is stored.
const QString kDraftPrefix = QStringLiteral("draft:");
/// In the user info: the user has deleted the note before it was known to have arrived.
const QString kIsDeletedMark = QStringLiteral("isDeletedMark");

ZelvarNotePtr noteOf(const ZVTaskInfo& task) {
  return std::dynamic_pointer_cast<ZelvarNote>(task.file());
}

bool addsNote(const ZVTaskInfo& task) {
  return task.userInfo().value(kIsNewNoteMark, true).toBool();
}

/// When its note was first saved, by the phone's clock.
uint64_t timeOf(const ZVTaskInfo& task) {
  return static_cast<uint64_t>(task.task_ctime() * 1000) + platform::kReferenceDateMs;
}

bool isDeleted(const ZVTaskInfo& task) {
  return task.userInfo().contains(kIsDeletedMark);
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

/// What one editor saves goes on from what it has saved before, whatever the service has answered.
void nameText(ZelvarNote& note) {
  if (note.editId().isNull()) note.setEditId(QString::fromStdString(base::random().uuid()));
  // The service goes by the order of an editor's saves, also when the clock was put back.
  const auto now = static_cast<uint64_t>(base::clock().wallMs());
  note.setSaveTime(std::max(now, note.saveTime() + 1));
}

/// Somebody goes on with a text that lies on the disk. A copy of the phone may do so too, so what
/// is saved next is another edit.
void beginEdit(ZelvarNote& note) {
  if (note.editId().isNull()) return;
  QVariantMap earlier = note.earlierEdits();
  earlier.insert(note.editId(), static_cast<qulonglong>(note.saveTime()));
  note.setEarlierEdits(earlier);
  note.setEditId({});
}

void copyEdit(const ZelvarNote& from, ZelvarNote& to) {
  to.setEditId(from.editId());
  to.setSaveTime(from.saveTime());
  to.setEarlierEdits(from.earlierEdits());
}

void removeCachedPicture(const QString& path) {
  if (!NotePictures::isLocalPicture(path) || !ZVFileUtils::checkFileExists(path)) return;
  if (ZVFileUtils::removeFileAtPath(path)) return;
  platform::logError(kModuleTask, "删除笔记缓存图片失败! path:" + path);
}

}  // namespace

const std::shared_ptr<ZVNoteTaskManager>& ZVNoteTaskManager::sharedInstance() {
  return base::shared<ZVNoteTaskManager>();
}

ZVNoteTaskManager::ZVNoteTaskManager()
    : ZVTaskManager(platform::Queue("com.zelvar.noteImageUploadManager_processUp")) {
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
    const bool hasUnsent = !processList().empty() || !drafts_.isEmpty();
    if (hasUnsent && isRefusedByDisk()) {
      telluser::error("手机空间不足，笔记尚未保存，清理空间前请勿关闭应用");
    }
    ZVTaskManager::willLogout();
    current_.reset();
    drafts_.clear();
    draftGivenOn_ = nullptr;
    awaitsTicket_ = false;
    handedOver_.clear();
    retries_.clear();
    uploadedPictures_.clear();
    added_.clear();
  });
}

void ZVNoteTaskManager::startTask(const ZVTaskInfoPtr& given) {
  const ZelvarNotePtr original = given ? noteOf(*given) : nullptr;
  if (!original) return platform::logError(kModuleNone, "传入任务类型错误");
  nameText(*original);
  onQueue([this, original, note = deepCopyOf(*original), fresh = given->copy()] {
    if (!openLists()) return;
    fresh->setFile(note);
    startSaves({fresh}, original);
  });
}

/// A kill leaves all of them, or what was there before.
void ZVNoteTaskManager::startSaves(const ZVTaskInfoList& saves, const ZelvarNotePtr& original) {
  ZVTaskInfoList tasks;
  ZVTaskInfoList drafts;
  for (const ZVTaskInfoPtr& fresh : saves) {
    useAddresses(*noteOf(*fresh), uploadedPictures_);
    const ZVTaskInfoPtr task = enqueue(fresh, original);
    drafts_.remove(task->taskId());
    tasks.push_back(task);
    drafts.push_back(recordOfDraft(*task));
  }
  saveDBTasks(tasks, drafts);
  base::shared<ZelvarSDK>()->listsChanged({.kinds = CloudLists::notes});
  // A network is no promise that the cloud answers.
  const bool hasNetwork = CloudNetworkUtils::isNetworkEnable();
  taskQueue().after(hasNetwork ? kArrivalSeconds : 0, ofThisLogin([this] {
                      if (processList().empty() || !isRefusedByDisk()) return;
                      telluser::error("手机空间不足，笔记尚未保存，请联网或清理空间");
                    }));
  processNextTask();
}

ZVTaskInfoPtr ZVNoteTaskManager::enqueue(const ZVTaskInfoPtr& fresh,
                                         const ZelvarNotePtr& original) {
  if (!findTask(*fresh)) appendTask(fresh);
  const ZVTaskInfoPtr task = internalTask(fresh);
  task->setFile(fresh->file());
  task->setForceTransfer(true);
  if (QVariantMap info = task->userInfo(); info.remove(kIsDeletedMark)) task->setUserInfo(info);
  letWait(task);
  handedOver_.insert(task->taskId(), original);
  retries_.remove(task->taskId());
  return task;
}

ZelvarNotePtr ZVNoteTaskManager::unsentNote(const QString& noteId) {
  ZelvarNotePtr unsent;
  taskQueue().sync([&] {
    if (!openLists()) return;
    for (const ZVTaskInfoPtr& task : processList()) {
      const ZelvarNotePtr note = noteOf(*task);
      if (note && note->fid() == noteId && !isDeleted(*task)) unsent = deepCopyOf(*note);
    }
    const ZVTaskInfoPtr draft = drafts_.value(noteId);
    draftGivenOn_ = draft ? deepCopyOf(*noteOf(*draft)) : nullptr;
    if (draft) unsent = deepCopyOf(*draftGivenOn_);
    if (unsent) beginEdit(*unsent);
  });
  return unsent;
}

bool ZVNoteTaskManager::hasUnsentSave(const QString& noteId) {
  bool hasUnsent = false;
  taskQueue().sync([&] { hasUnsent = !openLists() || findTask(noteId); });
  return hasUnsent;
}

ZelvarNotePtr ZVNoteTaskManager::draftGivenOn(const QString& noteId) {
  ZelvarNotePtr draft;
  taskQueue().sync([&] {
    if (draftGivenOn_ && draftGivenOn_->fid() == noteId) draft = draftGivenOn_;
  });
  return draft;
}

ZelvarNoteList ZVNoteTaskManager::unsentNewNotes() {
  ZelvarNoteList unsent;
  taskQueue().sync([&] {
    if (!openLists()) return;
    for (const ZVTaskInfoPtr& task : processList()) {
      const ZelvarNotePtr note = noteOf(*task);
      if (!note || !addsNote(*task) || isDeleted(*task)) continue;
      unsent << deepCopyOf(*note);
      unsent.last()->setMtime(timeOf(*task));
      beginEdit(*unsent.last());
    }
  });
  return unsent;
}

ZelvarNoteList ZVNoteTaskManager::withUnsentNewNotes(ZelvarNoteList notes) {
  taskQueue().sync([&] {
    if (!openLists()) return;
    notes.removeIf([this](const ZelvarNotePtr& note) {
      const ZVTaskInfoPtr save = findTask(note->fid());
      return save && addsNote(*save);
    });
    notes << unsentNewNotes();
  });
  return notes;
}

// ---- Deleting.

void ZVNoteTaskManager::deleteNotes(
    const ZelvarNoteList& notes,
    std::function<void(const ZelvarNoteRetList&, const Error&)> block) {
  PATCHABLE(ZVNoteTaskManager::deleteNotes, notes, block);
  onQueue([this, notes, block = std::move(block)] {
    openLists();
    ZelvarNoteList known;
    for (const ZelvarNotePtr& note : notes) {
      const ZVTaskInfoPtr save = findTask(note->fid());
      if (save && addsNote(*save) && !hasLaterText(*save, *note)) {
        dropUnsentNote(note);
      } else {
        known << asLastSaved(note);
      }
    }
    if (known.isEmpty()) return block({}, {});
    const auto answered = [=](const ZelvarNoteRetList& results, const Error& error) {
      for (const ZelvarNoteRetPtr& result : results) {
        const auto note = std::ranges::find(known, result->noteID(), &ZelvarNote::fid);
        if (note == known.end()) continue;
        if (result->retCode() == 0) sharedInstance()->dropUnsentNote(*note);
        if (result->retCode() == kNoteHasChangedCode) {
          ZVNotification::postNotificationName(kNoteHasChangedNotification, *note);
        }
      }
      block(results, error);
    };
    base::shared<ZelvarSDK>()->deleteNote(known, answered);
  });
}

/// A list may have read the note before its last save on this phone, which the user knows.
ZelvarNotePtr ZVNoteTaskManager::asLastSaved(const ZelvarNotePtr& note) const {
  const ZelvarNotePtr current = copyOf(*note);
  const ZVTaskInfoPtr save = findTask(note->fid());
  const ZelvarNotePtr saved = save ? noteOf(*save) : handedOver_.value(note->fid());
  if (!saved || (save && addsNote(*save))) return current;
  copyEdit(*saved, *current);
  return current;
}

/// The user deletes another text than the one that waits: one that the service has, or an earlier
/// one.
bool ZVNoteTaskManager::hasLaterText(const ZVTaskInfo& save, const ZelvarNote& record) {
  const bool isOfService = record.ctime() != 0;
  return isOfService && noteOf(save)->saveTime() != record.saveTime();
}

/// The save of a note that the user has deleted would bring it back.
void ZVNoteTaskManager::dropUnsentNote(const ZelvarNotePtr& record) {
  onQueue([this, record] {
    if (!openLists()) return;
    const ZVTaskInfoPtr task = findTask(record->fid());
    if (task && hasLaterText(*task, *record)) return;
    if (task) addsNote(*task) ? deleteOnArrival(task) : removeTask(task);
    dropDraft(record->fid());
  });
}

/// The service may have the note already. The task stays until it has heard of the deletion, also
/// over a kill.
void ZVNoteTaskManager::deleteOnArrival(const ZVTaskInfoPtr& task) {
  discardFiles({task});
  const auto empty = std::make_shared<ZelvarNote>();
  empty->setFid(task->taskId());
  copyEdit(*noteOf(*task), *empty);
  task->setFile(empty);
  QVariantMap info = task->userInfo();
  info[kIsDeletedMark] = true;
  task->setUserInfo(info);
  saveDBTask(task);
  cancelTask(task);
  if (current_ && current_->task == task) return;
  task->setStatus(ZVTaskStatus::waiting);
  processNextTask();
}

void ZVNoteTaskManager::deletionEnded(const Error& error) {
  const ZVTaskInfoPtr task = std::exchange(current_, nullptr)->task;
  const bool isSavedAgain = !isDeleted(*task);  // by an editor that was still open
  if (!error && !isSavedAgain) {
    forgetTask(task);
    ZVNotification::postNotificationName(kNoteDeleteSuccessNotification, nullptr);
    base::shared<ZelvarSDK>()->listsChanged({.kinds = CloudLists::notes});
  } else if (isSavedAgain || !isTaskAvaible(task)) {
    task->setStatus(ZVTaskStatus::waiting);
  } else {
    retryLater(task);
  }
  processNextTask();
}

// ---- Drafts.

/// Drafts lie among the stored saves, so that each step from the one to the other is a single
/// write: a draft that outlived its save would replace it at the next login.
ZVTaskInfoPtr ZVNoteTaskManager::recordOfDraft(const ZVTaskInfo& draft) {
  const ZelvarNotePtr note = deepCopyOf(*noteOf(draft));
  note->setFid(kDraftPrefix + note->fid());
  const ZVTaskInfoPtr record = draft.copy();
  record->setFile(note);
  return record;
}

void ZVNoteTaskManager::keepDraft(const ZVTaskInfoPtr& given) {
  onQueue([this, draft = given->copy(), note = deepCopyOf(*noteOf(*given))] {
    if (!openLists()) return;
    useAddresses(*note, uploadedPictures_);
    draft->setFile(note);
    drafts_.insert(draft->taskId(), draft);
    saveDBTask(recordOfDraft(*draft));
  });
}

void ZVNoteTaskManager::dropDraft(const QString& noteId) {
  onQueue([this, noteId] {
    const ZVTaskInfoPtr draft = drafts_.take(noteId);
    if (draft) saveDBTasks({}, {recordOfDraft(*draft)});
  });
}

void ZVNoteTaskManager::saveDraft(const QString& noteId) {
  onQueue([this, noteId] {
    const ZVTaskInfoPtr draft = drafts_.value(noteId);
    if (!draft) return;
    saveUnattended(draft);
    ZVNotification::postNotificationName(kNoteIsSavedNotification, noteOf(*draft));
  });
}

/// Nobody has the text in an editor, to shorten it: what one note cannot hold goes into others.
void ZVNoteTaskManager::saveUnattended(const ZVTaskInfoPtr& task) {
  const ZelvarNotePtr note = deepCopyOf(*noteOf(*task));
  const bool isRichText = note->htmlText() && note->noteRawUrl().isNull();
  if (!isRichText || !notelength::isTooLong(*note)) return startTask(task);
  notelength::movePicturesToFiles(*note);
  const ZelvarNoteList parts = notelength::partsOf(*note);
  if (parts.size() > 1) telluser::hint("笔记内容过长，已分成几篇笔记");
  ZVTaskInfoList saves;
  for (const ZelvarNotePtr& part : parts) {
    const ZVTaskInfoPtr save = task->copy();
    nameText(*part);
    save->setFile(deepCopyOf(*part));
    if (!saves.empty()) save->setUserInfo({{kIsNewNoteMark, true}});
    saves.push_back(save);
  }
  std::ranges::reverse(saves);  // lists show the latest first
  startSaves(saves, nullptr);
}

/// All are taken out before the first is saved: that starts the next task, which must not be a
/// draft under its own id.
void ZVNoteTaskManager::listsLoaded() {
  ZVTaskInfoList drafts = processList();
  std::erase_if(drafts,
                [](const ZVTaskInfoPtr& task) { return !task->taskId().startsWith(kDraftPrefix); });
  for (const ZVTaskInfoPtr& draft : drafts) {
    takeOut(*draft);
    draft->file()->setFid(draft->taskId().mid(kDraftPrefix.size()));
    beginEdit(*noteOf(*draft));
  }
  for (const ZVTaskInfoPtr& draft : drafts) {
    if (!drafts_.contains(draft->taskId())) saveUnattended(draft);
  }
}

// ---- Saving.

void ZVNoteTaskManager::discardFiles(const ZVTaskInfoList& tasks) {
  for (const ZVTaskInfoPtr& task : tasks) {
    const ZelvarNotePtr note = noteOf(*task);
    if (!note) continue;
    for (const auto& picture : NotePictures::localPicturesOf(*note))
      removeCachedPicture(picture->localPath());
  }
}

bool ZVNoteTaskManager::isHeldBack(const ZVTaskInfo& task) const {
  const ZelvarNotePtr note = noteOf(task);
  return !note || (awaitsTicket_ && !NotePictures::localPicturesOf(*note).isEmpty());
}

void ZVNoteTaskManager::processNextTask() {
  const ZVTaskInfoPtr task = current_ ? nullptr : firstAvaibleTask();
  if (!task) return;
  task->setStatus(ZVTaskStatus::running);
  const ZelvarNotePtr note = deepCopyOf(*noteOf(*task));
  if (isDeleted(*task)) {
    current_ = std::make_shared<Save>(task, task->file(), note);
    return base::shared<ZelvarSDK>()->deleteNote(
        {note}, ofThisSave([this](const auto&, const Error& error) { deletionEnded(error); }));
  }
  refreshPicturePaths(*note);
  if (notelength::isTooLong(*note) && notelength::movePicturesToFiles(*note)) {
    task->setFile(deepCopyOf(*note));
    saveDBTask(task);
  }
  current_ = std::make_shared<Save>(task, task->file(), note, handedOver_.value(task->taskId()),
                                    std::make_shared<NotePictures>(taskQueue()));
  if (notelength::isTooLong(*note)) return refuseLongNote();
  current_->pictures->uploadPhotos(
      picturesOf(*note), ofThisSave([this](const Error& error) { picturesEnded(error); }));
}

/// The link would refuse the request. Told once: each return of the network leads here.
void ZVNoteTaskManager::refuseLongNote() {
  const ZVTaskInfoPtr task = current_->task;
  current_->pictures.reset();
  saveEnded(nullptr, {.domain = ZelvarErrorDomain, .code = 1, .text = notelength::tooLongText()});
  if (findTask(*task) == task) retries_[task->taskId()] = ++lastRetry_;
}

void ZVNoteTaskManager::picturesEnded(const Error& error) {
  if (error) return saveEnded(nullptr, error);
  current_->pictures.reset();
  const ZelvarNotePtr note = current_->note;
  useAddresses(*note, uploadedPicturesOf(*note));
  dropPicturesWithoutAddress(*note);
  const ZelvarNotePicList pictures = picturesOf(*note);
  note->setThumbUrl(pictures.isEmpty() ? "" : pictures.first()->picUrl());
  const ZVTaskInfoPtr task = current_->task;
  if (task->file() == current_->version) {
    task->setFile(current_->version = note);
    saveDBTask(task);
  }
  sendText();
}

/// May be repeated, also with a later text: the phone has named the note and the edit.
void ZVNoteTaskManager::sendText() {
  const ZelvarNotePtr note = current_->note;
  if (addsNote(*current_->task)) {
    const auto answered = [this, note](const ZelvarNotePtr& added, const Error& error) {
      if (added) note->setCtime(added->ctime());
      if (added) note->setMtime(added->mtime());
      textAnswered(added, error);
    };
    return base::shared<ZelvarSDK>()->addNote(note, ofThisSave(answered));
  }
  const auto answered = [this, note](uint64_t time, const QByteArray&, const Error& error) {
    if (!error) note->setMtime(time);
    textAnswered(nullptr, error);
  };
  base::shared<ZelvarSDK>()->modifyNote(note, ofThisSave(answered));
}

void ZVNoteTaskManager::textAnswered(const ZelvarNotePtr& added, const Error& error) {
  const ZVTaskInfoPtr task = current_->task;
  if (findTask(*task) != task || isDeleted(*task)) {
    // The user has deleted the note meanwhile. To store the save again would bring it back.
    task->setStatus(ZVTaskStatus::waiting);
    current_.reset();
    return processNextTask();
  }
  if (!addsNote(*task) && error.code == kNoSuchNoteCode) {
    task->setUserInfo({{kIsNewNoteMark, true}});
    return sendText();
  }
  saveEnded(added, error);
}

void ZVNoteTaskManager::saveEnded(const ZelvarNotePtr& added, const Error& error) {
  const SavePtr save = std::exchange(current_, nullptr);
  const ZVTaskInfoPtr task = save->task;
  const bool isToldAlready = retries_.contains(task->taskId());
  const bool isFull = error.code == ZelvarErrorCode::cloudIsFull;
  if (error && (!save->pictures || isFull) && !isToldAlready) {
    telluser::error(cloudErrorDesc(error, "操作失败!"));
  }
  const bool hasNewerVersion = task->file() != save->version;
  if (added) added_.insert(task->taskId(), added);
  if (!error) {
    // What its editor saves next goes on from this text.
    for (const ZelvarNotePtr& record : {noteOf(*task), handedOver_.value(task->taskId())}) {
      if (!record) continue;
      record->setCtime(save->note->ctime());
      record->setMtime(save->note->mtime());
    }
  }
  if (!error && !hasNewerVersion) {
    // A list may show it as it was before, also one from before a restart.
    if (!save->handedOver) handedOver_.insert(task->taskId(), save->note);
    task->setStatus(ZVTaskStatus::finished);
    forgetTask(task);
    retries_.remove(task->taskId());
  } else if (task->isActive() && (hasNewerVersion || !isTaskAvaible(task))) {
    task->setStatus(ZVTaskStatus::waiting);
  } else if (isFull || ZelvarErrorMessage::isUnanswered(error)) {
    retryLater(task);
  }
  if (!error) {
    sendSuccess(*save);
  } else if (!hasNewerVersion) {
    ZVNotification::postNotificationName(kNoteUploadFailureNotification, save->handedOver);
  }
  processNextTask();
}

/// No list shows the note, so nobody would start it again.
void ZVNoteTaskManager::retryLater(const ZVTaskInfoPtr& task) {
  const uint64_t number = retries_[task->taskId()] = ++lastRetry_;
  const auto stands = [this, id = task->taskId(), number] { return retries_.value(id) == number; };
  taskQueue().after(kRetrySeconds, guarded(stands, [this, task] {
                      letWait(task);
                      processNextTask();
                    }));
}

void ZVNoteTaskManager::letWait(const ZVTaskInfoPtr& task) {
  if (!current_ || current_->task != task) task->setStatus(ZVTaskStatus::waiting);
}

void ZVNoteTaskManager::serviceIsBack() {
  for (const ZVTaskInfoPtr& task : processList()) {
    if (retries_.contains(task->taskId())) letWait(task);
  }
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
    ZVTaskInfoList stored = processList();
    for (const ZVTaskInfoPtr& draft : drafts_) {
      useAddresses(*noteOf(*draft), uploaded);
      stored.push_back(recordOfDraft(*draft));
    }
    saveDBTasks(stored);
  }
  // Without network, the next edit starts from the cached list.
  base::shared<ZelvarSDK>()->fetchNoteList({});
  // On main, where the editor changes its record.
  platform::Queue::main().async([note = save.handedOver ? save.handedOver : save.note, uploaded,
                                 thumbUrl = save.note->thumbUrl(), queue = taskQueue(),
                                 delay = save.delay] {
    useAddresses(*note, uploaded);
    note->setThumbUrl(thumbUrl);
    ZVNotification::postNotificationName(kNoteUploadSuccessNotification, note);
    base::shared<ZelvarSDK>()->listsChanged({.kinds = CloudLists::notes});
    queue.async([uploaded, delay] {
      for (const ZelvarNotePicPtr& picture : uploaded) removeCachedPicture(picture->localPath());
    });
  });
}

bool ZVNoteTaskManager::updateNoteWrapper(ZelvarNoteWrapper& wrapper) {
  const ZelvarNotePtr sent = wrapper.note();
  ZelvarNotePtr added;
  taskQueue().sync([&] { added = sent ? added_.take(sent->fid()) : nullptr; });
  if (!added) return false;
  if (!added->htmlText()) added->setHtmlText(sent->htmlText());
  copyEdit(*sent, *added);
  wrapper.setNote(added);
  return true;
}

/// A text that is on its way is left to end.
void ZVNoteTaskManager::cancelProcessTask() {
  if (current_ && current_->pictures) current_.reset();
}

void ZVNoteTaskManager::cancelTask(const ZVTaskInfoPtr& task) {
  retries_.remove(task->taskId());
  if (current_ && current_->task == task) cancelProcessTask();
}
