#pragma once

#include "app/shared/actions/ActionSupport.h"

/// Adds files and notes to the favourites, or takes them out. Main thread.
class ZVUIAddStarFileAction {
 public:
  /// False, after telling the user so, when there is no network.
  static bool checkNetwork();
  /// `completion` is called after a request only: not without a network or without files.
  static void starFile(const ZelvarFileList& files, bool starStatus,
                       actions::Completion completion = {});
};
