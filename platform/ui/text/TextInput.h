#pragma once

#include <memory>

#include "platform/ui/text/TextEditor.h"
#include "platform/ui/view/View.h"

namespace ui {

struct Touch;

/// What the keyboard can go to: a text field or text view. The host brings keys, input method and
/// clipboard here.
class TextInput {
 public:
  virtual ~TextInput() = default;
  /// The one that has the keyboard now.
  static TextInput* current();

  TextEditor& editor() { return editor_; }
  virtual View& inputView() = 0;
  virtual bool isEditable() const { return true; }

  /// Where the Tab key leads from here; false for the page's next field.
  virtual bool tabPressed() { return false; }

  /// May return false. Asked before the view is on screen, the wish is remembered.
  bool becomeFocus();
  void resignFocus();
  bool isFocused() const;

  // From the host
  /// A right click on the screen. False when it may not be typed into.
  bool openMenu(QPointF at);
  void type(const QString& text);
  void pressReturn();
  void copy();
  void cut();
  void paste();
  void paste(const QString& text);
  void undo();
  void redo();
  /// Shows it while this has the keyboard, and no other program.
  void updateCaret();
  /// Where input methods put their window, on the screen.
  QRectF caretOnScreen();

 protected:
  TextInput();
  virtual bool mayBegin() { return true; }
  virtual void began() {}
  virtual void ended() {}
  virtual bool returnPressed() { return false; }
  /// Stands for one that is pasted where there is a single line, which cannot show it.
  virtual QString lineEnd() const { return QStringLiteral(" "); }
  /// Where the editor's origin lies in the view.
  virtual QPointF textOrigin() const = 0;
  virtual void caretMoved() {}
  /// Selects up to the finger. While that rests outside the view, the text scrolls on.
  void selectTo(const Touch& touch);
  /// Call from didMoveToWindow().
  void movedToWindow();
  bool isCaretShown() const { return caretShown_; }

 private:
  friend class Screen;
  void blink();
  void refresh();

  TextEditor editor_;
  bool wantsFocus_ = false;
  bool caretShown_ = false;
  int blinks_ = 0;
  int drags_ = 0;
};

}  // namespace ui
