#pragma once

#include "app/shared/views/Colors.h"
#include "platform/ui/pages/ViewController.h"

/// A page with the background of the settings. Main thread.
class ZVSettingBaseViewController : public ui::ViewController {
 public:
  void viewDidLoad() override { view()->setBackgroundColor(colors::formPage); }
};
