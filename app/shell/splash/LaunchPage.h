#pragma once

#include "platform/ui/pages/ViewController.h"

/// The app's picture and name: what the window shows until the automatic login has answered. On the
/// main thread.
class LaunchPage final : public ui::ViewController {
 public:
  /// The notice stands below the name: why the app cannot start.
  explicit LaunchPage(QString notice = {}) : notice_(std::move(notice)) {}

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;

 private:
  const QString notice_;
};
