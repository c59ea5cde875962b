#pragma once

#include "platform/ui/pages/ViewController.h"

/// A page with the background of the settings. Main thread.
class ZVSettingBaseViewController : public ui::ViewController {
 public:
  void viewDidLoad() override { view()->setBackgroundColor(QColor(241, 243, 246)); }
};
