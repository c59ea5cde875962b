#pragma once

#include <QMainWindow>

#include "platform/desk/AwayWindow.h"

namespace desk {

class PhoneScreen;

/// The phone on a desk: its screen, and a menu that makes happen what happens to a phone.
/// Minimising is going to the background; another window in front is not. What is dropped on it
/// is opened with the app.
class PhoneWindow : public QMainWindow {
 public:
  explicit PhoneWindow(const QString& title);
  ~PhoneWindow() override;

  PhoneScreen& screen() const { return *screen_; }

 protected:
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dropEvent(QDropEvent* event) override;
  void changeEvent(QEvent* event) override;
  void closeEvent(QCloseEvent* event) override;

 private:
  PhoneScreen* screen_;  // owned by the window, as Qt has it
  AwayWindow away_;
};

}  // namespace desk
