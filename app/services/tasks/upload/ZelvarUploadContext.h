#pragma once

#include <QHash>
#include <mutex>

#include "app/services/account/ZVServiceManager.h"
#include "base/Files.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/transfer/facade/RESTfulSDK.h"

/// Gives the upload engine the content behind a file id, which is the upload identifier of an
/// asset, a path or a file link, and tells it of network changes. Any thread: the channels of one
/// upload read the same open file side by side.
class ZelvarUploadContext final : public RESTfulSDKDelegate, public ZVServiceProtocol {
 public:
  static const std::shared_ptr<ZelvarUploadContext>& sharedInstance();
  ZelvarUploadContext();

  /// The start-up step that makes the shared context the engine's. On main.
  static void registerWithEngine();

  /// Opens are counted for each id; the last close releases the file.
  bool openFile(const QString& fileID, int64_t fileType) override;
  bool closeFile(const QString& fileID, int64_t fileType) override;
  uint64_t getFileLength(const QString& fileID, int64_t fileType) override;
  /// Null when the id is not open or the disk fails.
  QByteArray getData(const QString& fileID, int64_t fileType, uint64_t offset,
                     uint64_t sliceSize) override;
  int64_t getAPN() override;
  void traceLog(int level, const char* file, const char* function, int line,
                const QString& msg) override;

  /// The engine closes what it has opened.
  void willLogout() override {}

 private:
  /// A photo is held whole, unless it is huge; all else is read slice by slice.
  struct Source {
    QByteArray data;
    std::shared_ptr<const base::File> file;
    int retainCount = 0;

    explicit operator bool() const { return file || !data.isNull(); }
  };

  static Source open(const QString& fileID);
  Source sourceOf(const QString& fileID);

  std::mutex mutex_;
  QHash<QString, Source> cacheDict_;
  const platform::Queue networkQueue_{"upload network type"};
  platform::Observer observer_;
};
