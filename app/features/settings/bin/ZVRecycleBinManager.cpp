#include "app/features/settings/bin/ZVRecycleBinManager.h"

#include "app/common/items/CloudItems.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/model/ZelvarUser.h"

using platform::Error;

namespace {

constexpr uint64_t kDefaultLimit = 100;

/// Restoring or deleting: the request, and the user's limits for it.
struct Operation {
  void (ZelvarSDK::*send)(const ZelvarFileList&, const ZelvarDirList&, ZelvarSDK::RecycleBlock);
  uint64_t (*dirLimit)(const ZelvarUser&);
  uint64_t (*fileLimit)(const ZelvarUser&);

  qsizetype chunkSize() const {
    const ZelvarUserPtr user = currentLoginUser();
    const auto read = [&](auto limit) {
      return user && limit(*user) != 0 ? std::min<uint64_t>(limit(*user), INT_MAX) : kDefaultLimit;
    };
    return static_cast<qsizetype>(std::min(read(dirLimit), read(fileLimit)));
  }
};

constexpr Operation kRestore{
    &ZelvarSDK::restoreRecycleFile,
    [](const ZelvarUser& user) -> uint64_t { return user.maxBatchDirRestoreNumber(); },
    [](const ZelvarUser& user) -> uint64_t { return user.maxBatchFileRestoreNumber(); }};
constexpr Operation kClear{
    &ZelvarSDK::clearRecycleFile,
    [](const ZelvarUser& user) -> uint64_t { return user.maxBatchDirClearNumber(); },
    [](const ZelvarUser& user) -> uint64_t { return user.maxBatchFileClearNumber(); }};

/// Gathers the answers to the requests of one call, on the main thread.
class Batch {
 public:
  explicit Batch(ZVRecycleBinManager::BatchCompletion completion)
      : completion_(std::move(completion)) {}

  void willSend() { ++unanswered_; }
  void didReceive(const QHash<QString, Error>& files, const QHash<QByteArray, Error>& dirs,
                  const Error& error) {
    if (error) fail(error);
    collect(dirs, ZelvarErrorCode::noSuchFolder, result_.dirkeys);
    collect(files, ZelvarErrorCode::noSuchFile, result_.fileIds);
    if (--unanswered_ == 0 && completion_) completion_(result_);
  }

 private:
  template <class Key>
  void collect(const QHash<Key, Error>& results, int goneCode, QList<Key>& done) {
    for (const auto& [key, result] : results.asKeyValueRange()) {
      if (result.code == 0 || result.code == goneCode) {
        done << key;
        if (result.code != 0) ++result_.goneCount;
      } else {
        fail(result);
      }
    }
  }
  void fail(const Error& error) {
    if (!result_.error && !ZelvarErrorMessage::isGone(error)) result_.error = error;
  }

  const ZVRecycleBinManager::BatchCompletion completion_;
  ZVRecycleBinManager::BatchResult result_;
  int unanswered_ = 0;
};

void start(const Operation& operation, const ZelvarDirList& dirs, const ZelvarFileList& files,
           ZVRecycleBinManager::BatchCompletion completion) {
  const auto batch = std::make_shared<Batch>(std::move(completion));
  const auto send = [&](const ZelvarFileList& someFiles, const ZelvarDirList& someDirs) {
    batch->willSend();
    std::invoke(operation.send, base::shared<ZelvarSDK>(), someFiles, someDirs,
                platform::onMain([batch](const auto&... answer) { batch->didReceive(answer...); }));
  };
  const qsizetype size = operation.chunkSize();
  for (qsizetype from = 0; from < dirs.size(); from += size) send({}, dirs.mid(from, size));
  for (qsizetype from = 0; from < files.size(); from += size) send(files.mid(from, size), {});
}

}  // namespace

void ZVRecycleBinManager::requestRecycleListByOffSet(
    int64_t offset, int64_t pageSize, bool reverseOrder,
    std::function<void(const ZelvarItemList&, bool, const Error&)> completion) {
  const auto answered = [completion](const ZelvarRecycleFileList& files,
                                     const ZelvarRecycleDirList& dirs, bool finished,
                                     const Error& error) {
    if (error) return completion({}, false, error);
    ZelvarItemList items(dirs.begin(), dirs.end());
    items += ZelvarItemList(files.begin(), files.end());
    completion(items, finished, {});
  };
  base::shared<ZelvarSDK>()->fetchRecycleList(static_cast<uint32_t>(offset),
                                              static_cast<uint32_t>(pageSize), reverseOrder,
                                              platform::onMain(answered));
}

void ZVRecycleBinManager::dirFileBatchRestoreWithDirs(const ZelvarDirList& dirs,
                                                      const ZelvarFileList& files,
                                                      BatchCompletion completion) {
  start(kRestore, dirs, files, std::move(completion));
}

void ZVRecycleBinManager::deleteDirFileWithDirs(const ZelvarDirList& dirs,
                                                const ZelvarFileList& files,
                                                BatchCompletion completion) {
  start(kClear, dirs, files, std::move(completion));
}

void ZVRecycleBinManager::overdueDirFileNumGetwithCompletion(
    std::function<void(int64_t, int64_t, const Error&)> completion) {
  const auto answered = [completion](uint64_t overdueDirs, uint64_t overdueFiles, uint64_t dirs,
                                     uint64_t files, const Error& error) {
    if (error) return completion(0, 0, error);
    completion(static_cast<int64_t>(overdueDirs + overdueFiles), static_cast<int64_t>(dirs + files),
               {});
  };
  base::shared<ZelvarSDK>()->fetchRecycleNum(platform::onMain(answered));
}
