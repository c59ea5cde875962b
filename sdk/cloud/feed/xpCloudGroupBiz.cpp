#include "sdk/cloud/feed/xpCloudGroupBiz.h"

#include "base/Process.h"
#include "sdk/cloud/net/ListChanges.h"
#include "sdk/cloud/protocol/picgroup.pb.h"

namespace {

using cloud::Command;
using namespace zelvar;

constexpr Command<LibGetPicGroupMsgReq, LibGetPicGroupMsgRsp> kGroupList{"lib3_get", 26121};
constexpr Command<LibCreatePicGroupMsgReq, LibCreatePicGroupMsgRsp> kCreateGroup{"lib3_get", 26122};
constexpr Command<LibModPicGroupMsgReq, LibModPicGroupMsgRsp> kRenameGroup{"lib3_get", 26123};
constexpr Command<LibSetCoverMsgReq, LibSetCoverMsgRsp> kSetGroupCover{"lib3_get", 26127};
constexpr Command<DiskPicGroupIDMoveMsgReq, DiskPicGroupIDMoveMsgRsp> kMoveToGroup{"disk_manage",
                                                                                   2624};
constexpr Command<DiskPicGroupDeleteReq, DiskPicGroupDeleteRsp> kDeleteGroup{"disk_photo", 2802};

}  // namespace

void xpCloudGroupBiz::fetchGroupList(std::function<void(GroupList, xpZelvarDataFrom, int)> block) {
  xpNetService::sendRecv(kGroupList, std::make_unique<LibGetPicGroupMsgReq>(),
                         [block = std::move(block)](int code, const auto& response) {
                           block(code == 0 ? cloud::listIn(response, response->groups()) : nullptr,
                                 xpZelvarDataFrom::network, code);
                         });
}

void xpCloudGroupBiz::fetchGroupImage(int64_t groupId, xpCloudFileDBService::FilesBlock block) {
  cloud::fileCache().fetchGroupImage(cloud::currentLogin(), groupId, std::move(block));
}

void xpCloudGroupBiz::createGroup(const std::string& name,
                                  std::function<void(int32_t, const std::string&, int)> block) {
  auto request = std::make_unique<LibCreatePicGroupMsgReq>();
  request->set_group_name(name);
  cloud::sendForResponse(kCreateGroup, std::move(request),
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
  cloud::sendForCode(kRenameGroup, std::move(request), std::move(block));
}

void xpCloudGroupBiz::setGroupCover(int64_t groupId, const cloud::FileId& id,
                                    const cloud::Dirkey& parent, cloud::ResultBlock block) {
  auto request = std::make_unique<LibSetCoverMsgReq>();
  request->set_group_id(static_cast<int32_t>(groupId));
  request->set_file_id(id.text);
  request->set_parent_dirkey(parent.bytes);
  cloud::sendForCode(kSetGroupCover, std::move(request), std::move(block));
}

void xpCloudGroupBiz::movePicToGroup(std::unique_ptr<DiskPicGroupIDMoveMsgReq> request,
                                     cloud::ResultBlock block) {
  const uint64_t destination = request->dst_group_id();
  cloud::sendAndApply(kMoveToGroup, std::move(request), std::move(block),
                      [destination](const cloud::Login& login, const auto& moved) {
                        cloud::fileCache().movePicToGroup(login, destination, moved);
                      });
}

void xpCloudGroupBiz::deleteGroup(int64_t groupId, const std::string& name,
                                  cloud::ResultBlock block) {
  auto request = std::make_unique<DiskPicGroupDeleteReq>();
  request->set_group_id(static_cast<int32_t>(groupId));
  request->set_group_name(name);
  cloud::sendForCode(kDeleteGroup, std::move(request), std::move(block));
}
