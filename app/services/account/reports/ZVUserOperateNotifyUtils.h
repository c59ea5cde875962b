#pragma once

#include "sdk/cloud/model/ModelTypes.h"

/// Tells the service which files the user has just opened, for the recent-activity feed. Any
/// thread.
class ZVUserOperateNotifyUtils {
 public:
  enum OpType { previewed = 1, played = 2, downloadedFullImage = 3, downloaded = 4 };

  /// Of the last 200 that are files of the user's own. Nothing is tried again.
  static void notifyOperateWithFiles(const ZelvarItemList& items, int opType);
  static bool fileInfoOK(const ZelvarFile& file);
};
