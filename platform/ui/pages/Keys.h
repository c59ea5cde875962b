#pragma once

#include <QString>

/// What the keys of a desk do on a phone's screen. They reach only what a finger could reach, so a
/// window that covers the screen keeps them, too. False when there was nothing to do. Main thread.
namespace ui {

class ScrollView;

/// A view that lies over its page until somebody closes it, such as a drop-down list, or the page
/// of such a view.
class Popup {
 public:
  virtual ~Popup() = default;
  virtual void dismissPopup() = 0;
};

/// A view that plays a film or a song.
class Playable {
 public:
  virtual ~Playable() = default;
  virtual void togglePlaying() = 0;
};

/// A view in a list that can load it anew.
class Refreshable {
 public:
  virtual ~Refreshable() = default;
  virtual void refresh() = 0;
};

/// Shows pages side by side.
class Paged {
 public:
  virtual ~Paged() = default;
  /// Shows the first page or the last. False when there is none.
  virtual bool turnToEnd(bool first) = 0;
};

enum class ScrollKey { up, down, left, right, pageUp, pageDown, home, end };

/// Esc: closes the popup or cancels the alert, else presses the page's button that cancels or leads
/// back, else closes the presented page.
bool goBack();
/// Return: presses the one button of an alert that does not cancel; of no and yes, it is yes. Never
/// a red one: who keeps typing must not delete anything.
bool confirm();
/// Tab: moves the keyboard to the next text field on the screen, in reading order.
bool focusNextField(bool backwards = false);
/// A digit, or the title of another key: presses it on the page's keypad, if there is one.
bool pressKeypad(const QString& title);
/// Moves the list, text or picture in front, or turns its pages, as the wheel does.
bool scroll(ScrollKey key);
/// For a list whose content has grown: if End has left it where it is now, it goes on to its new
/// end.
void followEnd(ScrollView& list);
/// Ctrl+A and Ctrl+C: gives the keyboard to the text that the page shows, for it to take them.
void focusShownText();
/// Space: plays or pauses what the page shows.
bool togglePlaying();
/// F5: loads the list in front anew.
bool refresh();
/// The view that has the keyboard lies below another window's page: nothing may be typed into it,
/// or copied out of it.
bool isFocusCovered();

}  // namespace ui
