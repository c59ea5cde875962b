#include "app/features/notes/ZVNoteEditViewController.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/text/Strings.h"
#include "app/features/notes/SaveQuestion.h"
#include "app/services/tasks/notes/NotePictures.h"
#include "app/services/tasks/notes/ZVNoteTaskManager.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "base/RandomSource.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"

using platform::Application;
using platform::Queue;

namespace {

constexpr double kTitleTop = 64;
constexpr double kTitleHeight = 40;
constexpr int kTitleWidth = 30;
/// The body of a new note is read at most this often while the user types.
constexpr double kFollowSeconds = 0.15;
/// Most notes are there before it shows.
constexpr double kSecondsBeforeSpinner = 1;
constexpr double kNewsSeconds = 10;
/// How long a save waits for them.
constexpr double kSecondsForNews = 3;

/// An editor is about to read its note. Others keep this until their drafts are up to date: it has
/// to begin with them, since both drafts are of one note.
struct NoteOpening {
  NoteOpening(ZelvarNotePtr opened, base::Block whenReady)
      : note(std::move(opened)), read(std::move(whenReady)) {}
  ~NoteOpening() { read(); }

  const ZelvarNotePtr note;
  const base::Block read;
};
const QString kNoteIsOpenedNotification = QStringLiteral("NoteIsOpened");

void askForNews() {
  if (Application::shared()->state() == Application::State::background) return;
  base::shared<ZelvarSDK>()->refresh({.kinds = CloudLists::notes}, {});
}

/// Its path; null when it cannot be written.
QString writePicture(const QByteArray& jpeg) {
  const double seconds = static_cast<double>(base::clock().wallMs()) / 1000;
  const QString name =
      QString::number(seconds, 'f', 3) + QString::number(base::random().below(1000));
  const QString path = ZVFileUtils::noteImageCachePathWithName(name);
  // As the text that names it.
  constexpr auto kDurable = base::Durable::machine;
  return !jpeg.isEmpty() && platform::files::replace(path, jpeg, kDurable) ? path : QString();
}

}  // namespace

std::shared_ptr<ZVNoteEditViewController> ZVNoteEditViewController::viewControllerWithUserInfos(
    const QVariantMap& params) {
  const auto editor = std::make_shared<ZVNoteEditViewController>(nullptr);
  editor->presetContent = params.value("preset").toString();
  return editor;
}

ZVNoteEditViewController::ZVNoteEditViewController(ZelvarNotePtr note)
    : noteWrapper_(std::make_shared<ZelvarNoteWrapper>(note)),
      titleField_(std::make_shared<ZVNoteTitleField>()),
      maskView_(std::make_shared<ui::View>()),
      bottomToolBar_(std::make_shared<NoteToolBar>(noteWrapper_, "笔记删除失败!",
                                                   weakly([this] { draft_.end(); }))),
      content_(note ? Content::missing : Content::inPage),
      shouldAutoFixTitle_(!note),
      draft_(noteWrapper_, weakly([this] { writeDraft(); })) {
  setHidesBottomBarWhenPushed(true);
}

ZVNoteEditViewController::~ZVNoteEditViewController() {
  if (draft_.isStored()) return;  // it names the pictures
  for (const QString& path : unsavedPictures_) platform::files::remove(path);
}

// --- The screen ---

void ZVNoteEditViewController::viewDidLoad() {
  ZVEditorViewController::viewDidLoad();
  setupSubviews();
  setTitle(noteWrapper_->isNewNote() ? "新建笔记" : "笔记");
  titleField_->setText(savedTitle_ = noteWrapper_->noteTitle());
  navigationItem()->setRightItem(ui::BarItem::custom(ui::strong(&editButton())));
  editStateChangeTo(noteWrapper_->isNewNote());

  observer_.observe(kNoteUploadSuccessNotification, [this](const platform::Notification& notice) {
    noteUploadSuccess(notice.object.as<ZelvarNote>());
  });
  observer_.observe(kNoteIsSavedNotification, [this](const platform::Notification& notice) {
    const ZelvarNotePtr record = notice.object.as<ZelvarNote>();
    if (noteWrapper_->isSavedElsewhere(record)) noteIsSavedElsewhere(*record);
  });
  observer_.observe(kNoteHasChangedNotification, [this](const platform::Notification& notice) {
    if (noteWrapper_->isOfThisNote(notice.object.as<ZelvarNote>())) followOtherDevices();
  });
  observer_.observe(kNoteIsOpenedNotification, [this](const platform::Notification& notice) {
    const auto opening = notice.object.as<NoteOpening>();
    if (!isEditing() || !noteWrapper_->isOfThisNote(opening->note)) return;
    readUnfinishedBody([this, opening](const std::optional<EditorBody>& body) {
      if (body) keepDraft(*body);
    });
  });
  observer_.observe(kDraftIsDroppedNotification, [this](const platform::Notification& notice) {
    if (noteWrapper_->isSavedElsewhere(notice.object.as<ZelvarNote>())) writeDraft();
  });
  observer_.observe(kFileRemovedNotification, [this](const platform::Notification& notice) {
    const auto removed = notice.object.as<ZelvarItemList>();
    if (!removed || draft_.hasEnded()) return;
    const ZelvarNoteList notes = actions::itemsOf<ZelvarNote>(*removed);
    const auto isThis = [this](const auto& note) { return noteWrapper_->isOfThisNote(note); };
    if (std::ranges::any_of(notes, isThis)) noteIsDeletedElsewhere();
  });
  observer_.observe(kListsChangedNotification, [this](const platform::Notification& notice) {
    const bool isNews = notice.object.as<CloudLists>()->kinds & CloudLists::notes;
    if (isNews && view()->window()) followOtherDevices();
  });
  observer_.observe(platform::kApplicationDidBecomeActive, [this](const auto&) {
    if (newsTimer_.isActive()) askForNews();
  });
  observer_.observe(platform::kApplicationWillTerminate, [this](const auto&) {
    if (isVisible()) draft_.changed();  // the page may not have told of the last letter yet
    draft_.flush();
    if (isVisible()) saveDraft();
  });
  observer_.observe(kZVOverlayWindowWillHidden, [this](const auto&) { screenUnlocked(); });
  observer_.observe(kCloudNetworkStatusChange, [this](const auto&) {
    if (!CloudNetworkUtils::isNetworkEnable()) return;
    content_ == Content::missing ? fetchContent() : editorView().refreshImages();
  });
  observer_.observe(kNoteUploadFailureNotification, [this](const platform::Notification& notice) {
    noteUploadFailure(notice.object.as<ZelvarNote>());
  });
}

void ZVNoteEditViewController::setupSubviews() {
  const QRectF body = view()->bounds().adjusted(0, kTitleTop + kTitleHeight, 0, 0);
  editorView().setFrame(body);

  view()->add(titleField_)->setFrame({0, kTitleTop, body.width(), kTitleHeight});
  titleField_->setResizing(ui::kFlexibleWidth);
  titleField_->setDelegate(this);
  titleField_->on(ui::ControlEvent::editingChanged,
                  weakly([this](ui::Control&) { textFieldDidChange(); }));

  view()->add(maskView_)->setFrame(body);
  maskView_->setResizing(ui::kFills);
  maskView_->setBackgroundColor(Qt::white);
  // Until it has its text, the page would invite to write one, as if the note were empty.
  maskView_->setAlpha(canEdit() ? 0 : 1);
  maskView_->setTakesTouches(false);

  view()->add(bottomToolBar_);
}

void ZVNoteEditViewController::viewWillAppear(bool animated) {
  ZVEditorViewController::viewWillAppear(animated);
  content_ == Content::missing ? fetchContent() : followOtherDevices();
  newsTimer_.repeat(kNewsSeconds, askForNews);
}

void ZVNoteEditViewController::viewDidAppear(bool animated) {
  if (draft_.hasEnded()) return closeNoteEditViewController();  // deleted by an editor above
  ZVEditorViewController::viewDidAppear(animated);
}

/// A link may be closing the editor.
void ZVNoteEditViewController::viewWillDisappear(bool animated) {
  ZVEditorViewController::viewWillDisappear(animated);
  hideSpinner();
  newsTimer_.cancel();
  draft_.flush();
}

void ZVNoteEditViewController::updateBars() {
  const bool isNew = noteWrapper_->isNewNote();
  const bool isBlank = isNew && !noteWrapper_->note() && !hasBody_ && titleField_->text().isEmpty();
  editButton().setHidden(isBlank || editLock_);
  editButton().setEnabled(canEdit());
  editButton().setAlpha(canEdit() ? 1 : 0.4);
  bottomToolBar_->setHidden(isNew || showsFormattingBar_);
}

void ZVNoteEditViewController::closeNoteEditViewController() {
  ui::NavigationController* const stack = navigationController();
  if (!stack || stack->pages().size() < 2) return dismiss(true);
  if (stack->topPage() == this) stack->pop(true);
}

// --- Loading ---

void ZVNoteEditViewController::fetchContent() {
  content_ = Content::fetching;
  calls_.later("spinner", kSecondsBeforeSpinner, [this] { loadingTip_.show(); });
  platform::NotificationCenter::shared()->post(
      kNoteIsOpenedNotification,
      std::make_shared<NoteOpening>(noteWrapper_->note(), weakly([this] { readNote(); })));
}

void ZVNoteEditViewController::readNote() {
  noteWrapper_->fetchNoteContentIfNeeded(platform::onMain(
      weakly([this](bool isFetched) { isFetched ? showNote() : contentDidFail(); })));
}

void ZVNoteEditViewController::showNote() {
  content_ = Content::fetched;
  titleField_->setText(savedTitle_ = noteWrapper_->noteTitle());
  bottomToolBar_->updateStarState();
  loadContent();
}

/// What other devices have made of the note comes into the page while nobody writes, and with a
/// save beside what was written here. Where both have changed the same words or the title, the
/// service sets one text beside the other. What no page shows is not taken: it could be deleted
/// unseen.
void ZVNoteEditViewController::followOtherDevices(base::Block then) {
  const auto isTime = [this] { return canEdit() && (!isEditing() || calls_.isPlanned("save")); };
  if (!isTime()) return then();
  noteWrapper_->fetchLaterNote(weakly([=, this](const ZelvarNotePtr& later) {
    if (!later || !isTime()) return then();
    // Somebody has tapped into the text again, writes on, and saves later.
    if (isEditing() && view()->hasFocus()) return calls_.cancel("save");
    followLaterNote(later, then);
  }));
}

/// One at a time: a text that came into the page twice would stand there twice.
void ZVNoteEditViewController::followLaterNote(const ZelvarNotePtr& later,
                                               const base::Block& then) {
  const bool isRenamedHere = titleField_->text() != savedTitle_;
  if (isRenamedHere && later->name() != noteWrapper_->note()->name()) return then();
  if (std::exchange(isFollowing_, true)) return then();
  const QString known = noteWrapper_->content();
  followBodyText(known, ZelvarNoteWrapper(later).content(), [=, this](bool isInPage) {
    isFollowing_ = false;
    // What has been saved meanwhile is another text.
    if (isInPage && noteWrapper_->content() == known) goOnFrom(later);
    then();
  });
}

void ZVNoteEditViewController::goOnFrom(const ZelvarNotePtr& later) {
  noteWrapper_->setNote(later);
  const QString shown = std::exchange(savedTitle_, noteWrapper_->noteTitle());
  if (titleField_->text() == shown) titleField_->setText(savedTitle_);
  bottomToolBar_->updateStarState();
}

void ZVNoteEditViewController::readyForWork() {
  ZVEditorViewController::readyForWork();
  loadContent();
  followOtherDevices();  // nothing came into a page that was lost
}

void ZVNoteEditViewController::loadContent() {
  if (content_ != Content::fetched || !didFinishLoadingEditor()) return;
  content_ = Content::enteringPage;
  QStringList paths;  // only a save that still waits has any
  for (const auto& picture : NotePictures::localPicturesOf(*noteWrapper_->note()))
    paths << picture->localPath();
  setBodyText(noteWrapper_->content(), paths, [this](bool isInPage) { bodyEntered(isInPage); });
}

void ZVNoteEditViewController::bodyEntered(bool isInPage) {
  if (content_ != Content::enteringPage) return;  // that page was lost
  if (!isInPage) return contentDidFail();
  content_ = Content::inPage;
  hideSpinner();
  maskView_->setAlpha(0);
  updateBars();
}

void ZVNoteEditViewController::editorViewDidLosePage(ZVEditorView& editor) {
  ZVEditorViewController::editorViewDidLosePage(editor);
  isFollowing_ = false;
  if (content_ == Content::enteringPage) content_ = Content::fetched;
}

/// What was typed here, and what the other editor of the note did not have when it began.
bool ZVNoteEditViewController::hasOwnText(const std::optional<EditorBody>& body) const {
  if (!isEditing() || (body && !isContentChanges(*body))) return false;
  const ZelvarNotePtr known =
      ZVNoteTaskManager::sharedInstance()->draftGivenOn(noteWrapper_->draftId());
  if (!body || !known) return true;
  const QString title = titleToSave();
  const bool isSameTitle = title.isEmpty() || title == known->name();
  return !isSameTitle || !isSameText(*body, known->htmlText()->noteHtmlContent());
}

void ZVNoteEditViewController::keepAsNewNote() {
  draft_.drop();  // it has the old id
  noteWrapper_->beginNewNote();
  updateBars();
  writeDraft();
}

/// A link has opened the note in another editor, over this one. Text that only this one has stays,
/// and goes into a note of its own.
void ZVNoteEditViewController::noteIsSavedElsewhere(const ZelvarNote& record) {
  if (!parent()) return;  // a link has closed both, and the draft of this one is saved next
  // The other editor may have begun with the draft of this one.
  for (const ZelvarNotePicPtr& picture : NotePictures::localPicturesOf(record))
    unsavedPictures_.removeAll(picture->localPath());
  readBody([this](const std::optional<EditorBody>& body) {
    if (hasOwnText(body)) return keepAsNewNote();
    draft_.wasSaved();
    stopEditing();
    content_ = Content::missing;
    if (view()->window()) fetchContent();  // also while the page slides back in
  });
}

/// Whoever deletes a note gives up the text that the screen shows, and no other: text that only
/// this editor has stays as well.
void ZVNoteEditViewController::noteIsDeletedElsewhere() {
  readBody([this](const std::optional<EditorBody>& body) {
    if (hasOwnText(body)) return keepAsNewNote();
    draft_.end();
    if (isVisible()) closeNoteEditViewController();
  });
}

void ZVNoteEditViewController::contentDidFail() {
  content_ = Content::missing;
  hideSpinner();
  ZVMessageTip::error("获取笔记内容失败");
}

void ZVNoteEditViewController::hideSpinner() {
  calls_.cancel("spinner");
  loadingTip_.hide();
}

// --- Editing ---

void ZVNoteEditViewController::editAction() {
  isEditing() ? saveNoteAction() : startEditing();
}

void ZVNoteEditViewController::stopEditing() {
  titleField_->resignFocus();
  ZVEditorViewController::stopEditing();
  draft_.drop();  // it may have a slip that was undone since
}

void ZVNoteEditViewController::editStateChangeTo(bool editing) {
  const bool isNews = editing != isEditing() || navigationItem()->leftItems().empty();
  ZVEditorViewController::editStateChangeTo(editing);
  if (!editing) setTitle("笔记");  // a new one has been saved
  updateBars();
  if (!isNews) return;
  navigationItem()->setLeftItem(
      editing ? ui::BarItem::text("取消", weakly([this](auto&) { cacelButtonAction(); }))
              : ui::BarItem::image(ui::Image::named("navbar_ic_back"),
                                   weakly([this](auto&) { closeNoteEditViewController(); })));
}

void ZVNoteEditViewController::editorViewDidStartEditing(ZVEditorView&) {
  showsFormattingBar_ = true;
  updateBars();
}

void ZVNoteEditViewController::editorViewWillStopEditing(ZVEditorView& editor) {
  ZVEditorViewController::editorViewWillStopEditing(editor);
  showsFormattingBar_ = false;
  updateBars();
}

/// The lock has taken the keyboard, and left the formatting bar.
void ZVNoteEditViewController::screenUnlocked() {
  if (showsFormattingBar_ && isVisible() && !ui::Screen::main().focus()) editorView().takeKeys();
}

void ZVNoteEditViewController::editorTextDidChange(ZVEditorView& editor) {
  ZVEditorViewController::editorTextDidChange(editor);
  draft_.changed();
  if (!noteWrapper_->isNewNote() || calls_.isPlanned("follow")) return;
  calls_.later("follow", kFollowSeconds, [this] {
    readBody([this](const std::optional<EditorBody>& body) {
      if (body && isEditing()) followNewBody(*body);
    });
  });
}

/// Answers come in order, so the newest title is the last.
void ZVNoteEditViewController::followNewBody(const EditorBody& body) {
  platform::logInfo(kModuleNote, QString("[editorTextDidChange] lengh: %1, AutoFix: %2")
                                     .arg(body.html.size())
                                     .arg(int{shouldAutoFixTitle_}));
  hasBody_ = !body.html.isEmpty();
  if (shouldAutoFixTitle_ && noteWrapper_->isNewNote()) {
    titleField_->setText(ZelvarNoteWrapper::autoFixTitleWithHtmlContent(body.html));
    platform::logInfo(kModuleNote, "[editorTextDidChange] title: " + titleField_->text());
  }
  updateBars();
}

void ZVNoteEditViewController::addImage(const QString& placeholder, Picture picture) {
  // The screen and the program are held: a save may be waiting for this picture. The screen is let
  // go on the main thread.
  const auto delay = Application::shared()->delayEnd();
  Queue::global().async([self = ui::strong(this), delay, placeholder, picture]() mutable {
    Queue::main().async(
        [self = std::move(self), delay, placeholder, path = writePicture(picture())] {
          if (path.isNull()) {
            ZVMessageTip::error("添加照片失败");
          } else {
            self->unsavedPictures_ << path;
          }
          self->endAddingImage(placeholder, path);
          self->writeDraft();
        });
  });
}

// --- The title ---

bool ZVNoteEditViewController::shouldBeginEditing(ui::TextField&) {
  shouldAutoFixTitle_ = false;
  return canEdit();
}

void ZVNoteEditViewController::didBeginEditing(ui::TextField&) {
  maskView_->setAlpha(0.8);
  editorView().resignFirstResponder();
  editStateChangeTo(true);
}

void ZVNoteEditViewController::didEndEditing(ui::TextField&) {
  maskView_->setAlpha(0);
}

/// Never what stands behind it, which nobody would miss in time.
QString ZVNoteEditViewController::fitting(ui::TextField& field, ui::TextRange range,
                                          const QString& replacement) {
  const int64_t behind = getCharLength(field.text().mid(range.end()));
  const QString before = field.text().left(range.start);
  return subStringByCharLen(before + replacement, std::max<int64_t>(kTitleWidth - behind, 0))
      .mid(range.start);
}

void ZVNoteEditViewController::textFieldDidChange() {
  updateBars();
  draft_.changed();
}

// --- Saving ---

bool ZVNoteEditViewController::isContentChanges(const EditorBody& body) const {
  return hasSaveFailed_ || titleField_->text() != savedTitle_ ||
         ZVEditorViewController::isContentChanges(body);
}

/// First comes what others have saved, so that both stay in one note.
void ZVNoteEditViewController::readBodyToSave(ZVEditorField::BodyAnswer answer) {
  titleField_->resignFocus();           // ends a composition
  editorView().resignFirstResponder();  // else the next letter could replace what is selected
  if (calls_.isPlanned("save")) return;
  const auto read = [this, answer = std::move(answer)] {
    calls_.cancel("save");
    readBody(answer);
  };
  calls_.later("save", kSecondsForNews,
               [read, delay = Application::shared()->delayEnd()] { read(); });
  followOtherDevices([self = ui::strong(this), read] {
    if (self->calls_.isPlanned("save")) read();
  });
}

void ZVNoteEditViewController::saveNoteAction() {
  readBodyToSave([this](const std::optional<EditorBody>& body) {
    const bool isUnchanged = body && !isContentChanges(*body);
    if (!isUnchanged && !saveNote(body)) return;
    if (view()->hasFocus()) return;  // somebody writes on
    stopEditing();
    if (isUnchanged) followOtherDevices();  // there may have been news meanwhile
  });
}

void ZVNoteEditViewController::cacelButtonAction() {
  const bool isInTitle = titleField_->isFocused();
  titleField_->resignFocus();
  editorView().resignFirstResponder();
  readBody([this, isInTitle](const std::optional<EditorBody>& body) {
    askBeforeLeaving(body, isInTitle);
  });
}

void ZVNoteEditViewController::askBeforeLeaving(const std::optional<EditorBody>& body,
                                                bool isInTitle) {
  if (!isVisible() || presented()) return;  // the first of two quick presses has asked
  const bool isBlank = body && titleField_->text().isEmpty() && isBodyTextEmpty(*body);
  if (isBlank || (body && !isContentChanges(*body))) return leaveWithoutSaving();
  askWhetherToSave(*this, "是否保存该笔记", weakly([=, this](std::optional<bool> saves) {
    if (!saves) return isInTitle ? void(titleField_->becomeFocus()) : startEditing();
    if (!*saves) return leaveWithoutSaving();
    const auto save = [this](const std::optional<EditorBody>& latest) {
      if (saveNote(latest)) closeNoteEditViewController();
    };
    // Another phone may have written in it since the question came.
    body ? readBodyToSave(save) : save(body);
  }));
}

/// The window closes. At the next start, others may have gone on from the note as it was.
void ZVNoteEditViewController::saveDraft() {
  readBodyToSave([this](const std::optional<EditorBody>& body) {
    if (body && draft_.isStored()) saveNote(body);
  });
}

void ZVNoteEditViewController::leaveWithoutSaving() {
  draft_.end();
  closeNoteEditViewController();
}

void ZVNoteEditViewController::writeDraft() {
  readUnfinishedBody([this](const std::optional<EditorBody>& body) {
    if (body) keepDraft(*body);
  });
}

/// An emptied note may be a slip, which nobody has confirmed. One may also be only a title.
void ZVNoteEditViewController::keepDraft(const EditorBody& body) {
  if (!isEditing()) return;
  if (noteWrapper_->isNewNote()) followNewBody(body);
  const bool isTitle =
      noteWrapper_->content().isEmpty() && !shouldAutoFixTitle_ && !titleField_->text().isEmpty();
  const bool isWorthIt = isContentChanges(body) && (isTitle || !isBodyTextEmpty(body));
  isWorthIt ? draft_.store(titleToSave(), body) : draft_.drop();
}

/// The field holds only the beginning of a long title, which another device has given.
QString ZVNoteEditViewController::titleToSave() const {
  const ZelvarNotePtr note = noteWrapper_->note();
  return note && titleField_->text() == savedTitle_ ? note->name() : titleField_->text();
}

/// A save during another one is queued too: the queue makes one note of both.
bool ZVNoteEditViewController::saveNote(const std::optional<EditorBody>& body) {
  if (editLock_) return false;
  if (!body) {
    ZVMessageTip::error("无法读取笔记内容，尚未保存");
    return false;
  }
  if (noteWrapper_->isNewNote()) followNewBody(*body);
  if (!noteWrapper_->saveNoteWithTitle(titleToSave(), body->html, body->imageUrls)) return false;
  updateContentBak(*body);
  draft_.wasSaved();
  titleField_->setText(savedTitle_ = noteWrapper_->noteTitle());
  hasSaveFailed_ = false;
  for (const QString& source : body->imageUrls) unsavedPictures_.removeAll(source);
  return true;
}

void ZVNoteEditViewController::setEditLock(bool isLocked) {
  editLock_ = isLocked;
  updateBars();
  platform::logInfo(kModuleNote,
                    QString("[setEditLock] hidden: %1").arg(int{editButton().isHidden()}));
}

/// The body is never replaced: the user may have gone on typing.
void ZVNoteEditViewController::noteUploadSuccess(const ZelvarNotePtr& note) {
  if (!note) return;
  for (const ZelvarNotePicPtr& picture : NotePictures::localPicturesOf(*note)) {
    if (!picture->picUrl().isEmpty()) imageDidUpload(picture->localPath(), picture->picUrl());
  }
  // The cloud hides a picture between its cut from one note and its arrival with another.
  editorView().refreshImages();
  const ZelvarNotePtr held = noteWrapper_->note();
  if (!held || note->fid() != held->fid()) return;  // another editor may have saved it
  hasSaveFailed_ = false;
  ZVNoteTaskManager::sharedInstance()->updateNoteWrapper(*noteWrapper_);
  bottomToolBar_->updateStarState();
  updateBars();
}

void ZVNoteEditViewController::noteUploadFailure(const ZelvarNotePtr& note) {
  if (noteWrapper_->isOfThisNote(note)) hasSaveFailed_ = true;
}
