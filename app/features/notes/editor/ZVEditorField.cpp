#include "app/features/notes/editor/ZVEditorField.h"

namespace {

std::optional<EditorBody> bodyOf(const QVariant& answer) {
  const QVariantList values = answer.toList();
  if (values.size() < 4 || values[0].typeId() != QMetaType::QString) return std::nullopt;
  return EditorBody{.html = values[0].toString(),
                    .hasContent = !values[1].toBool(),
                    .imageUrls = values[2].toString().split("||", Qt::SkipEmptyParts),
                    .isAddingPictures = values[3].toBool()};
}

}  // namespace

ZVEditorField::ZVEditorField(QString nodeId, EditorPage page)
    : nodeId_(std::move(nodeId)), page_(std::move(page)) {}

QString ZVEditorField::wrappedNodeJavascriptAccessor() const {
  return QString(R"(ZVEditor.getField("%1"))").arg(addSlashes(nodeId_));
}

QString ZVEditorField::call(const QString& method) const {
  return wrappedNodeJavascriptAccessor() + '.' + method + ';';
}

void ZVEditorField::handleDOMLoaded() {
  domLoaded_ = true;
  setHtml(std::exchange(preloadedHTML_, {}));
  setPlaceholderText(std::exchange(preloadedPlaceholderText_, {}));
  setPlaceholderColor(std::exchange(preloadedPlaceholderColor_, {}));
}

void ZVEditorField::readBody(BodyAnswer answer) const {
  page_.ask(call("getBody()"),
            [answer = std::move(answer)](const QVariant& value) { answer(bodyOf(value)); });
}

void ZVEditorField::followHtml(const QString& known, const QString& html,
                               FollowAnswer answer) const {
  const QString texts = QString(R"("%1", "%2")").arg(addSlashes(known), addSlashes(html));
  page_.ask(call("followHTML(" + texts + ")"), [answer = std::move(answer)](const QVariant& value) {
    answer(bodyOf(value), value.toList().value(4).toString());
  });
}

void ZVEditorField::strippedHtml(EditorPage::Answer answer) const {
  if (!domLoaded_) return answer(preloadedHTML_);
  page_.ask(call("strippedHTML()"), std::move(answer));
}

void ZVEditorField::setHtml(const QString& html) {
  if (!domLoaded_) {
    preloadedHTML_ = html;
    return;
  }
  page_.send(call(R"(setHTML("%1"))"), html);
  page_.send("ZVEditor.replaceInputElement();");
}

void ZVEditorField::setText(const QString& text) {
  if (!domLoaded_) return setHtml(text.toHtmlEscaped());
  page_.send(call(R"(setPlainText("%1"))"), text);
}

void ZVEditorField::setPlaceholderText(const QString& text) {
  if (domLoaded_) return page_.send(call(R"(setPlaceholderText("%1"))"), text);
  preloadedPlaceholderText_ = text;
}

void ZVEditorField::setPlaceholderColor(const QColor& color) {
  if (!domLoaded_) {
    preloadedPlaceholderColor_ = color;
  } else if (color.isValid()) {
    page_.send(call(R"(setPlaceholderColor("%1"))"), colorText(color));
  }
}

void ZVEditorField::setEditable(bool editable) const {
  page_.send(call(editable ? "enableEditing()" : "disableEditing()"));
}

void ZVEditorField::isMultiline(EditorPage::Answer answer) const {
  page_.ask(call("isMultiline()"), std::move(answer));
}

void ZVEditorField::setMultiline(bool multiline) const {
  page_.send(call("setMultiline(%1)"), QVariant(multiline).toString());
}

void ZVEditorField::isRightToLeftTextEnabled(EditorPage::Answer answer) const {
  page_.ask(call("isRightToLeftTextEnabled()"), std::move(answer));
}

void ZVEditorField::setRightToLeftTextEnabled(bool enabled) const {
  page_.send(call("enableRightToLeftText(%1)"), QVariant(enabled).toString());
}

QString ZVEditorField::colorText(const QColor& color) {
  const QRgba64 wide = color.rgba64();
  return QColor(wide.red() / 257, wide.green() / 257, wide.blue() / 257).name();
}
