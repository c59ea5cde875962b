#include "app/services/tasks/notes/ZelvarNoteWrapper.h"

#include "app/common/LogModules.h"
#include "app/common/ZVNotification.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/text/Strings.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/tasks/notes/NoteLength.h"
#include "app/services/tasks/notes/NotePictures.h"
#include "app/services/tasks/notes/NoteText.h"
#include "app/services/tasks/notes/TellUser.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/patch/runtime/Stubs.h"

using platform::Error;

namespace {

constexpr int64_t kHeldTitleWidth = 30;
/// How long a cached body waits for the current one.
constexpr double kRefreshSeconds = 3;

bool isLocalFile(const QString& source) {
  return NotePictures::isLocalPicture(source) && platform::files::exists(source);
}

/// The queue reads the file's size and digest, off the main thread.
ZelvarNotePicPtr localPicture(const QString& path) {
  const auto picture = std::make_shared<ZelvarNotePic>();
  picture->setPicId(ZVFileUtils::nameOfImagePath(path));
  picture->setPicType(ZelvarNotePic::fromPhone);
  picture->setLocalPath(path);
  return picture;
}

/// One that the note has had before keeps its size, digest and origin. The text no longer names its
/// file.
ZelvarNotePicPtr webPicture(const QString& address, const ZelvarNotePicList& before) {
  for (const ZelvarNotePicPtr& old : before) {
    if (old->picUrl() != address) continue;
    const ZelvarNotePicPtr picture = copyOf(*old);
    picture->setLocalPath({});
    return picture;
  }
  const auto picture = std::make_shared<ZelvarNotePic>();
  picture->setPicId(QString::number(qHash(address, 0)));
  picture->setPicType(ZelvarNotePic::fromWeb);
  picture->setPicUrl(address);
  return picture;
}

ZelvarNotePicList picturesAt(QStringList sources, const ZelvarNotePicList& before) {
  sources.removeDuplicates();
  ZelvarNotePicList pictures;
  for (const QString& source : sources) {
    if (isLocalFile(source)) {
      pictures << localPicture(source);
    } else if (source.startsWith("http")) {
      pictures << webPicture(source, before);
    } else {
      platform::logError(kModuleNote, "新建笔记取不到图片！ " + source);
    }
  }
  return pictures;
}

/// In the form of the service's ids: the note keeps it there.
QString newId() {
  return QString::fromStdString(base::random().uuid());
}

ZelvarNotePtr newNote(const QString& id) {
  const auto note = std::make_shared<ZelvarNote>();
  note->setNoteType(ZelvarNote::richText);
  note->setFid(id);
  return note;
}

/// One may have been read while it waited to be sent.
bool isSameSave(const ZelvarNote& a, const ZelvarNote& b) {
  return a.saveTime() != 0 && a.saveTime() == b.saveTime();
}

ZVTaskInfoPtr saveOf(const ZelvarNotePtr& note, bool isNew) {
  const auto task = std::make_shared<ZVTaskInfo>();
  task->setFile(note);
  task->setUserInfo({{kIsNewNoteMark, isNew}});
  return task;
}

}  // namespace

ZelvarNoteWrapper::ZelvarNoteWrapper(ZelvarNotePtr note) {
  localId_.set(newId());
  setNote(std::move(note));
}

void ZelvarNoteWrapper::setNote(ZelvarNotePtr note) {
  isNewNote_ = !note;
  isOfDraft_ = false;
  note_.set(std::move(note));
}

QString ZelvarNoteWrapper::content() const {
  const ZelvarNotePtr held = note();
  if (held && held->noteType() == ZelvarNote::article) return held->noteTextContent();
  const ZelvarHtmlPtr html = held ? held->htmlText() : nullptr;
  return html ? html->noteHtmlContent() : QString();
}

QString ZelvarNoteWrapper::noteTitle() const {
  const ZelvarNotePtr held = note();
  return held ? shortenedByCharLen(held->name(), kHeldTitleWidth) : QString();
}

QString ZelvarNoteWrapper::noteRemarks() const {
  const ZelvarNotePtr held = note();
  const ZelvarHtmlPtr remark = held ? held->noteArtcileComment() : nullptr;
  return remark ? remark->noteHtmlContent() : QString();
}

QString ZelvarNoteWrapper::autoFixTitleWithHtmlContent(const QString& html) {
  if (html.isEmpty()) return {};
  const QString title = getTitle(html).title;
  return title.isEmpty() ? "新建笔记" : title;
}

void ZelvarNoteWrapper::fetchNoteContentIfNeeded(Completion completion) {
  PATCHABLE(ZelvarNoteWrapper::fetchNoteContentIfNeeded, completion);
  if (!completion) return;
  if (isNewNote()) return completion(false);
  // An edit that starts from the service's older text would replace the one that still waits.
  const auto& saves = ZVNoteTaskManager::sharedInstance();
  if (const auto unsent = saves->unsentNote(note()->fid())) {
    unsent->setIsStared(note()->isStared());
    note_.set(unsent);
    isOfDraft_ = saves->draftGivenOn(unsent->fid()) != nullptr;
    return completion(contentLoaded());
  }
  // So would one that starts from a cached body, after another phone has changed the note.
  const auto end = [self = shared_from_this(), hasEnded = std::make_shared<std::atomic<bool>>(),
                    completion](const ZelvarNotePtr& whole, const Error& error) {
    if (hasEnded->exchange(true)) return;
    if (error.code == kNoSuchNoteCode) return completion(false);
    if (!whole || error) return self->useCachedContent(completion);
    self->note_.set(whole);
    completion(self->contentLoaded());
  };
  if (!CloudNetworkUtils::isNetworkEnable()) return useCachedContent(completion);
  if (contentLoaded()) {
    platform::Queue::global().after(kRefreshSeconds, [end] { end(nullptr, {}); });
  }
  base::shared<ZelvarSDK>()->fetchNoteDetail(note()->fid(), end);
}

/// The record that a screen has handed over may be from before the last save, or, from the recent
/// activity, lack the text.
void ZelvarNoteWrapper::useCachedContent(const Completion& completion) {
  base::shared<ZelvarSDK>()->fetchNoteList(
      [self = shared_from_this(), hasEnded = std::make_shared<std::atomic<bool>>(), completion](
          const ZelvarNoteList& cached, bool, const Error&) {
        if (hasEnded->exchange(true)) return;
        const ZelvarNotePtr held = self->note();
        const auto listed = std::ranges::find(cached, held->fid(), &ZelvarNote::fid);
        const bool isOlder = !self->contentLoaded() || held->ctime() == 0;
        const bool isLater =
            listed != cached.end() && (isOlder || (*listed)->mtime() > held->mtime());
        if (isLater) self->note_.set(*listed);
        completion(self->contentLoaded());
      });
}

void ZelvarNoteWrapper::fetchLaterNote(std::function<void(const ZelvarNotePtr&)> completion) {
  const ZelvarNotePtr held = note();
  if (isNewNote() || !held || isOfDraft_) return completion(nullptr);
  // On main, where editors save: meanwhile one may have saved, or shown what came with a later
  // answer.
  base::shared<ZelvarSDK>()->fetchListedNote(
      held->fid(), platform::onMain([self = shared_from_this(), completion](
                                        const ZelvarNotePtr& whole, const Error& error) {
        const ZelvarNotePtr shown = self->note();
        const bool isLater = !error && self->isOfThisNote(whole) &&
                             whole->mtime() > shown->mtime() && !isSameSave(*whole, *shown) &&
                             !ZVNoteTaskManager::sharedInstance()->hasUnsentSave(whole->fid());
        completion(isLater ? whole : nullptr);
      }));
}

void ZelvarNoteWrapper::startNote(Completion completion) {
  if (!completion) completion = [](bool) {};
  if (isNewNote()) return completion(false);
  const bool star = !note()->isStared();
  base::shared<ZelvarSDK>()->starNote(
      note()->fid(), star, [self = shared_from_this(), star, completion](const Error& error) {
        if (error) {
          telluser::error(star ? "收藏失败" : "取消收藏失败");
          telluser::error(cloudErrorDesc(error, "操作失败!"));
        } else {
          if (const ZelvarNotePtr held = self->note()) held->setIsStared(star);
          telluser::success(star ? "收藏成功" : "取消收藏成功");
        }
        completion(!error);
      });
}

bool ZelvarNoteWrapper::saveNoteWithTitle(const QString& title, const QString& content,
                                          const QStringList& imgSrcs) {
  PATCHABLE(ZelvarNoteWrapper::saveNoteWithTitle, title, content, imgSrcs);
  if (title.isEmpty() && content.isEmpty()) {
    telluser::error("笔记内容不能为空");
    return false;
  }
  if (notelength::isTooLong(content)) {
    telluser::error(notelength::tooLongText());
    return false;
  }
  if (!note()) note_.set(newNote(localId_.get()));
  write(*note(), title, content, imgSrcs);
  startUploadNote();
  return true;
}

void ZelvarNoteWrapper::write(ZelvarNote& note, const QString& title, const QString& content,
                              const QStringList& imgSrcs) const {
  const NoteText derived = getTitle(content);
  if (!note.htmlText()) note.setHtmlText(std::make_shared<ZelvarHtml>());
  note.htmlText()->setNotePics(picturesAt(imgSrcs, note.htmlText()->notePics()));
  note.htmlText()->setNoteHtmlContent(content.isNull() ? "" : content);
  note.setName(title.isEmpty() ? derived.title : title);
  note.setNoteSummary(derived.summary);
}

void ZelvarNoteWrapper::keepDraftWithTitle(const QString& title, const QString& content,
                                           const QStringList& imgSrcs) const {
  const ZelvarNotePtr held = note();
  const ZelvarNotePtr draft = held ? copyOf(*held) : newNote(localId_.get());
  if (const ZelvarHtmlPtr html = draft->htmlText()) draft->setHtmlText(copyOf(*html));
  write(*draft, title, content, imgSrcs);
  ZVNoteTaskManager::sharedInstance()->keepDraft(saveOf(draft, isNewNote()));
}

void ZelvarNoteWrapper::keepDraftWithMark(const QString& mark) const {
  const ZelvarNotePtr draft = copyOf(*note());
  const ZelvarHtmlPtr remark = draft->noteArtcileComment();
  draft->setNoteArtcileComment(remark ? copyOf(*remark) : std::make_shared<ZelvarHtml>());
  draft->noteArtcileComment()->setNoteHtmlContent(mark);
  ZVNoteTaskManager::sharedInstance()->keepDraft(saveOf(draft, isNewNote()));
}

void ZelvarNoteWrapper::dropDraft() const {
  ZVNoteTaskManager::sharedInstance()->dropDraft(draftId());
}

QString ZelvarNoteWrapper::draftId() const {
  const ZelvarNotePtr held = note();
  return held ? held->fid() : localId_.get();
}

bool ZelvarNoteWrapper::isOfThisNote(const ZelvarNotePtr& record) const {
  const ZelvarNotePtr held = note();
  return held && record && record->fid() == held->fid();
}

bool ZelvarNoteWrapper::isSavedElsewhere(const ZelvarNotePtr& record) const {
  return record != note() && isOfThisNote(record);
}

void ZelvarNoteWrapper::beginNewNote() {
  localId_.set(newId());
  setNote(nullptr);
}

void ZelvarNoteWrapper::saveArticleWithMark(const QString& mark, const QString& title) {
  const ZelvarNotePtr held = note();
  if (!held) return;
  if (!held->noteArtcileComment()) held->setNoteArtcileComment(std::make_shared<ZelvarHtml>());
  held->noteArtcileComment()->setNoteHtmlContent(mark);
  held->setName(title);
  startUploadNote();
}

void ZelvarNoteWrapper::startUploadNote() {
  const ZelvarNotePtr held = note();
  isOfDraft_ = false;
  ZVNoteTaskManager::sharedInstance()->startTask(saveOf(held, isNewNote()));
  ZVNotification::postNotificationName(kNoteIsSavedNotification, held);
}
