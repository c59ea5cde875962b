#pragma once

#include "app/shared/actions/ActionSupport.h"
#include "platform/ui/pages/ViewController.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Queues files for saving to the phone. Asks first when there are folders among them, and on a
/// cellular network. Main thread.
class ZVUIDownloadAction {
 public:
  static void downloadFiles(const ZelvarItemList& items, ui::ViewController& page);
  /// Without questions. `force` allows the cellular network.
  static void continueDownload(const ZelvarFileList& files, bool force);
};
