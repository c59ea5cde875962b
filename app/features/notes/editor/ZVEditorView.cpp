// What the app asks of the page. What the page reports is in ZVEditorViewCallbacks.cpp.

#include "app/features/notes/editor/ZVEditorView.h"

#include "app/features/notes/editor/CleanHtml.h"
#include "app/services/tasks/notes/NoteLength.h"
#include "platform/foundation/files/Files.h"
#include "platform/ui/touch/TapGesture.h"
#include "platform/ui/view/Drawing.h"

namespace {

constexpr double kBottomBarHeight = 44;

/// In the order of ZVEditCommand.
constexpr const char* kEditCommands[] = {
    "setJustifyLeft()",  "setJustifyCenter()",  "setJustifyRight()",  "setJustifyFull()",
    "setBold()",         "setBlockquote()",     "setItalic()",        "setSubscript()",
    "setUnderline()",    "setSuperscript()",    "setStrikeThrough()", "setUnorderedList()",
    "setOrderedList()",  "setHorizontalRule()", "setIndent()",        "setOutdent()",
    "removeFormating()", "setHeading('h1')",    "setHeading('h2')",   "setHeading('h3')",
    "setHeading('h4')",  "setHeading('h5')",    "setHeading('h6')",
};

QByteArray pngOf(const QString& pictureName) {
  return ui::pngFile(ui::Image::named(pictureName));
}

}  // namespace

const QString ZVEditorView::kPlaceholderId = QStringLiteral("ZVEDitor_placeholderID");

ZVEditorView::ZVEditorView() : webView_(add(std::make_shared<desk::WebView>())), page_(webView_) {
  setBackgroundColor(Qt::white);
  webView_->setDelegate(this);
  webView_->setTakesKeys(false);
  const auto tap = std::make_shared<ui::TapGesture>();
  tap->setLeavesTouches(true);
  tap->setDelegate(this);
  tap->addTarget(
      weakly([this](ui::Gesture&) { tell(&ZVEditorViewDelegate::editorViewDidTouched); }));
  webView_->addGesture(tap);
  loadPage(0);
}

/// Never inline: the engine asks the delegate, which nobody can hold before the constructor has
/// returned.
void ZVEditorView::loadPage(double delaySeconds) {
  calls_.later("load", delaySeconds, [this] { page_.load(); });
}

void ZVEditorView::layout() {
  webView_->setFrame(bounds().adjusted(0, 0, 0, -kBottomBarHeight));
  if (!accessoryView_) return;
  const double barHeight = accessoryView_->height();
  accessoryView_->setFrame({0, height() - barHeight, width(), barHeight});
}

// --- Content and focus ---

void ZVEditorView::setAccessoryView(ui::ViewPtr view) {
  if (accessoryView_) accessoryView_->removeFromParent();
  accessoryView_ = add(std::move(view));
  accessoryView_->setHidden(true);
  setNeedsLayout();
}

void ZVEditorView::setAccessoryShown(bool shown) {
  if (accessoryView_) accessoryView_->setHidden(!shown);
  tell(shown ? &ZVEditorViewDelegate::editorViewDidStartEditing
             : &ZVEditorViewDelegate::editorViewWillStopEditing);
}

void ZVEditorView::setContents(const QString& html, const QStringList& localPictures) {
  if (!contentField_) return;
  for (const QString& path : localPictures) addPictureFile(path);
  contentField_->setHtml(cleanHtml(html, localPictures));
}

void ZVEditorView::followContents(const QString& known, const QString& html,
                                  ZVEditorField::FollowAnswer answer) const {
  if (!contentField_) return answer(std::nullopt, {});
  contentField_->followHtml(cleanHtml(known), cleanHtml(html), std::move(answer));
}

void ZVEditorView::readBody(ZVEditorField::BodyAnswer answer) const {
  if (!contentField_ || !contentField_->domLoaded()) return answer(std::nullopt);
  contentField_->readBody(std::move(answer));
}

void ZVEditorView::setEditable(bool editable) {
  editable_ = editable;
  webView_->setDragsSelect(editable);
  if (contentField_) contentField_->setEditable(editable);
}

/// The first start of the browser holds everything up: keys wait already when the view comes into
/// its window.
void ZVEditorView::takeKeys() {
  wantsKeys_ = !window();
  webView_->becomeFocus();
}

void ZVEditorView::didMoveToWindow() {
  if (window() && std::exchange(wantsKeys_, false)) webView_->becomeFocus();
}

void ZVEditorView::becomeFirstResponder() {
  if (!contentField_) return;
  webView_->becomeFocus();
  contentField_->becomeFirstResponder();
}

void ZVEditorView::didTakeKeyboard(desk::WebView&) {
  if (editable_) setAccessoryShown(true);
}

void ZVEditorView::resignFirstResponder() {
  endEditing();  // with what is being composed, which the page would keep twice behind its blur
  if (contentField_) contentField_->resignFirstResponder();
  setAccessoryShown(false);
}

void ZVEditorView::setTitleFieldHidden(bool hidden) const {
  page_.send("ZVEditor.setTitleFieldHidden(%1)", QVariant(hidden).toString());
}

void ZVEditorView::selectedText(EditorPage::Answer answer) const {
  page_.ask("ZVEditor.getSelectedText();", std::move(answer));
}

// --- Editing ---

void ZVEditorView::execEditCommand(ZVEditCommand command) {
  const auto index = static_cast<size_t>(command);
  if (index < std::size(kEditCommands)) change(QString("ZVEditor.%1;").arg(kEditCommands[index]));
}

void ZVEditorView::setSelectedColor(const QColor& color, int tag) {
  const QString text = ZVEditorField::colorText(color);
  if (tag == 1) page_.send(R"(ZVEditor.setTextColor("%1");)", text);
  if (tag == 2) page_.send(R"(ZVEditor.setBackgroundColor("%1");)", text);
  tell(&ZVEditorViewDelegate::editorTextDidChange);
}

void ZVEditorView::insertHTML(const QString& html) const {
  page_.send(R"(ZVEditor.insertHTML("%1");)", cleanHtml(html));
}

void ZVEditorView::insertCheckbox(bool checked) {
  change(R"(ZVEditor.insertCheckbox("%1");)", QVariant(checked).toString());
}

void ZVEditorView::setupPage() const {
  const auto element = [](const QString& pictureName, const QString& state) {
    return QString(R"(<img src="data:image/png;base64,%1" class="zv_checkbox" %2/>)")
        .arg(QString(pngOf(pictureName).toBase64()), state);
  };
  page_.send("ZVEditor.replaceCheckBox('%1','%2');",
             element("note_checkbox_normal", "checked=true "),
             element("note_checkbox_unselected", ""));
  page_.send("ZVEditor.setStandIn('%1');", QString(pngOf("img_logo").toBase64()));
  page_.send("ZVEditor.setLongest(%1);", QString::number(notelength::kMostBytes));
}

QString ZVEditorView::normalizeURL(const QString& url) {
  return url.contains("://") ? url : "http://" + url;
}

void ZVEditorView::insertLink(const QString& url, const QString& title) {
  change(R"(ZVEditor.insertLink("%1","%2");)", normalizeURL(url), title);
}

void ZVEditorView::updateLink(const QString& url, const QString& title) {
  change(R"(ZVEditor.updateLink("%1","%2");)", normalizeURL(url), title);
}

// --- Pictures and videos ---

QString ZVEditorView::uniqueIdOf(const QString& path) {
  return QString::number(qHash(path, 0));
}

void ZVEditorView::addPictureFile(const QString& path) const {
  const QByteArray bytes = platform::files::read(path).value_or(QByteArray());
  page_.send(R"(ZVEditor.addPictureFile("%1", "%2", "%3");)", uniqueIdOf(path), path,
             QString(bytes.toBase64()));
}

void ZVEditorView::insertImagePlaceholder() const {
  removeImagePlaceholder();
  page_.send(R"(ZVEditor.insertLocalImage("%1", "", "true");)", kPlaceholderId);
}

void ZVEditorView::removeImagePlaceholder(const QString& id) const {
  page_.send(R"(ZVEditor.removeImageByID("%1");)", id);
}

void ZVEditorView::replaceImagePlaceholderWithLocalImage(const QString& path,
                                                         const QString& id) const {
  addPictureFile(path);
  page_.send(R"(ZVEditor.replaceLocalImage("%1", "%2", "%3");)", id, uniqueIdOf(path), path);
}

void ZVEditorView::insertLocalImage(const QString& path) const {
  addPictureFile(path);
  page_.send(R"(ZVEditor.insertLocalImage("%1", "%2", "false");)", uniqueIdOf(path), path);
}

void ZVEditorView::insertImage(const QString& url, const QString& alt) const {
  page_.send(R"(ZVEditor.insertImage("%1", "%2");)", url, alt);
}

void ZVEditorView::replaceLocalImageWithRemoteImage(const QString& url,
                                                    const QString& uniqueId) const {
  page_.send(R"(ZVEditor.replaceLocalImageWithRemoteImage("%1", "%2");)", uniqueId, url);
}

void ZVEditorView::updateImage(const QString& url, const QString& alt) const {
  page_.send(R"(ZVEditor.updateImage("%1", "%2");)", url, alt);
}

void ZVEditorView::markImage(const QString& uniqueId, const QString& failedUploadMessage) const {
  page_.send(R"(ZVEditor.markImageUploadFailed("%1", "%2");)", uniqueId, failedUploadMessage);
}

void ZVEditorView::unmarkImageFailedUpload(const QString& uniqueId) const {
  page_.send(R"(ZVEditor.unmarkImageUploadFailed("%1");)", uniqueId);
}

void ZVEditorView::removeImage(const QString& uniqueId) const {
  page_.send(R"(ZVEditor.removeImage("%1");)", uniqueId);
}

void ZVEditorView::insertVideo(const QString& url, const QString& posterImage,
                               const QString& alt) const {
  page_.send(R"(ZVEditor.insertVideo("%1", "%2", "%3");)", url, posterImage, alt);
}

void ZVEditorView::removeVideo(const QString& videoId) const {
  page_.send(R"(ZVEditor.removeVideo("%1");)", videoId);
}

// --- Scrolling ---

void ZVEditorView::refreshVisibleViewportAndContentSize() {
  page_.send("ZVEditor.refreshVisibleViewportSize();");
  page_.ask("$(document.body).height();", weakly([this](const QVariant& bodyHeight) {
              if (!bodyHeight.isValid()) return;
              webView_->scrollView().setContentSize({width(), bodyHeight.toDouble()});
            }));
}
