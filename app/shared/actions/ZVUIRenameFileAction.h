#pragma once

#include "app/shared/actions/ActionSupport.h"
#include "platform/ui/pages/ViewController.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Asks for the new name of a file or folder until one is accepted or the user gives up. A file
/// keeps its extension. Main thread.
class ZVUIRenameFileAction {
 public:
  /// After every attempt, with the whole new name; not after a cancel.
  using AfterExecution = std::function<void(bool success, const QString& name)>;

  static void executeInViewController(ui::ViewController& page, const ZelvarItemPtr& item,
                                      AfterExecution afterExecution = {});
  /// Inside the shared directory `root`. With `asSharedDirectory` the dialog's title calls the item
  /// one itself.
  static void executeInViewController(ui::ViewController& page, const ZelvarItemPtr& item,
                                      const ZelvarDirPtr& root, AfterExecution afterExecution,
                                      bool asSharedDirectory = false);
};
