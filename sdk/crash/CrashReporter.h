#pragma once

#include <QStringList>
#include <atomic>
#include <exception>
#include <functional>
#include <memory>

/// The app's one way to the crash reporter: when the app crashes or hangs, the report is stored,
/// sent at once if that works, and else at the next start. Any thread.
class CrashReporter {
 public:
  static const std::shared_ptr<CrashReporter>& sharedInstance();

  /// Early, on the main thread: from then on crashes are captured. False for an empty key and the
  /// second time.
  bool installWithAppkey(const QString& appKey);
  void uninstall();
  /// Sends stored reports again.
  void checkAndUpload();
  /// Sends reports that another program has stored, in its name: the contents of its ".crash_..."
  /// files. False when none can be read, and while another upload is under way.
  bool uploadCrashDatas(const QList<QByteArray>& files, const QString& bundleId,
                        const QString& bundleVer, std::function<void(bool succeeded)> done = {});
  /// False while an upload is under way; the last one to ask is told when it has ended, on a global
  /// queue.
  bool isUploadCrashAllowed(std::function<void()> tryAgain);

  // Before the installation.
  bool resetDBPath(const QString& folder);
  void enableSignalErrorReporter(bool enable);
  void setEnableSymbolicateInProcess(bool enable);
  void setExpMergeUpload(bool merge);
  /// Reports only crashes whose stack runs through one of the images named first, or through any
  /// when there are none, and through none of those named second. Names are without folders.
  void setImageFilter(const QStringList& included, const QStringList& excluded);
  void enableLog(bool enable);
  bool checkSignalHandler() const;

  /// The previous run ended in a crash, whether or not its report has left since.
  bool isLastCloseByCrash() const;

  // What later reports carry.
  void setChannel(const QString& channel);
  void setUserId(const QString& userId);
  void setDeviceId(const QString& deviceId);
  void setAttachLog(const QString& text);
  void addSessionEvent(const QString& event);
  void setUserData(const QString& key, const QString& value);
  void setScene(uint64_t scene);
  void addSceneValue(const QString& value, const QString& key);
  /// Called while a report is made, to attach the log. It must take no lock of the app: the crashed
  /// thread may hold it.
  static void setCrashCallback(int (*callback)());

  // Problems that the app survives; Unity::crashAutoThrow() ends it on the last kind.
  void reportException(const std::exception_ptr& exception, const QString& message = {});
  void reportError(const QString& name, const QString& reason, const QString& callStack,
                   const QString& threadScenes = {});
  void reportUnityExceptionWithName(const QString& name, const QString& reason,
                                    const QString& stack);

  // Of the last report of this run; for the crash callback.
  /// Null when it was no C++ exception.
  std::exception_ptr getCurrentException() const;
  QString getCrashType() const;
  QString getCrashStack() const;
  QString getCrashLog() const;

 private:
  bool mayReport() const;

  std::atomic<bool> isInstalled_ = false;
};
