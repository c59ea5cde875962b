#pragma once

#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QVariant>

namespace ui {

class View;

/// A view that wants the keyboard's events as they are, because another engine edits its text: a
/// web page. Others are a TextInput.
class KeyTarget {
 public:
  virtual ~KeyTarget() = default;
  /// The one that has the keyboard now.
  static KeyTarget* current();

  /// Also without a tap of the user.
  virtual void becomeFocus() = 0;
  virtual void keyEvent(QKeyEvent& event) = 0;
  virtual void inputMethodEvent(QInputMethodEvent& event) = 0;
  virtual QVariant inputMethodQuery(Qt::InputMethodQuery query) = 0;
  /// Who has the keyboard has changed, here or among the programs.
  virtual void updateCaret() {}

 protected:
  static void take(View& view);
};

}  // namespace ui
