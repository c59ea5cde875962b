#pragma once

#include <deque>
#include <exception>
#include <memory>

#include "sdk/crash/CrashSafeMutex.h"
#include "sdk/crash/capture/TolmStackCollector.h"

/// What went wrong, once. Each capture makes its own, so none inherits from the one before.
struct TolmCapture {
  int64_t time = 0;
  /// A signal's or exception's name. Nothing is saved without one.
  std::string type;
  std::string error;
  /// Null when it was no C++ exception.
  std::exception_ptr exception;
  std::string address;
  bool isUnityException = false;
  /// The crashed thread stands still until the report is done, and then ends the process.
  bool endsProcess = false;
  /// A stack that the app has handed over as text.
  std::optional<std::string> givenStack;
  /// Where a caught exception was reported.
  std::optional<TolmThreadInfo> ocThreadInfo;
  std::vector<TolmThreadInfo> allThreadInfos;
  tolm::AppInfo process;
  /// The other images that occur in the stacks.
  std::vector<tolm::AppInfo> crashBinInfos;
  std::string crashlog;

  /// Null when no thread has crashed.
  const TolmThreadInfo* crashThreadInfo() const;
  /// The frames that the report is about; null when there are none.
  const TolmThreadInfo* culprit() const;
  std::string crashStack() const;
  /// Fills `process` and `crashBinInfos`, once the stacks are known.
  void collectBinaryInfos(const TolmBinaryImageCollector& images);
  /// The text that people read: the exception, each thread, the registers and all images.
  void writeCrashLog(const TolmBinaryImageCollector& images, const std::string& registers);
};

/// What the app adds to its next report, and the exception that is about to end it. Any thread.
class TolmCrashData {
 public:
  struct Context {
    std::deque<std::string> sessionEvents;
    tolm::TextMap userMaps;
    tolm::TextMap sceneData;
    std::string attachLog;
  };

  static const std::shared_ptr<TolmCrashData>& expData();

  /// Keeps the last 100 of at most 200 characters.
  void appendSessionEvent(const std::string& event);
  void addUserMapData(const std::string& key, const std::string& value);
  void setScene(uint64_t scene);
  void setSdkScene(uint64_t scene);
  /// Keys are ASCII letters and digits. The app's are limited in length and number.
  void addSceneValue(const std::string& value, const std::string& key);
  void addSdkSceneValue(const std::string& value, const std::string& key);
  void setAttachLog(std::string text);
  Context context() const;

  /// The abort that follows is reported under this exception's name.
  void setPendingException(TolmCapture exception);
  TolmCapture takePendingException();
  void setLastCapture(TolmCapture capture);
  TolmCapture lastCapture() const;

 private:
  mutable tolm::CrashSafeMutex mutex_;
  Context context_;
  TolmCapture pending_;
  TolmCapture last_;
};
