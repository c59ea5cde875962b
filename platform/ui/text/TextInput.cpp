#include "platform/ui/text/TextInput.h"

#include <QRegularExpression>

#include "base/Executor.h"
#include "platform/ui/text/KeyTarget.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"

namespace ui {
namespace {

constexpr base::Millis kDragRepeat{50};

QStringList linesOf(const QString& text) {
  static const QRegularExpression lineEnds("[\\r\\n\\x{2028}\\x{2029}]+");
  return text.split(lineEnds, Qt::SkipEmptyParts);
}

}  // namespace

TextInput::TextInput() {
  editor_.moved = [this] { refresh(); };
}

TextInput* TextInput::current() {
  return dynamic_cast<TextInput*>(Screen::main().focus());
}

bool TextInput::isFocused() const {
  return current() == this;
}

void TextInput::refresh() {
  updateCaret();
  if (!isFocused()) return;
  caretMoved();
  if (Host* host = Screen::main().host()) host->inputStateChanged();
}

bool TextInput::becomeFocus() {
  if (isFocused()) return true;
  View& view = inputView();
  if (!view.window()) {
    wantsFocus_ = true;
    return false;
  }
  wantsFocus_ = false;
  if (!isEditable() || !mayBegin()) return false;
  const auto self = strong(&view);
  Screen& screen = Screen::main();
  screen.endEditing();
  screen.focus_ = self;
  updateCaret();
  began();
  if (Host* host = screen.host()) host->focusChanged();
  return isFocused();
}

void TextInput::resignFocus() {
  wantsFocus_ = false;
  if (!isFocused()) return;
  const auto self = strong(&inputView());
  if (Host* host = Screen::main().host()) host->endComposition();
  // What an input method had proposed stays as it reads.
  if (editor_.isComposing()) {
    editor_.commit(editor_.text().mid(editor_.composing().start, editor_.composing().length));
  }
  Screen::main().focus_.reset();
  updateCaret();
  ended();
  if (Host* host = Screen::main().host()) host->focusChanged();
}

void TextInput::movedToWindow() {
  if (!inputView().window()) return resignFocus();
  if (wantsFocus_)
    base::postToMain(inputView().weakly([this] {
      if (wantsFocus_ && becomeFocus()) refresh();  // what was written before may be long
    }));
}

void TextInput::updateCaret() {
  caretShown_ = isFocused() && Screen::main().hasKeyboard();
  inputView().setNeedsDisplay();
  caretShown_ ? blink() : void(++blinks_);
}

void TextInput::blink() {
  base::mainExecutor()->postAfter(base::Millis(530), inputView().weakly([this, round = ++blinks_] {
    if (round != blinks_) return;
    caretShown_ = !caretShown_;
    inputView().setNeedsDisplay();
    blink();
  }));
}

void TextInput::selectTo(const Touch& touch) {
  if (!isFocused()) return;
  View& view = inputView();
  editor_.dragTo(touch.in(&view) - textOrigin());
  const int round = ++drags_;
  if (view.bounds().contains(touch.in(&view))) return;
  base::mainExecutor()->postAfter(kDragRepeat, view.weakly([this, touch, round] {
    if (round == drags_ && Screen::main().touches().isTouched(inputView())) selectTo(touch);
  }));
}

bool TextInput::openMenu(QPointF at) {
  if (!becomeFocus()) return false;
  editor_.pointTo(inputView().fromScreen(at) - textOrigin());
  return true;
}

void TextInput::type(const QString& text) {
  if (isEditable()) editor_.type(text);
}

void TextInput::pressReturn() {
  const auto self = strong(&inputView());
  if (!returnPressed()) type(QStringLiteral("\n"));
}

void TextInput::copy() {
  Host* host = Screen::main().host();
  if (host && !editor_.isSecure() && editor_.selection().length > 0) {
    host->setClipboardText(editor_.selectedText());
  }
}

void TextInput::cut() {
  if (!isEditable() || editor_.isSecure()) return;
  copy();
  if (editor_.selection().length > 0) editor_.press(TextEditor::Key::backspace, false);
}

void TextInput::paste() {
  Host* host = Screen::main().host();
  QString text = host ? host->clipboardText() : QString();
  if (!editor_.isMultiline()) text = linesOf(text).join(lineEnd());
  if (!text.isEmpty()) paste(text);
}

/// An edit of its own, to be undone apart from what is typed around it.
void TextInput::paste(const QString& text) {
  editor_.endEdit();
  type(text);
  editor_.endEdit();
}

void TextInput::undo() {
  if (isEditable()) editor_.undo();
}

void TextInput::redo() {
  if (isEditable()) editor_.redo();
}

QRectF TextInput::caretOnScreen() {
  const QRectF caret = editor_.caretRect().translated(textOrigin());
  return inputView().convert(caret, nullptr);
}

}  // namespace ui
