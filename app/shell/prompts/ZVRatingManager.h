#pragma once

#include "app/services/account/ZVServiceManager.h"
#include "app/shell/prompts/OwnQuestion.h"
#include "platform/foundation/NotificationCenter.h"

class ZVRatingPolicyModel;

/// Now and then asks the user to rate the app. Counts the sign-ins of each build, while the
/// server's switch is on; the texts come from the operations service. On the main thread.
class ZVRatingManager final : public ZVServiceProtocol {
 public:
  static const std::shared_ptr<ZVRatingManager>& sharedInstance();
  ZVRatingManager();

  void willLogin() override;
  void willLogout() override;

  static void updateGradeOpenFlag(bool isOpen);

 private:
  void checkAndShowGradeAlert();
  void handleRatingPolicy(const std::shared_ptr<ZVRatingPolicyModel>& policy);
  /// Not while the question may not come; the count is then not stored.
  static void showGradeAlertViewWithLaunchCount(int64_t count);

  uint64_t login_ = 0;
  platform::Timer prompt_;
  /// The one that the server wants at once.
  OwnQuestion question_;
  platform::Observer observer_;
};
