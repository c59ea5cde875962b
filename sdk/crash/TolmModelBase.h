#pragma once

#include <atomic>
#include <filesystem>
#include <memory>

#include "base/Deployment.h"
#include "sdk/crash/CrashSafeMutex.h"
#include "sdk/crash/wire/Packages.h"

/// What every report says of the app, the device and this run, and a few values that outlive the
/// run. Any thread.
class TolmModelBase {
 public:
  struct Identity {
    std::string appId;
    std::string channel;
    std::string userid = "10000";
    /// The device's identifier, unless the app names another.
    std::string openudid;
  };

  static const std::shared_ptr<TolmModelBase>& getDefualtAnaModel();
  TolmModelBase();

  Identity identity() const;
  /// False when the value is empty or the same as before.
  bool setIdentity(std::string Identity::*field, const std::string& value);

  /// The app has another version than in the previous run.
  bool isVersionChanged();
  /// The previous run has called noteCrash().
  bool isLastCloseByCrash();
  void noteCrash(int64_t timeMs);
  /// Empty when missing.
  std::string getKey(const std::string& key);
  /// Written through.
  void setKey(const std::string& key, const std::string& value);

  /// The values that summaries carry.
  tolm::TextMap deviceValues() const;
  /// A report with a new id and everything that does not depend on what went wrong.
  tolm::ExceptionUpload makeReport(int64_t timeMs) const;
  tolm::RequestPkg makeRequest(tolm::Command command, std::string body) const;

  /// The folder of all the reporter's files, unless the app moves the reports.
  const std::filesystem::path folder;
  const std::string appVersion;
  const std::string bundleId;
  const std::string processName;
  const std::string sessionId;

  // Milliseconds since 1970.
  std::atomic<int64_t> startTime = 0;
  std::atomic<int64_t> resumeTime = 0;
  std::atomic<int64_t> backGroundTime = 0;
  /// Added to local times.
  std::atomic<int64_t> serverTimeDelta = 0;

 private:
  void loadKeys();

  const std::string idfv_;
  const std::string hardwareModel_;
  const std::string osVer_;
  const uint64_t memSize_;
  mutable tolm::CrashSafeMutex mutex_;
  Identity identity_;
  std::optional<base::Deployment> keys_;
  bool isVersionChanged_ = false;
  bool isLastCloseByCrash_ = false;
};
