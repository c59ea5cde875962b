#pragma once

#include <functional>

#include "sdk/cloud/model/ModelTypes.h"

/// Adds files and notes to the favourites, or takes them out. Main thread.
class ZVUIAddStarFileAction {
 public:
  /// False, after telling the user so, when there is no network.
  static bool checkNetwork();
  /// Marks the files at once. When the request fails, they get their marks back and `takenBack` is
  /// called.
  static void starFile(const ZelvarFileList& files, bool starStatus,
                       std::function<void()> takenBack = {});
};
