#include "app/services/tasks/notes/ZVNoteTaskManager.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/tasks/notes/NoteLength.h"
#include "app/services/tasks/notes/NotePictures.h"
#include "app/services/tasks/notes/PictureSources.h"
#include "app/services/tasks/notes/TellUser.h"
#include "app/services/tasks/notes/UnconfirmedSave.h"
#include "app/services/tasks/notes/ZelvarNoteWrapper.h"
#include "base/Process.h"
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
  bool hasRetriedAdd = false;
};

namespace {

constexpr double kTicketRetrySeconds = 20;
constexpr double kRetrySeconds = 60;
/// By which the service's clock may be behind what the phone takes for its time: clocks drift, and
/// are set back.
constexpr int64_t kClockToleranceMs = 60'000;
/// Before the id of a note, the one under which its draft is stored.
const QString kDraftPrefix = QStringLiteral("draft:");
/// In the user info: the user has deleted the note while it was being added.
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
    sent_ = {};
  });
}

void ZVNoteTaskManager::startTask(const ZVTaskInfoPtr& given) {
  const ZelvarNotePtr original = given ? noteOf(*given) : nullptr;
  if (!original) return platform::logError(kModuleNone, "传入任务类型错误");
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
    sent_.followTime(*noteOf(*task));  // the next login knows nothing of the earlier saves
    drafts_.remove(task->taskId());
    tasks.push_back(task);
    drafts.push_back(recordOfDraft(*task));
  }
  saveDBTasks(tasks, drafts);
  if (!CloudNetworkUtils::isNetworkEnable()) {
    if (hasUnwritten()) telluser::error("手机空间不足，笔记尚未保存，请联网或清理空间");
    ZVNotification::postNotificationName(kNoteWaitsNotification, nullptr);
  }
  processNextTask();
}

ZVTaskInfoPtr ZVNoteTaskManager::enqueue(const ZVTaskInfoPtr& fresh,
                                         const ZelvarNotePtr& original) {
  followId(*fresh);
  if (!findTask(*fresh)) appendTask(fresh);
  const ZVTaskInfoPtr task = internalTask(fresh);
  task->setFile(fresh->file());
  task->setForceTransfer(true);
  if (QVariantMap info = task->userInfo(); info.remove(kIsDeletedMark)) task->setUserInfo(info);
  if (!current_ || current_->task != task) task->setStatus(ZVTaskStatus::waiting);
  handedOver_.insert(task->taskId(), original);
  retries_.remove(task->taskId());
  return task;
}

/// The service may have given the note an id since its editor read it.
void ZVNoteTaskManager::followId(ZVTaskInfo& task) const {
  const ZelvarNotePtr note = copyOf(*noteOf(task));
  if (!sent_.followId(*note)) return;
  task.setFile(deepCopyOf(*note));
  task.setUserInfo({{kIsNewNoteMark, false}});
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
  });
  return unsent;
}

ZelvarNotePtr ZVNoteTaskManager::draftGivenOn(const QString& noteId) {
  ZelvarNotePtr draft;
  taskQueue().sync([&] {
    const bool isOfNote =
        draftGivenOn_ && sent_.currentId(draftGivenOn_->fid()) == sent_.currentId(noteId);
    if (isOfNote) draft = draftGivenOn_;
  });
  return draft;
}

ZelvarNotePtr ZVNoteTaskManager::withCurrentId(const ZelvarNotePtr& note) {
  ZelvarNotePtr current = note;
  taskQueue().sync([&] {
    const QString id = sent_.currentId(note->fid());
    if (id == note->fid()) return;
    current = copyOf(*note);
    current->setFid(id);
    current->setHtmlText(nullptr);
    current->setNoteTextContent({});
  });
  return current;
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
    }
  });
  return unsent;
}

/// The unsent copy is the one to show: an edit or deletion of it reaches the other, whatever has
/// become of the request. One of the service's copy would leave the save to add the note again.
ZelvarNoteList ZVNoteTaskManager::withUnsentNewNotes(ZelvarNoteList notes) {
  taskQueue().sync([&] {
    if (!openLists()) return;
    for (const ZVTaskInfoPtr& task : processList()) {
      const auto request = addsNote(*task) ? UnconfirmedSave::of(*task) : std::nullopt;
      if (request) notes.removeOne(request->noteIn(notes, sent_.newIds()));
    }
    notes << unsentNewNotes();
  });
  return notes;
}

// ---- Deleting.

void ZVNoteTaskManager::deleteNotes(
    const ZelvarNoteList& notes,
    std::function<void(const ZelvarNoteRetList&, const Error&)> block) {
  PATCHABLE(ZVNoteTaskManager::deleteNotes, notes, block);
  ZelvarNoteList records = notes;
  for (ZelvarNotePtr& note : records) note = copyOf(*note);
  onQueue([this, records, block = std::move(block)] {
    openLists();
    const NoteDeletion deletion = deletionOf(records);
    if (deletion.notes.isEmpty()) return block({}, {});
    const auto dropSave = ofThisLogin([this](const NoteDeletion::Add& add) {
      const ZVTaskInfoPtr task = findTask(add.taskId);
      const bool hasLaterText = task && !add.request.sent(*noteOf(*task));
      if (!hasLaterText) dropUnsentNote(add.taskId);
    });
    deletion.start([=, deleted = deletion.notes](const ZelvarNoteRetList& results,
                                                 const NoteDeletion::Arrived& arrived,
                                                 const Error& error) {
      for (const ZelvarNoteRetPtr& result : results) {
        const auto note = std::ranges::find(deleted, result->noteID(), &ZelvarNote::fid);
        if (result->retCode() == kNoteHasChangedCode && note != deleted.end()) {
          ZVNotification::postNotificationName(kNoteIsSavedNotification, *note);
        }
        if (result->retCode() != 0) continue;
        sharedInstance()->dropUnsentNote(result->noteID());
        if (const auto add = arrived.find(result->noteID()); add != arrived.end()) dropSave(*add);
      }
      block(results, error);
    });
  });
}

/// Drops the notes that only this phone has; the rest is for the service to delete.
NoteDeletion ZVNoteTaskManager::deletionOf(const ZelvarNoteList& records) {
  NoteDeletion deletion;
  for (const ZelvarNotePtr& note : records) {
    sent_.followId(*note);
    sent_.followTime(*note);
    const ZVTaskInfoPtr save = findTask(note->fid());
    if (save && addsNote(*save)) {
      dropUnsentNote(note->fid());
      continue;
    }
    deletion.notes.append(note);
    const auto request = save ? UnconfirmedSave::of(*save) : std::nullopt;
    if (request) deletion.changes.push_back({note, *request});
  }
  for (const ZVTaskInfoPtr& task : processList()) {
    const auto request = addsNote(*task) ? UnconfirmedSave::of(*task) : std::nullopt;
    if (request) deletion.adds.push_back({task->taskId(), *request});
  }
  deletion.otherIds = sent_.newIds();
  return deletion;
}

/// The save of a note that the user has deleted would bring it back.
void ZVNoteTaskManager::dropUnsentNote(const QString& noteId) {
  onQueue([this, noteId] {
    if (!openLists()) return;
    if (const ZVTaskInfoPtr task = findTask(noteId)) {
      const bool mayHaveArrived = addsNote(*task) && UnconfirmedSave::of(*task);
      mayHaveArrived ? deleteOnArrival(task) : removeTask(task);
    }
    dropDraft(noteId);
  });
}

/// The task stays until it is known what has become of the request, also over a kill.
void ZVNoteTaskManager::deleteOnArrival(const ZVTaskInfoPtr& task) {
  discardFiles({task});
  const auto empty = std::make_shared<ZelvarNote>();
  empty->setFid(task->taskId());
  task->setFile(empty);
  QVariantMap info = task->userInfo();
  info[kIsDeletedMark] = true;
  task->setUserInfo(info);
  saveDBTask(task);
  handedOver_.remove(task->taskId());
  retries_.remove(task->taskId());
  if (current_ && current_->task == task) return;
  task->setStatus(ZVTaskStatus::waiting);
  processNextTask();
}

void ZVNoteTaskManager::deleteArrived(const ZelvarNotePtr& arrived, const Error& error) {
  if (!arrived) return deletionEnded(error);
  base::shared<ZelvarSDK>()->deleteNote(
      {arrived}, ofThisSave([this](const auto&, const Error& failed) { deletionEnded(failed); }));
}

void ZVNoteTaskManager::deletionEnded(const Error& error) {
  const ZVTaskInfoPtr task = std::exchange(current_, nullptr)->task;
  const bool isSavedAgain = !isDeleted(*task);  // by an editor that was still open
  if (!error && !isSavedAgain) {
    forgetTask(task);
    ZVNotification::postNotificationName(kNoteDeleteSuccessNotification, nullptr);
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
ZVTaskInfoPtr ZVNoteTaskManager::recordOfDraft(const ZVTaskInfo& draft) const {
  const ZelvarNotePtr note = deepCopyOf(*noteOf(draft));
  sent_.followTime(*note);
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
    followId(*draft);
    drafts_.insert(draft->taskId(), draft);
    saveDBTask(recordOfDraft(*draft));
  });
}

void ZVNoteTaskManager::dropDraft(const QString& noteId) {
  onQueue([this, noteId] {
    const ZVTaskInfoPtr draft = drafts_.take(sent_.currentId(noteId));
    if (draft) saveDBTasks({}, {recordOfDraft(*draft)});
  });
}

void ZVNoteTaskManager::saveDraft(const QString& noteId) {
  onQueue([this, noteId] {
    const ZVTaskInfoPtr draft = drafts_.value(sent_.currentId(noteId));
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
  }
  for (const ZVTaskInfoPtr& draft : drafts) {
    if (!drafts_.contains(draft->taskId())) saveUnattended(draft);
  }
}

/// What was typed since the save goes on from what that has made of the note.
void ZVNoteTaskManager::forgetSaved(const ZVTaskInfoPtr& task) {
  ZVTaskInfoList gone{task};
  ZVTaskInfoList kept;
  if (const ZVTaskInfoPtr draft = drafts_.take(task->taskId())) {
    gone.push_back(recordOfDraft(*draft));
    followId(*draft);
    drafts_.insert(draft->taskId(), draft);
    kept.push_back(recordOfDraft(*draft));
  }
  takeOut(*task);
  saveDBTasks(kept, gone);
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
  addsNote(*task) ? addUnlessArrived() : sendText();
}

void ZVNoteTaskManager::addUnlessArrived() {
  const ZVTaskInfoPtr task = current_->task;
  // On a full disk, an earlier run could not record that it had sent the note.
  const bool isOfEarlierRun = !handedOver_.contains(task->taskId());
  if (isOfEarlierRun && !UnconfirmedSave::of(*task)) {
    UnconfirmedSave::record(*task, *current_->note,
                            static_cast<int64_t>(timeOf(*task)) - kClockToleranceMs);
  }
  const auto earlier = UnconfirmedSave::of(*task);
  if (!earlier) return sendText();
  earlier->findNote(sent_.newIds(),
                    ofThisSave([this, earlier](const ZelvarNotePtr& found, const Error& error) {
                      if (isDeleted(*current_->task)) return deleteArrived(found, error);
                      if (!found && !error) return sendText();
                      if (found && !earlier->sent(*current_->note))
                        current_->version = nullptr;  // an older one
                      saveEnded(found, error);
                    }));
}

void ZVNoteTaskManager::sendText() {
  if (!addsNote(*current_->task)) return changeText();
  const int64_t reached = std::max(
      ZVUserManager::sharedInstance()->serverTime() - kClockToleranceMs, sent_.lastAddMs() + 1);
  UnconfirmedSave::record(*current_->task, *current_->note, reached);
  saveDBTask(current_->task);
  base::shared<ZelvarSDK>()->addNote(
      current_->note, ofThisSave([this](const ZelvarNotePtr& added, const Error& error) {
        textAnswered(added, error);
      }));
}

/// The request names the change time of the text that was edited. When the service has a later one,
/// it keeps what somebody else has written.
void ZVNoteTaskManager::changeText() {
  const ZelvarNotePtr& note = current_->note;
  sent_.followTime(*note);
  const auto earlier = UnconfirmedSave::of(*current_->task);
  if (!earlier) return sendChange();
  base::shared<ZelvarSDK>()->fetchNoteDetail(
      note->fid(), ofThisSave([this, earlier](const ZelvarNotePtr& whole, const Error& error) {
        if (endIfDeleted()) return;
        if (ZelvarErrorMessage::isUnanswered(error)) return saveEnded(nullptr, error);
        if (whole && earlier->sent(*whole)) {
          sent_.noteChanged(whole->fid(), current_->note->mtime(), whole->mtime());
          current_->note->setMtime(whole->mtime());
        }
        sendChange();
      }));
}

void ZVNoteTaskManager::sendChange() {
  const ZelvarNotePtr& note = current_->note;
  UnconfirmedSave::record(*current_->task, *note);
  saveDBTask(current_->task);
  const auto answered = [this, id = note->fid(), before = note->mtime()](
                            uint64_t time, const QByteArray&, const Error& error) {
    if (!error) sent_.noteChanged(id, before, time);
    textAnswered(nullptr, error);
  };
  base::shared<ZelvarSDK>()->modifyNote(note, ofThisSave(answered));
}

/// True when the user has deleted the note meanwhile. To store the save again would bring it back.
bool ZVNoteTaskManager::endIfDeleted() {
  const ZVTaskInfoPtr task = current_->task;
  if (findTask(*task) == task) return false;
  current_.reset();
  processNextTask();
  return true;
}

void ZVNoteTaskManager::textAnswered(const ZelvarNotePtr& added, const Error& error) {
  if (endIfDeleted()) return;
  const ZVTaskInfoPtr task = current_->task;
  if (isDeleted(*task)) {
    return ZelvarErrorMessage::isUnanswered(error) ? addUnlessArrived() : deleteArrived(added, {});
  }
  if (!addsNote(*task) && error.code == kNoSuchNoteCode) {
    task->setUserInfo({{kIsNewNoteMark, true}});
    return sendText();
  }
  // In place of the link's one resend, which an add does not get.
  const bool mayHaveArrived = addsNote(*task) && ZelvarErrorMessage::isUnanswered(error);
  if (mayHaveArrived && !std::exchange(current_->hasRetriedAdd, true)) return addUnlessArrived();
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
  if (added) {
    sent_.noteAdded(task->taskId(), added);
    if (hasNewerVersion) saveDBTask(enqueue(task->copy(), handedOver_.value(task->taskId())));
  }
  if (added || (!error && !hasNewerVersion)) {
    task->setStatus(ZVTaskStatus::finished);
    forgetSaved(task);
    handedOver_.remove(task->taskId());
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
                      if (current_ && current_->task == task) return;
                      task->setStatus(ZVTaskStatus::waiting);
                      processNextTask();
                    }));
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
  taskQueue().sync([&] { added = sent ? sent_.takeRecord(sent->fid()) : nullptr; });
  if (!added) return false;
  if (!added->htmlText()) added->setHtmlText(sent->htmlText());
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
