#include "platform/desk/PhoneScreen.h"

#include <QApplication>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QInputMethodEvent>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QTouchEvent>
#include <algorithm>
#include <cmath>

#include "platform/desk/TypedText.h"
#include "platform/desk/WebView.h"
#include "platform/events/Application.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/text/KeyTarget.h"
#include "platform/ui/text/TextInput.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Window.h"

namespace desk {
namespace {

using Key = ui::TextEditor::Key;

constexpr double kNotch = 60;  // points that one notch of the wheel moves
constexpr int kMouse = 0;

ui::TouchRouter& touches() {
  return ui::Screen::main().touches();
}

/// By the home screen or a call, which take no keys: the field below keeps the keyboard.
bool isAppCovered() {
  const auto& windows = ui::Screen::main().windows();
  return !windows.empty() && windows.back()->level() == ui::WindowLevel::phone;
}

/// False when there is none.
bool focusTextAt(QPointF point) {
  for (ui::View* view = ui::Screen::main().viewAt(point); view; view = view->parent()) {
    if (auto* const input = dynamic_cast<ui::TextInput*>(view)) return input->openMenu(point);
    if (auto* const page = dynamic_cast<WebView*>(view)) {
      page->becomeFocus();
      if (page->page()) page->page()->openMenu(page->fromScreen(point));
      return true;
    }
  }
  return false;
}

void updateCaret() {
  if (auto* const page = ui::KeyTarget::current()) page->updateCaret();
  if (auto* const input = ui::TextInput::current()) input->updateCaret();
}

std::optional<Key> editorKey(const QKeyEvent& event) {
  static const QHash<int, Key> keys{{Qt::Key_Backspace, Key::backspace},
                                    {Qt::Key_Delete, Key::erase},
                                    {Qt::Key_Left, Key::left},
                                    {Qt::Key_Right, Key::right},
                                    {Qt::Key_Up, Key::up},
                                    {Qt::Key_Down, Key::down},
                                    {Qt::Key_PageUp, Key::pageUp},
                                    {Qt::Key_PageDown, Key::pageDown},
                                    {Qt::Key_Home, Key::home},
                                    {Qt::Key_End, Key::end}};
  if (event.matches(QKeySequence::SelectAll)) return Key::selectAll;
  const auto key = keys.find(event.key());
  return key == keys.end() ? std::nullopt : std::optional(*key);
}

/// Some are held for the next key, which may be the input method's.
bool isModifier(const QKeyEvent& event) {
  static const QSet<int> keys{Qt::Key_Shift,   Qt::Key_Control,  Qt::Key_Alt,
                              Qt::Key_AltGr,   Qt::Key_Meta,     Qt::Key_Super_L,
                              Qt::Key_Super_R, Qt::Key_CapsLock, Qt::Key_NumLock};
  return keys.contains(event.key());
}

/// Keys that mean something else while a text has the keyboard.
bool navigateWithoutText(const QKeyEvent& event) {
  static const QHash<int, ui::ScrollKey> scrollKeys{
      {Qt::Key_Up, ui::ScrollKey::up},         {Qt::Key_Down, ui::ScrollKey::down},
      {Qt::Key_Left, ui::ScrollKey::left},     {Qt::Key_Right, ui::ScrollKey::right},
      {Qt::Key_PageUp, ui::ScrollKey::pageUp}, {Qt::Key_PageDown, ui::ScrollKey::pageDown},
      {Qt::Key_Home, ui::ScrollKey::home},     {Qt::Key_End, ui::ScrollKey::end}};
  if (const auto key = scrollKeys.find(event.key()); key != scrollKeys.end()) {
    return ui::scroll(*key);
  }
  if (event.matches(QKeySequence::Refresh)) return !event.isAutoRepeat() && ui::refresh();
  if (event.matches(QKeySequence::SelectAll) || event.matches(QKeySequence::Copy)) {
    ui::focusShownText();
    return false;
  }
  if (event.key() == Qt::Key_Space) return !event.isAutoRepeat() && ui::togglePlaying();
  if (event.key() == Qt::Key_Backspace) return ui::pressKeypad("清除");
  const QString text = typedText(event);
  return !text.isEmpty() && ui::pressKeypad(text);
}

bool navigate(const QKeyEvent& event) {
  const bool isInWebPage = ui::KeyTarget::current() != nullptr;
  switch (event.key()) {
    case Qt::Key_Escape:
      return !event.isAutoRepeat() && ui::goBack();
    case Qt::Key_Return:
    case Qt::Key_Enter:
      return !event.isAutoRepeat() && ui::confirm();
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
      return !isInWebPage && ui::focusNextField(event.key() == Qt::Key_Backtab);
    default:
      return !isInWebPage && !ui::TextInput::current() && navigateWithoutText(event);
  }
}

}  // namespace

PhoneScreen::PhoneScreen(double zoom, QSizeF points) : points_(points), zoom_(zoom) {
  setFocusPolicy(Qt::StrongFocus);
  setAttribute(Qt::WA_OpaquePaintEvent);
  setAttribute(Qt::WA_AcceptTouchEvents);
  setMinimumSize((points * 0.75).toSize());
  QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
  policy.setHeightForWidth(true);
  setSizePolicy(policy);
  ui::Screen::main().configure(points, zoom * devicePixelRatioF());
  ui::Screen::main().setHost(this);
  observer_.observe(platform::kApplicationDidReceiveMemoryWarning,
                    [](const platform::Notification&) { ui::Screen::main().warnOfMemory(); });
}

PhoneScreen::~PhoneScreen() {
  if (ui::Screen::main().host() == this) ui::Screen::main().setHost(nullptr);
}

QSize PhoneScreen::sizeHint() const {
  return (points_ * zoom_).toSize();
}
int PhoneScreen::heightForWidth(int width) const {
  return static_cast<int>(std::lround(width * points_.height() / points_.width()));
}

QRectF PhoneScreen::toDisplay(const QRectF& points) const {
  const QRectF shown = fromPoints(points);
  return {mapToGlobal(shown.topLeft()), shown.size()};
}

// --- Painting ---

void PhoneScreen::resizeEvent(QResizeEvent*) {
  const double ratio = devicePixelRatioF();
  zoom_ = std::max(std::min(width() / points_.width(), height() / points_.height()), 0.1);
  const QSizeF shown = points_ * zoom_;
  origin_ = QPointF(std::floor((width() - shown.width()) / 2),
                    std::floor((height() - shown.height()) / 2));
  const double scale = zoom_ * ratio;
  ui::Screen::main().configure(points_, scale);
  const QSize canvas = (points_ * ui::Screen::main().scale()).toSize();
  // Rounding must not leave a black line at an edge of the widget.
  const QSize output = ((points_ * scale).toSize() + QSize(1, 1)).boundedTo(size() * ratio);
  frame_ = ui::FrameScaler(canvas, output.boundedTo(canvas));
  due_ = QRectF(QPointF(), points_);
  update();
}

void PhoneScreen::needsPaint(const QRectF& part) {
  due_ |= part;
  updatePoints(part);
  // Its colours depend on all that lies below it.
  if (part.intersects(statusStrip())) updatePoints(statusStrip());
}

void PhoneScreen::updatePoints(const QRectF& part) {
  update(fromPoints(part).adjusted(-2, -2, 2, 2).toAlignedRect());
}

QRectF PhoneScreen::statusStrip() const {
  return {0, 0, points_.width(), ui::Screen::main().statusBarHeight()};
}

void PhoneScreen::paintEvent(QPaintEvent* event) {
  if (!due_.isEmpty()) {
    const double scale = ui::Screen::main().scale();
    // Whole pixels, so that neighbouring parts fit together.
    const QRect pixels = QRectF(due_.topLeft() * scale, due_.size() * scale).toAlignedRect();
    due_ = QRectF();
    QPainter painter(&frame_.canvas());
    ui::Screen::main().paint(
        painter, QRectF(QPointF(pixels.topLeft()) / scale, QSizeF(pixels.size()) / scale));
    painter.end();
    frame_.update(pixels);
  }
  QPainter painter(this);
  const QRectF shown(origin_, QSizeF(frame_.output().size()) / devicePixelRatioF());
  if (!shown.contains(event->rect())) painter.fillRect(event->rect(), Qt::black);
  painter.drawImage(shown, frame_.output());
  painter.translate(origin_);
  painter.scale(zoom_, zoom_);
  const bool reachesIt = QRectF(event->rect()).top() < origin_.y() + statusStrip().height() * zoom_;
  if (!reachesIt || ui::Screen::main().hidesStatusBar()) return;
  statusBar_.paint(painter, statusStrip(), frame_.canvas(), ui::Screen::main().scale());
}

// --- Mouse and touch ---

/// A tap may move the caret, or press a button that reads the text.
void PhoneScreen::down(int finger, QPointF at, Qt::KeyboardModifiers held) {
  endComposition();
  touches().down(finger, toPoints(at), held & Qt::ShiftModifier);
}

void PhoneScreen::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) down(kMouse, event->position(), event->modifiers());
}
void PhoneScreen::mouseMoveEvent(QMouseEvent* event) {
  if (event->buttons() & Qt::LeftButton) touches().move(kMouse, toPoints(event->position()));
}
void PhoneScreen::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) touches().up(kMouse, toPoints(event->position()));
  ++releases_;
}

void PhoneScreen::wheelEvent(QWheelEvent* event) {
  const QPointF at = toPoints(event->position());
  const QPointF notches = QPointF(event->angleDelta()) / 120;
  if (event->modifiers() & Qt::ControlModifier) {
    return touches().pinchWheel(at, std::pow(1.15, notches.y()));
  }
  const QPoint exact = event->pixelDelta();
  const QPointF way = exact.isNull() ? notches * kNotch : QPointF(exact) / zoom_;
  touches().wheel(at, event->modifiers() & Qt::ShiftModifier ? way.transposed() : way);
  if (event->phase() == Qt::ScrollEnd) touches().wheelEnd();
}

void PhoneScreen::contextMenuEvent(QContextMenuEvent* event) {
  endComposition();
  if (!focusTextAt(toPoints(event->pos()))) return;
  const bool isEditable = inputMethodQuery(Qt::ImEnabled).toBool();
  const bool isSelected = !inputMethodQuery(Qt::ImCurrentSelection).toString().isEmpty();
  if (!isEditable && !isSelected) return;
  QMenu* const menu = std::make_unique<QMenu>(this).release();
  menu->setAttribute(Qt::WA_DeleteOnClose);
  const auto add = [&](const char* text, Qt::Key key) {
    menu->addAction(text, this, [this, key] {
      for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent stroke(type, key, Qt::ControlModifier);
        QCoreApplication::sendEvent(this, &stroke);
      }
    });
  };
  if (isEditable && isSelected) add("剪切", Qt::Key_X);
  if (isSelected) add("拷贝", Qt::Key_C);
  if (isEditable) add("粘贴", Qt::Key_V);
  menu->popup(event->globalPos());
}

void PhoneScreen::touched(const QTouchEvent& event) {
  for (const QEventPoint& point : event.points()) {
    const int id = point.id() + 1;
    const QPointF at = toPoints(point.position());
    if (event.type() == QEvent::TouchCancel) {
      touches().cancel(id);
    } else if (point.state() == QEventPoint::Pressed) {
      down(id, point.position(), event.modifiers());
    } else if (point.state() == QEventPoint::Released) {
      touches().up(id, at);
    } else {
      touches().move(id, at);
    }
  }
}

bool PhoneScreen::event(QEvent* event) {
  switch (event->type()) {
    case QEvent::TouchBegin:
    case QEvent::TouchUpdate:
    case QEvent::TouchEnd:
    case QEvent::TouchCancel:
      touched(static_cast<const QTouchEvent&>(*event));
      return true;
    case QEvent::InputMethod:
      if (ui::isFocusCovered()) return true;
      break;
    case QEvent::KeyPress:
      if (isAppCovered()) return true;
      ui::Screen::main().tellInput();
      // A page that a link opens below the screen lock may have taken the keyboard.
      if (ui::isFocusCovered()) ui::Screen::main().endEditing();
      if (navigate(static_cast<const QKeyEvent&>(*event))) return true;
      // Tab too belongs to the page that is typed into.
      if (ui::KeyTarget::current()) {
        keyPressEvent(static_cast<QKeyEvent*>(event));
        return true;
      }
      break;
    default:
      break;
  }
  return QWidget::event(event);
}

void PhoneScreen::focusInEvent(QFocusEvent* event) {
  updateCaret();
  QWidget::focusInEvent(event);
}
void PhoneScreen::focusOutEvent(QFocusEvent* event) {
  touches().cancel(kMouse);
  updateCaret();
  QWidget::focusOutEvent(event);
}

// --- The keyboard ---

QString PhoneScreen::clipboardText() {
  return QApplication::clipboard()->text().replace("\r\n", "\n");
}
void PhoneScreen::setClipboardText(const QString& text) {
  QApplication::clipboard()->setText(text);
}

/// Some input methods write what they were composing into whatever has the keyboard by then, and
/// others drop it. Those for Wubi do both, the former a moment later. They hear of keys before a
/// late click is heard here: without a word, what they have was typed after it.
void PhoneScreen::endComposition() {
  const QString word = proposal_;
  if (word.isEmpty()) return;
  QGuiApplication::inputMethod()->reset();
  if (!proposal_.isEmpty()) {
    QInputMethodEvent rest;
    rest.setCommitString(word);
    inputMethodEvent(&rest);
  }
  ended_ = word;
}
void PhoneScreen::focusChanged() {
  setAttribute(Qt::WA_InputMethodEnabled, ui::Screen::main().focus() != nullptr);
  updateMicroFocus();
}
void PhoneScreen::inputStateChanged() {
  updateMicroFocus();
}

/// One that the input method leaves to the text, such as Ctrl+V, acts behind the word.
void PhoneScreen::keyPressEvent(QKeyEvent* event) {
  if (!isModifier(*event)) endComposition();
  if (ui::KeyTarget* target = ui::KeyTarget::current()) return target->keyEvent(*event);
  ui::TextInput* input = ui::TextInput::current();
  if (!input) return QWidget::keyPressEvent(event);
  if (event->matches(QKeySequence::Copy)) return input->copy();
  if (event->matches(QKeySequence::Cut)) return input->cut();
  if (event->matches(QKeySequence::Paste)) return input->paste();
  if (event->matches(QKeySequence::Undo)) return input->undo();
  const bool isCtrlY = event->keyCombination() == (Qt::CTRL | Qt::Key_Y);  // as in browsers
  if (isCtrlY || event->matches(QKeySequence::Redo)) return input->redo();
  if (const auto key = editorKey(*event)) {
    const bool erases = key == Key::backspace || key == Key::erase;
    if (erases && !input->isEditable()) return;
    const Qt::KeyboardModifiers held = event->modifiers();
    return input->editor().press(*key, held & Qt::ShiftModifier, held & Qt::ControlModifier);
  }
  if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return input->pressReturn();
  const QString text = typedText(*event);
  text.isEmpty() ? QWidget::keyPressEvent(event) : input->type(text);
}

void PhoneScreen::keyReleaseEvent(QKeyEvent* event) {
  ++releases_;
  if (ui::KeyTarget* target = ui::KeyTarget::current()) return target->keyEvent(*event);
  QWidget::keyReleaseEvent(event);
}

void PhoneScreen::inputMethodEvent(QInputMethodEvent* event) {
  const QString ended = std::exchange(ended_, {});
  const bool isWritten = event->preeditString().isEmpty() && event->commitString() == ended;
  if (!ended.isEmpty() && isWritten) return;
  proposal_ = event->preeditString();
  if (ui::KeyTarget* target = ui::KeyTarget::current()) return target->inputMethodEvent(*event);
  ui::TextInput* input = ui::TextInput::current();
  if (!input || !input->isEditable()) return;
  if (!event->commitString().isEmpty() || event->replacementLength() > 0) {
    input->editor().commit(event->commitString(), event->replacementStart(),
                           event->replacementLength());
  }
  int caret = static_cast<int>(event->preeditString().size());
  for (const auto& attribute : event->attributes()) {
    if (attribute.type == QInputMethodEvent::Cursor) caret = attribute.start;
  }
  input->editor().compose(event->preeditString(), caret);
}

QVariant PhoneScreen::inputMethodQuery(Qt::InputMethodQuery query) const {
  if (ui::KeyTarget* target = ui::KeyTarget::current()) {
    const QVariant answer = target->inputMethodQuery(query);
    return query == Qt::ImCursorRectangle ? fromPoints(answer.toRectF()) : answer;
  }
  ui::TextInput* input = ui::TextInput::current();
  if (!input) return query == Qt::ImEnabled ? QVariant(false) : QVariant();
  const ui::TextEditor& editor = input->editor();
  switch (query) {
    case Qt::ImEnabled:
      return input->isEditable();
    case Qt::ImCursorRectangle:
      return fromPoints(input->caretOnScreen());
    case Qt::ImHints:
      return static_cast<int>(editor.isSecure() ? Qt::ImhHiddenText | Qt::ImhSensitiveData
                                                : Qt::ImhNone);
    case Qt::ImSurroundingText:
      return editor.isSecure() ? QString() : editor.text();
    case Qt::ImCursorPosition:
      return editor.selection().end();
    case Qt::ImAnchorPosition:
      return editor.selection().start;
    case Qt::ImCurrentSelection:
      return editor.isSecure() ? QString() : editor.selectedText();
    default:
      return {};
  }
}

}  // namespace desk
