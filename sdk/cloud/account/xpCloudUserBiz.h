#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "sdk/cloud/net/Items.h"
#include "sdk/cloud/net/PerLogin.h"
#include "sdk/cloud/net/xpUserInfo.h"

namespace zelvar {
class DiskFileCopyFromOtherBidMsgReq;
class DiskFileCopyFromOtherBidMsgRsp;
class DiskFileCopyToOtherBidMsgReq;
class DiskFileCopyToOtherBidMsgRsp;
}  // namespace zelvar

/// The signed-in account, and the group space that the client works in. Part of xpZelvarSDK, one
/// for the program. Any thread. Calls back without a lock; the records are null with a failure.
class xpCloudUserBiz {
 public:
  using UserBlock = std::function<void(std::shared_ptr<const zelvar::xpUserInfo> user,
                                       xpZelvarDataFrom source, int code)>;
  using GroupBlock = std::function<void(std::shared_ptr<const zelvar::xpGroupInfo> group,
                                        xpZelvarDataFrom source, int code)>;
  template <class Response>
  using CopyBlock = std::function<void(std::shared_ptr<const Response> response, int code)>;

  /// Callers that ask at the same time share one request.
  void fetchUserInfo(UserBlock block);

  /// Makes the group current, whatever comes of the request: from now on every request of the SDK
  /// is made for it. 0 leads back to the user's own space.
  void fetchGroupInfo(uint64_t groupId, GroupBlock block);
  uint64_t gid() const { return cloud::currentGroup(cloud::currentLogin()); }

  // One file from another business area into the disk, and the reverse.
  void copyFromOtherCloud(std::unique_ptr<zelvar::DiskFileCopyFromOtherBidMsgReq> request,
                          CopyBlock<zelvar::DiskFileCopyFromOtherBidMsgRsp> block);
  void copyToOtherCloud(std::unique_ptr<zelvar::DiskFileCopyToOtherBidMsgReq> request,
                        CopyBlock<zelvar::DiskFileCopyToOtherBidMsgRsp> block);

  /// At logout: waiting callers are never called.
  void reset();

 private:
  using UserPtr = std::shared_ptr<const zelvar::xpUserInfo>;
  struct State {
    std::vector<UserBlock> waiting;
    bool isAsking = false;
    std::shared_ptr<const zelvar::xpGroupInfo> group;
  };
  void deliver(const cloud::Login& login, const UserPtr& user);
  void fail(const cloud::Login& login, int code);

  cloud::PerLogin<State> state_;
};
