#pragma once

#include <memory>

#include "base/Executor.h"
#include "platform/foundation/Error.h"
#include "sdk/crash/wire/Packages.h"

/// Sends the usage summaries, at most once a day unless the user changes. On tolm::queue().
class TolmUserInfoUploadHandler {
 public:
  static const std::shared_ptr<TolmUserInfoUploadHandler>& sharedInstance();

  bool checkNeedUpload() const;
  bool haveUserInfoData() const;
  void startUserInfoUpload();

  /// For whoever sends the package: no other is handed out until cleanUserInfoData().
  std::optional<tolm::UserInfoPackage> getStartUploadData();
  /// With the package when it has arrived, with null when not.
  void cleanUserInfoData(const tolm::UserInfoPackage* arrived);

 private:
  void finish(const tolm::UserInfoPackage& package,
              const std::optional<tolm::ResponsePkg>& response, const platform::Error& error);

  base::Delayed retry_;
  bool isExecuting_ = false;
  bool hasBuiltOnce_ = false;
  bool hasUploadedInThisRun_ = false;
};
