#pragma once

#include "app/shared/actions/ActionSupport.h"

/// Moves files and folders to another folder. Main thread.
class ZVUIMoveFileAction {
 public:
  /// Each item leaves the folder that it names as its parent. `completion` gets the first error,
  /// after which some items may have moved. False when all lie in `toDir` already: the user is told
  /// so, and may choose another folder.
  static bool moveItems(const ZelvarItemList& items, const QByteArray& toDir,
                        actions::Completion completion = {});
};
