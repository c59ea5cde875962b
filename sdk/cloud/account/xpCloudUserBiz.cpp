#include "sdk/cloud/account/xpCloudUserBiz.h"

#include <optional>
#include <utility>

#include "sdk/cloud/net/Requests.h"
#include "sdk/cloud/net/xpCloudUserNetService.h"
#include "sdk/cloud/protocol/copy.pb.h"

namespace {

using namespace zelvar;
using Lock = std::lock_guard<std::mutex>;

constexpr cloud::Command<DiskFileCopyFromOtherBidMsgReq, DiskFileCopyFromOtherBidMsgRsp> kCopyFrom{
    "disk_get", 2609};
constexpr cloud::Command<DiskFileCopyToOtherBidMsgReq, DiskFileCopyToOtherBidMsgRsp> kCopyTo{
    "disk_get", 2611};

}  // namespace

bool xpCloudUserBiz::enter(const cloud::Login& login) {
  if (login_ == login) return true;
  if (login.number < login_.number) return false;
  login_ = login;
  clear();
  return true;
}

void xpCloudUserBiz::clear() {
  ++epoch_;
  waiting_.clear();
  asking_ = false;
  group_.reset();
}

void xpCloudUserBiz::reset() {
  cloud::setCurrentGroup(cloud::currentLogin(), 0);
  const Lock lock(mutex_);
  clear();
}

void xpCloudUserBiz::fetchUserInfo(UserBlock block) {
  const cloud::Login login = cloud::currentLogin();
  std::optional<uint64_t> epoch;
  {
    const Lock lock(mutex_);
    if (enter(login)) {
      waiting_.push_back(block);
      if (std::exchange(asking_, true)) return;
      epoch = epoch_;
    }
  }
  if (!epoch) return block(nullptr, xpZelvarDataFrom::network, cloud::notSignedIn);
  xpCloudUserNetService::sendRecv([=, this](int code, const UserPtr& user) {
    code == 0 ? deliver(*epoch, user) : fail(*epoch, code);
  });
}

void xpCloudUserBiz::deliver(uint64_t epoch, const UserPtr& user) {
  // One by one: whoever asks again from its callback gets this same answer.
  while (true) {
    UserBlock next;
    {
      const Lock lock(mutex_);
      if (epoch != epoch_) return;
      if (waiting_.empty()) {
        asking_ = false;
        return;
      }
      next = std::move(waiting_.front());
      waiting_.erase(waiting_.begin());
    }
    next(user, xpZelvarDataFrom::network, 0);
  }
}

void xpCloudUserBiz::fail(uint64_t epoch, int code) {
  // All at once: whoever asks again starts a new request instead of meeting the same failure.
  std::vector<UserBlock> waiting;
  {
    const Lock lock(mutex_);
    if (epoch != epoch_) return;
    waiting.swap(waiting_);
    asking_ = false;
  }
  for (const UserBlock& each : waiting) {
    {
      const Lock lock(mutex_);
      if (epoch != epoch_) return;  // one of them has signed out
    }
    each(nullptr, xpZelvarDataFrom::network, code);
  }
}

void xpCloudUserBiz::fetchGroupInfo(uint64_t groupId, GroupBlock block) {
  const cloud::Login login = cloud::currentLogin();
  cloud::setCurrentGroup(login, groupId);
  std::shared_ptr<const xpGroupInfo> known;
  uint64_t epoch = 0;
  {
    const Lock lock(mutex_);
    if (enter(login)) {
      if (group_ && group_->groupId != groupId) group_.reset();
      known = group_;
      epoch = epoch_;
    }
  }
  if (known) return block(known, xpZelvarDataFrom::network, 0);

  xpNetService::sendRecv(
      xpCloudUserNetService::command, std::make_unique<DiskUserInfoGetMsgReq>(),
      [=, this, block = std::move(block)](int code, const auto& answer) {
        if (code != 0) return block(nullptr, xpZelvarDataFrom::network, code);
        const auto group =
            std::make_shared<const xpGroupInfo>(xpGroupInfo{.groupId = groupId,
                                                            .mainkey = {answer->main_dirkey()},
                                                            .total_space = answer->total_space(),
                                                            .used_space = answer->used_space(),
                                                            .logo = answer->logo()});
        {
          const Lock lock(mutex_);
          if (epoch == epoch_) group_ = group;
        }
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
