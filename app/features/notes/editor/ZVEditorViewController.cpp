#include "app/features/notes/editor/ZVEditorViewController.h"

#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/events/Application.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/photos/ImagePicker.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

namespace photos = platform::photos;

namespace {

constexpr int kMostPictures = 5;
constexpr auto kTooManyPictures = "暂时只支持在每篇笔记中插入5张照片";
constexpr double kJpegQuality = 0.75;

/// One that is a JPEG stays as it is, however often it moves from note to note.
QByteArray jpegOf(const QByteArray& file) {
  if (file.startsWith("\xff\xd8\xff")) return file;
  const ui::Image image = ui::Image::decoded(file);
  return image ? ui::jpegFile(image, kJpegQuality) : QByteArray();
}

bool checkPhotoAccess() {
  if (ZVAlbumsManager::albumLibraryAccessible()) return true;
  ZVMessageTip::error("请开启照片访问权限");
  return false;
}

}  // namespace

ZVEditorViewController::ZVEditorViewController()
    : toolbar_(std::make_shared<ZVRichTextViewToolbar>()),
      editButton_(std::make_shared<ui::Button>("编辑")) {
  setAdjustsScrollInsets(false);
  toolbar_->setDelegate(this);
  editButton_->setFont(ui::systemFont(17));
  editButton_->setContentInsets({8, 8, 8, 8});
  editButton_->setTakesDoubleClicks(false);  // the second click would save at once
  editButton_->sizeToFit();
  editButton_->onTap(weakly([this](ui::Control&) { editAction(); }));
}

// --- Appearance ---

void ZVEditorViewController::viewDidLoad() {
  view()->setBackgroundColor(Qt::white);
  editorView_ = view()->add(std::make_shared<ZVEditorView>());
  editorView_->setFrame(view()->bounds().adjusted(0, 64, 0, 0));
  editorView_->setResizing(ui::kFills);
  editorView_->setAccessoryView(toolbar_);
  editorView_->setDelegate(this);
}

void ZVEditorViewController::viewWillAppear(bool) {
  // What is typed before the page has loaded, or while another screen slides away, belongs to the
  // body, too.
  if (editing_ && !view()->hasFocus()) editorView_->takeKeys();
}

void ZVEditorViewController::viewDidAppear(bool) {
  const bool isFirst = !std::exchange(isFirstSetupComplete_, true);
  if (!didFinishLoadingEditor_) return;
  if (isFirst) editorView_->refreshImages();
  if (!editing_) return;
  if (!isFirst) editorView_->restoreSelection();
  startEditing();
}

void ZVEditorViewController::viewWillDisappear(bool) {
  if (editing_ && didFinishLoadingEditor_) editorView_->saveSelection();
  toolbar_->resignEditingstatus();
}

// --- The page ---

void ZVEditorViewController::fieldCreated(ZVEditorView&, ZVEditorField& field) {
  field.setMultiline(true);
  field.setPlaceholderText("笔记内容");
  field.setPlaceholderColor(QColor(0x7f, 0x7f, 0x7f));
}

void ZVEditorViewController::editorViewDidFinishLoadingDOM(ZVEditorView&) {
  didFinishLoadingEditor_ = true;
  readyForWork();
  readWaiting();  // for pictures that went with another page
  if (!editing_) return;
  editorView_->setEditable(true);
  if (!view()->hasFocus() || editorView_->hasFocus()) startEditing();
}

void ZVEditorViewController::readyForWork() {
  if (!presetContent.isEmpty()) {
    editorView_->setContents(std::exchange(presetContent, {}));
    return editorTextDidChange(*editorView_);
  }
  if (lastBody_.html.isEmpty()) return;
  QStringList files = lastBody_.imageUrls;  // of a page that was lost
  files.removeIf([](const QString& source) { return source.startsWith("http"); });
  editorView_->setContents(withAddresses(lastBody_.html), files);
}

/// Also while reading: a tick, or a key that was still on its way at the save, needs saving too.
void ZVEditorViewController::editorTextDidChange(ZVEditorView&) {
  editorTextDidChange_ = true;
  if (!editing_) startEditing();
}

void ZVEditorViewController::stylesForCurrentSelection(ZVEditorView&, const QStringList& styles) {
  toolbar_->updateStateWithStyles(styles);
}

// --- The body ---

void ZVEditorViewController::setBodyText(const QString& html, const QStringList& localPictures,
                                         std::function<void(bool)> completion) {
  editorView_->setContents(html, localPictures);
  for (const auto& [path, url] : addresses_.asKeyValueRange()) {
    editorView_->replaceLocalImageWithRemoteImage(url, ZVEditorView::uniqueIdOf(path));
  }
  editorView_->readBody([self = ui::strong(this), completion](const auto& body) {
    if (body) self->updateContentBak(self->lastBody_ = *body);
    completion(body.has_value());
  });
}

void ZVEditorViewController::followBodyText(const QString& known, const QString& html,
                                            std::function<void(bool)> completion) {
  editorView_->followContents(
      known, html, [self = ui::strong(this), completion](const auto& body, const QString& theirs) {
        if (body) {
          self->lastBody_ = *body;
          self->htmlContentBak_ = theirs;
        }
        completion(body.has_value());
      });
}

void ZVEditorViewController::readBody(ZVEditorField::BodyAnswer answer) {
  readUnfinishedBody([this, answer = std::move(answer)](const std::optional<EditorBody>& body) {
    body && body->isAddingPictures ? readsAfterImages_.push_back(answer) : answer(body);
  });
}

/// The screen and the program are held until the answer is there, so that leaving them cannot
/// cancel a save.
void ZVEditorViewController::readUnfinishedBody(ZVEditorField::BodyAnswer answer) {
  const auto delay = platform::Application::shared()->delayEnd();
  editorView_->readBody([self = ui::strong(this), delay, answer](const auto& body) {
    if (body) self->lastBody_ = *body;
    // A page that has not loaded has changed nothing, but letters may wait for it.
    const bool isKnown =
        body || (!self->didFinishLoadingEditor_ &&
                 (self->lastBody_.hasContent || !self->editorView_->webView().hasWaitingText()));
    answer(isKnown ? std::optional(self->lastBody_) : std::nullopt);
  });
}

bool ZVEditorViewController::isContentChanges(const EditorBody& body) const {
  if (!htmlContentBak_) return body.hasContent && editorTextDidChange_;
  return !isSameText(body, *htmlContentBak_);
}

bool ZVEditorViewController::isBodyTextEmpty(const EditorBody& body) {
  return QStringList{"", "<br>", "<br />"}.contains(body.html.trimmed());
}

// --- Editing ---

void ZVEditorViewController::startEditing() {
  if (!canEdit()) return;
  editStateChangeTo(true);
  if (didFinishLoadingEditor_) editorView_->becomeFirstResponder();
}

void ZVEditorViewController::stopEditing() {
  editorView_->resignFirstResponder();
  editStateChangeTo(false);
}

void ZVEditorViewController::editStateChangeTo(bool editing) {
  editing_ = editing;
  editButton_->setTitle(editing ? "保存" : "编辑");
  if (didFinishLoadingEditor_) editorView_->setEditable(editing);
}

void ZVEditorViewController::didSelectItem(ZVRichTextViewToolbar&, ZVEditorItemType type) {
  using enum ZVEditorItemType;
  switch (type) {
    case bold:
      return editorView_->execEditCommand(ZVEditCommand::bold);
    case italic:
      return editorView_->execEditCommand(ZVEditCommand::italic);
    case underline:
      return editorView_->execEditCommand(ZVEditCommand::underline);
    case bulletedList:
      return editorView_->execEditCommand(ZVEditCommand::unorderedList);
    case numberedList:
      return editorView_->execEditCommand(ZVEditCommand::orderedList);
    case checkedBox:
    case uncheckedBox:
      return editorView_->insertCheckbox(type == checkedBox);
    case hideKeyboard:
      return editorView_->resignFirstResponder();
    case album:
      if (!checkPhotoAccess()) return;
      toolbar_->resignEditingstatus();
      return ifAllowsAddImage([this] { showPhotoPicker(); });
    case camera:
      return ifAllowsAddImage([this] { showCamera(); });
  }
}

// --- Pictures ---

void ZVEditorViewController::ifAllowsAddImage(std::function<void()> next) {
  readBody([this, next](const std::optional<EditorBody>& body) {
    if (!body || !didFinishLoadingEditor_ || !isVisible()) return;
    body->imageUrls.size() < kMostPictures ? next() : ZVMessageTip::tip(kTooManyPictures);
  });
}

void ZVEditorViewController::addChosenImage(const QImage& image) {
  addImage(ZVEditorView::kPlaceholderId,
           [image] { return ui::jpegFile(ui::Image(image), kJpegQuality); });
}

void ZVEditorViewController::showPhotoPicker() {
  const auto loaded = platform::onMain(weakly([this](const QImage& image) {
    if (!image.isNull()) return addChosenImage(image);
    ZVMessageTip::error("选图出错");
    endAddingImage(ZVEditorView::kPlaceholderId, {});
  }));
  photos::pickFromLibrary(*this, weakly([this, loaded](const photos::AssetPtr& asset) {
    if (!asset) return;
    editorView_->insertImagePlaceholder();
    const ui::Screen& screen = ui::Screen::main();
    photos::PhotoLibrary::shared()->requestImage(
        asset->localIdentifier, {.pixels = (screen.size() * screen.scale()).toSize(), .fill = true},
        loaded);
  }));
}

void ZVEditorViewController::showCamera() {
  using enum photos::Authorization;
  if (!checkPhotoAccess()) return;
  const photos::Authorization access = photos::Camera::shared()->authorization();
  if (access != notDetermined && access != authorized) return ZVMessageTip::error("请开启拍照权限");
  photos::Camera::shared()->takePicture(*this, weakly([this](const QImage& image) {
    if (image.isNull()) return;
    editorView_->insertImagePlaceholder();
    addChosenImage(image);
    ZVAlbumsManager::saveImageToPhotoAlbum(ui::Image(image), {});
  }));
}

void ZVEditorViewController::imagePasted(ZVEditorView&, const QString& id, const QByteArray& bytes,
                                         int number) {
  if (number <= kMostPictures) return addImage(id, [bytes] { return jpegOf(bytes); });
  ZVMessageTip::tip(kTooManyPictures);
  endAddingImage(id, {});
}

void ZVEditorViewController::endAddingImage(const QString& placeholder, const QString& path) {
  if (path.isNull()) {
    editorView_->removeImagePlaceholder(placeholder);
  } else {
    editorView_->replaceImagePlaceholderWithLocalImage(path, placeholder);
  }
  readWaiting();
}

void ZVEditorViewController::readWaiting() {
  for (const auto& answer : std::exchange(readsAfterImages_, {})) readBody(answer);
}

void ZVEditorViewController::imageDidUpload(const QString& path, const QString& url) {
  addresses_.insert(path, url);
  if (!didFinishLoadingEditor_) return;
  editorView_->replaceLocalImageWithRemoteImage(url, ZVEditorView::uniqueIdOf(path));
}

QString ZVEditorViewController::withAddresses(QString html) const {
  for (const auto& [path, url] : addresses_.asKeyValueRange()) {
    html.replace(path.toHtmlEscaped(), url.toHtmlEscaped());
  }
  return html;
}
