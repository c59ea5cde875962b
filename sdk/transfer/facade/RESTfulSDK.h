#pragma once

#include <QByteArray>
#include <QHash>
#include <QList>
#include <QString>
#include <memory>
#include <mutex>

/// What the application gives the upload engine: files, the kind of the carrier's network, and a
/// log. Called on the engine's threads.
class RESTfulSDKDelegate {
 public:
  virtual ~RESTfulSDKDelegate() = default;

  virtual bool openFile(const QString& fileID, int64_t fileType) = 0;
  virtual bool closeFile(const QString& fileID, int64_t fileType) = 0;
  virtual uint64_t getFileLength(const QString& fileID, int64_t fileType) = 0;
  /// At most so many bytes, fewer only at the end of the file.
  virtual QByteArray getData(const QString& fileID, int64_t fileType, uint64_t offset,
                             uint64_t sliceSize) = 0;
  virtual int64_t getAPN() = 0;
  virtual void traceLog(int level, const char* file, const char* function, int line,
                        const QString& msg) = 0;
};

class ZVUploadTask;

/// Who started an upload. Each task ends with exactly one of the last two. Called on the engine's
/// own thread, never on main.
class ZVUploadTaskDelegate {
 public:
  virtual ~ZVUploadTaskDelegate() = default;

  virtual void uploadProgress(const std::shared_ptr<ZVUploadTask>& /*task*/, uint64_t /*totalSize*/,
                              uint64_t /*uploadSize*/, uint64_t /*speed*/, uint64_t /*exSpeed*/) {}
  /// 0 is success; the text belongs to the code.
  virtual void uploadFinished(const std::shared_ptr<ZVUploadTask>& task, int64_t errCode,
                              const QString& errMsg) = 0;
  virtual void uploadCancelled(const std::shared_ptr<ZVUploadTask>& task) = 0;
};

/// The handle of one upload. Any thread.
class ZVUploadTask {
 public:
  void start() const;
  void stop() const;

  std::weak_ptr<ZVUploadTaskDelegate> delegate;
  QString taskID;
  QString fileID;
  int64_t fileType = 0;
};

/// The upload engine as the app uses it. Any thread.
class RESTfulSDK {
 public:
  static const std::shared_ptr<RESTfulSDK>& sharedInstance();

  /// Once at start.
  void registContext(const QString& localPath, const QString& osType, const QString& osVersion,
                     const QString& appVersion, const QString& puv,
                     const std::weak_ptr<RESTfulSDKDelegate>& context);

  /// 20 bytes for each block of the file, the last ones being the SHA-1 of the whole; empty when it
  /// cannot be read. Runs here and now.
  QList<QByteArray> calcSHA(const QString& fileID, int64_t fileType) const;

  /// The check key is hexadecimal text. The caller starts the task. Hosts and ports come from the
  /// settings of the deployment.
  std::shared_ptr<ZVUploadTask> createUploadTask(
      uint64_t uin, const QString& fileID, int64_t fileType, const QString& checkKey,
      const QList<QByteArray>& sha, const QString& serverName, const QString& serverIP,
      uint64_t serverPort, bool newVlt, const std::weak_ptr<ZVUploadTaskDelegate>& delegate);

  /// Without both texts nothing changes.
  void setIpConfig(const QString& optimumIP, const QString& backupIP) const;
  /// 1 Wi-Fi, 2 to 4 the generations of cellular networks, 0 none.
  void setNetType(int netType) const;

  /// Null once the task has ended.
  std::shared_ptr<ZVUploadTask> getUploadTask(const QString& taskID) const;
  void deleteUploadTask(const QString& taskID);

 private:
  mutable std::mutex mutex_;
  QHash<QString, std::shared_ptr<ZVUploadTask>> dictID2Task_;
};
