#pragma once

#include "platform/ui/pages/ViewController.h"

/// The app's icon, name and version, and the copyright. Main thread.
class AboutTableViewController final : public ui::ViewController {
 public:
  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;

 private:
  ui::ViewPtr icon_;
  ui::ViewPtr nameLabel_;
  ui::ViewPtr versionLabel_;
  ui::ViewPtr copyrightLabel_;
};
