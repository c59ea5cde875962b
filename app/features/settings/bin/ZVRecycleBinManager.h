#pragma once

#include <functional>

#include "platform/foundation/Error.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The app's way to the recycle bin at the service. Each call has its own state, so any number may
/// run at once. Main thread; completions come there too, never before the call has returned.
class ZVRecycleBinManager {
 public:
  /// What came of a restore or a deletion.
  struct BatchResult {
    /// Done, or gone already.
    QList<QByteArray> dirkeys;
    QList<QString> fileIds;
    /// How many of them were gone.
    int goneCount = 0;
    /// The first failure, in the order of the answers.
    platform::Error error;
  };
  using BatchCompletion = std::function<void(const BatchResult& result)>;

  /// The directories of the page come before its files.
  static void requestRecycleListByOffSet(
      int64_t offset, int64_t pageSize, bool reverseOrder,
      std::function<void(const ZelvarItemList& items, bool finished, const platform::Error&)>
          completion);

  /// Both cut the items into requests within the user's batch limits, send all at once and complete
  /// after the last answer. Without items nothing happens.
  static void dirFileBatchRestoreWithDirs(const ZelvarDirList& dirs, const ZelvarFileList& files,
                                          BatchCompletion completion);
  static void deleteDirFileWithDirs(const ZelvarDirList& dirs, const ZelvarFileList& files,
                                    BatchCompletion completion);

  /// How many items are about to expire, and how many there are; 0 and 0 with an error.
  static void overdueDirFileNumGetwithCompletion(
      std::function<void(int64_t overdue, int64_t total, const platform::Error&)> completion);
};
