#pragma once

/// What the keys of a desk do on a phone's screen. They reach only what a finger could reach, so a
/// window that covers the screen keeps them, too. False when there was nothing to do. Main thread.
namespace ui {

/// Esc: cancels the alert, else presses the page's button that cancels or leads back, else closes
/// the presented page.
bool goBack();
/// Return: presses the one button of the alert that does not cancel.
bool confirm();
/// Tab: moves the keyboard to the next text field on the screen, in reading order.
bool focusNextField(bool backwards = false);
/// The view that has the keyboard lies below another window's page: nothing may be typed into it,
/// or copied out of it.
bool isFocusCovered();

}  // namespace ui
