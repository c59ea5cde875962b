#pragma once

#include "sdk/transfer/facade/RESTfulSDK.h"
#include "sdk/transfer/upload/xpRESTfulDelegate.h"

/// Turns what the engine's core asks and tells into calls on the application's objects. On the
/// core's threads.
class RESTfulxpImpl final : public xpRESTfulDelegate {
 public:
  explicit RESTfulxpImpl(std::weak_ptr<RESTfulSDKDelegate> context)
      : context_(std::move(context)) {}

  /// Names a file of the application to the core.
  static std::string descriptor(const QString& fileID, int64_t fileType);

  std::unique_ptr<xpRESTfulFile> createFile(const std::string& descriptor) override;
  void uploadFinish(const std::string& taskID, int32_t errCode, const std::string& errMsg) override;
  void uploadCancelled(const std::string& taskID) override;
  void uploadProgress(const std::string& taskID, int64_t fileSize, int64_t uploaded, int64_t speed,
                      int64_t exSpeed) override;
  void traceLogEx(const LogLine& line) override;
  int getAPN() override;

 private:
  const std::weak_ptr<RESTfulSDKDelegate> context_;
};
