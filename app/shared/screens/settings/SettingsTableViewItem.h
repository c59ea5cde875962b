#pragma once

#include "platform/ui/pages/ViewController.h"

/// A plain row of a settings page. Main thread.
/// The app does not use it yet.
struct SettingsTableViewItem {
  QString itemName;
  /// The page that it opens; null for a row that acts in place.
  ui::PagePtr targetViewController = nullptr;
};
