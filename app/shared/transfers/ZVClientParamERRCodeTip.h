#pragma once

#include <optional>
#include <vector>

#include "app/services/account/ZVServiceManager.h"
#include "platform/foundation/NotificationCenter.h"

/// What the server has to say about some error codes of transfers.
struct ZVClientERRinfo {
  /// Both ends included.
  std::vector<std::pair<int64_t, int64_t>> codeRanges;
  QString blackMessage;
  QString blueMessage;
  QString jumpURL;
  QString iconURL;
};

/// Remembers the tip for the last failed transfer that has one, until the user opens it. Main
/// thread.
class ZVClientParamERRCodeTip final : public ZVServiceProtocol {
 public:
  static const std::shared_ptr<ZVClientParamERRCodeTip>& sharedInstance();
  /// "{100,200-299|text|link text|page|icon}{...}"; records of another shape are skipped.
  static std::vector<ZVClientERRinfo> parse(const QString& parameter);

  void willLogin() override;
  void willLogout() override;
  void loadErrorInfo();

  /// Makes the first tip for the code the current one. False, and no change, when there is none.
  bool checkClientERRInfowithERRCode(int64_t code);
  /// The same for the task of a status notification, if it has failed.
  bool checkTask(const platform::Notification& notification);

  std::optional<ZVClientERRinfo> currentERRinfo;

 private:
  std::vector<ZVClientERRinfo> infos_;
  platform::Observer observer_;
};
