#include "sdk/cloud/account/xpCloudUserBiz.h"

#include <utility>

#include "sdk/cloud/net/Requests.h"
#include "sdk/cloud/net/xpCloudUserNetService.h"
#include "sdk/cloud/protocol/copy.pb.h"

namespace {

using namespace zelvar;

constexpr cloud::Command<DiskFileCopyFromOtherBidMsgReq, DiskFileCopyFromOtherBidMsgRsp> kCopyFrom{
    "disk_get", 2609};
constexpr cloud::Command<DiskFileCopyToOtherBidMsgReq, DiskFileCopyToOtherBidMsgRsp> kCopyTo{
    "disk_get", 2611};

}  // namespace

void xpCloudUserBiz::reset() {
  cloud::setCurrentGroup(cloud::currentLogin(), 0);
  state_.reset();
}

void xpCloudUserBiz::fetchUserInfo(UserBlock block) {
  const cloud::Login login = cloud::currentLogin();
  if (!login) return block(nullptr, xpZelvarDataFrom::network, cloud::notSignedIn);
  const bool isFirst = state_.with(login, [&](State& state) {
    state.waiting.push_back(std::move(block));
    return !std::exchange(state.isAsking, true);
  });
  if (!isFirst) return;
  xpCloudUserNetService::sendRecv([=, this](int code, const UserPtr& user) {
    code == 0 ? deliver(login, user) : fail(login, code);
  });
}

void xpCloudUserBiz::deliver(const cloud::Login& login, const UserPtr& user) {
  // One by one: whoever asks again from its callback gets this same response.
  const auto takeNext = [](State& state) {
    UserBlock next;
    state.isAsking = !state.waiting.empty();
    if (state.isAsking) {
      next = std::move(state.waiting.front());
      state.waiting.erase(state.waiting.begin());
    }
    return next;
  };
  while (const UserBlock next = state_.with(login, takeNext)) {
    next(user, xpZelvarDataFrom::network, 0);
  }
}

void xpCloudUserBiz::fail(const cloud::Login& login, int code) {
  // All at once: whoever asks again starts a new request instead of meeting the same failure.
  const auto waiting = state_.with(login, [](State& state) {
    state.isAsking = false;
    return std::exchange(state.waiting, {});
  });
  for (const UserBlock& each : waiting) {
    if (!login.isCurrent()) return;  // one of them has signed out
    each(nullptr, xpZelvarDataFrom::network, code);
  }
}

void xpCloudUserBiz::fetchGroupInfo(uint64_t groupId, GroupBlock block) {
  const cloud::Login login = cloud::currentLogin();
  cloud::setCurrentGroup(login, groupId);
  const auto known = state_.with(login, [groupId](State& state) {
    if (state.group && state.group->groupId != groupId) state.group.reset();
    return state.group;
  });
  if (known) return block(known, xpZelvarDataFrom::network, 0);

  xpNetService::sendRecv(
      xpCloudUserNetService::command, std::make_unique<DiskUserInfoGetMsgReq>(),
      [=, this, block = std::move(block)](int code, const auto& response) {
        if (code != 0) return block(nullptr, xpZelvarDataFrom::network, code);
        const auto group =
            std::make_shared<const xpGroupInfo>(xpGroupInfo{.groupId = groupId,
                                                            .mainkey = {response->main_dirkey()},
                                                            .total_space = response->total_space(),
                                                            .used_space = response->used_space(),
                                                            .logo = response->logo()});
        state_.with(login, [&](State& state) { state.group = group; });
        block(group, xpZelvarDataFrom::network, 0);
      },
      login);
}

void xpCloudUserBiz::copyFromOtherCloud(std::unique_ptr<DiskFileCopyFromOtherBidMsgReq> request,
                                        CopyBlock<DiskFileCopyFromOtherBidMsgRsp> block) {
  cloud::sendForShared(kCopyFrom, std::move(request), std::move(block));
}

void xpCloudUserBiz::copyToOtherCloud(std::unique_ptr<DiskFileCopyToOtherBidMsgReq> request,
                                      CopyBlock<DiskFileCopyToOtherBidMsgRsp> block) {
  cloud::sendForShared(kCopyTo, std::move(request), std::move(block));
}
