#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include "platform/foundation/Error.h"
#include "platform/foundation/records/Settable.h"
#include "sdk/crash/store/TolmExpObj.h"

/// Sends stored crash reports, one batch at a time, and forgets those that have arrived. Any
/// thread.
class TolmCrashUploadHandler {
 public:
  /// For an upload that the app asks for itself, maybe in another app's name.
  struct Manual {
    std::string bundleId;
    std::string bundleVer;
    std::function<void(bool succeeded)> done;
  };

  static const std::shared_ptr<TolmCrashUploadHandler>& sharedInstance();

  bool expExist();
  /// Sends what is stored, in the background.
  void uploadCrashes();
  /// Sends the new report. When the process is about to end, waits for the outcome, at most 5
  /// seconds.
  void onCrashHappened(const TolmExpObj& crash, bool endsProcess);
  /// False for an empty list, and while another upload is under way.
  bool doUploadExps(std::vector<TolmExpObj> crashes, Manual manual = {});

  /// False while an upload is under way; the last one to ask is told when it has ended, on a global
  /// queue.
  bool isUploadAllowed(std::function<void()> tryAgain);

 private:
  void doUpload();
  std::vector<TolmExpObj> getCrashToUpload(size_t most);
  void finish(const std::vector<TolmExpObj>& crashes,
              const std::optional<tolm::ResponsePkg>& response, const platform::Error& error);
  void doUploadPostProcess(const std::vector<TolmExpObj>& crashes);

  std::atomic<bool> isUploading_ = false;
  platform::Settable<std::function<void()>> waiting_;
};
