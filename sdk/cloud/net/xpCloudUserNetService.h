#pragma once

#include <functional>
#include <memory>

#include "sdk/cloud/net/xpNetService.h"
#include "sdk/cloud/net/xpUserInfo.h"
#include "sdk/cloud/protocol/account.pb.h"

/// Asks for the account record of the signed-in user. Any thread.
class xpCloudUserNetService {
 public:
  using Block = std::function<void(int code, std::shared_ptr<const zelvar::xpUserInfo> user)>;
  /// Also asks for group spaces.
  static constexpr cloud::Command<zelvar::DiskUserInfoGetMsgReq, zelvar::DiskUserInfoGetMsgRsp>
      command{"disk_get", 2201};

  /// Calls back exactly once.
  static void sendRecv(Block callback);
};
