#pragma once

#include "app/shared/actions/ActionSupport.h"

/// Moves files and folders to another folder. Main thread.
class ZVUIMoveFileAction {
 public:
  /// Each item leaves the folder that it names as its parent; `fromDir` stands in where it names
  /// none. `completion` gets the first error, after which some items may have moved; without
  /// items it is not called.
  static void moveItems(const ZelvarItemList& items, const QByteArray& fromDir,
                        const QByteArray& toDir, actions::Completion completion = {});
};
