#pragma once

#include "app/shared/actions/ActionSupport.h"
#include "platform/ui/pages/ViewController.h"

/// Asks for a name and creates a folder. Main thread.
class ZVUIAddFolderAction {
 public:
  using Completion = std::function<void(const ZelvarDirPtr& dir, const platform::Error& error)>;

  /// `completion` is called after a request only, not after a cancel.
  static void createDir(const QByteArray& pdirkey, ui::ViewController& page,
                        Completion completion = {});
};
