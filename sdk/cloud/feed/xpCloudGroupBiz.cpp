#include "sdk/cloud/feed/xpCloudGroupBiz.h"

#include "base/Process.h"
#include "sdk/cloud/net/ListChanges.h"
#include "sdk/cloud/protocol/picgroup.pb.h"

namespace {

using cloud::Command;
using namespace zelvar;

constexpr Command<LibGetPicGroupMsgReq, LibGetPicGroupMsgRsp> kList{"lib3_get", 26121};
constexpr Command<LibCreatePicGroupMsgReq, LibCreatePicGroupMsgRsp> kCreate{"lib3_get", 26122};
constexpr Command<LibModPicGroupMsgReq, LibModPicGroupMsgRsp> kRename{"lib3_get", 26123};
constexpr Command<LibSetCoverMsgReq, LibSetCoverMsgRsp> kSetCover{"lib3_get", 26127};
constexpr Command<DiskPicGroupIDMoveMsgReq, DiskPicGroupIDMoveMsgRsp> kMove{"disk_manage", 2624};
constexpr Command<DiskPicGroupDeleteReq, DiskPicGroupDeleteRsp> kDelete{"disk_photo", 2802};

xpCloudFileDBService& cache() {
  return *base::shared<xpCloudFileDBService>();
}

}  // namespace

void xpCloudGroupBiz::fetchGroupList(std::function<void(GroupList, xpZelvarDataFrom, int)> block) {
  xpNetService::sendRecv(kList, std::make_unique<LibGetPicGroupMsgReq>(),
                         [block = std::move(block)](int code, const auto& response) {
                           block(code == 0 ? cloud::listIn(response, response->groups()) : nullptr,
                                 xpZelvarDataFrom::network, code);
                         });
}

void xpCloudGroupBiz::fetchGroupImage(int64_t groupId, xpCloudFileDBService::FilesBlock block) {
  cache().fetchGroupImage(cloud::currentLogin(), groupId, std::move(block));
}

void xpCloudGroupBiz::createGroup(const std::string& name,
                                  std::function<void(int32_t, const std::string&, int)> block) {
  auto request = std::make_unique<LibCreatePicGroupMsgReq>();
  request->set_group_name(name);
  cloud::sendForResponse(kCreate, std::move(request),
                         [block = std::move(block)](const auto& group, int code) {
                           block(group.group_id(), group.group_name(), code);
                         });
}

void xpCloudGroupBiz::modifyGroup(int64_t groupId, const std::string& oldName,
                                  const std::string& newName, cloud::ResultBlock block) {
  auto request = std::make_unique<LibModPicGroupMsgReq>();
  request->set_group_id(static_cast<int32_t>(groupId));
  request->set_old_group_name(oldName);
  request->set_new_group_name(newName);
  cloud::sendForCode(kRename, std::move(request), std::move(block));
}

void xpCloudGroupBiz::setGroupCover(int64_t groupId, const cloud::FileId& id,
                                    const cloud::Dirkey& parent, cloud::ResultBlock block) {
  auto request = std::make_unique<LibSetCoverMsgReq>();
  request->set_group_id(static_cast<int32_t>(groupId));
  request->set_file_id(id.text);
  request->set_parent_dirkey(parent.bytes);
  cloud::sendForCode(kSetCover, std::move(request), std::move(block));
}

void xpCloudGroupBiz::movePicToGroup(std::unique_ptr<DiskPicGroupIDMoveMsgReq> request,
                                     cloud::ResultBlock block) {
  const uint64_t destination = request->dst_group_id();
  cloud::sendAndApply(
      kMove, std::move(request), std::move(block),
      [destination, token = cache().ask()](const cloud::Login& login, const auto& moved) {
        cache().movePicToGroup(login, token, destination, moved);
      });
}

void xpCloudGroupBiz::deleteGroup(int64_t groupId, const std::string& name,
                                  cloud::ResultBlock block) {
  auto request = std::make_unique<DiskPicGroupDeleteReq>();
  request->set_group_id(static_cast<int32_t>(groupId));
  request->set_group_name(name);
  cloud::sendForCode(kDelete, std::move(request), std::move(block));
}
