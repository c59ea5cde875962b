#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "sdk/cloud/cache/xpCloudFileDBService.h"
#include "sdk/cloud/net/Requests.h"

namespace zelvar {
class DiskPicGroupIDMoveMsgReq;
class LibPicGroupItem;
}  // namespace zelvar

/// Named groups of the user's own pictures. The service keeps the groups, the file cache the group
/// of each picture. Holds no state; any thread.
class xpCloudGroupBiz {
 public:
  using GroupList = cloud::ListOf<zelvar::LibPicGroupItem>;

  /// Always from the service; null with a failure.
  void fetchGroupList(
      std::function<void(GroupList groups, xpZelvarDataFrom source, int code)> block);
  /// From the cache alone, the newest first.
  void fetchGroupImage(int64_t groupId, xpCloudFileDBService::FilesBlock block);

  void createGroup(const std::string& name,
                   std::function<void(int32_t groupId, const std::string& name, int code)> block);
  void modifyGroup(int64_t groupId, const std::string& oldName, const std::string& newName,
                   cloud::ResultBlock block);
  void setGroupCover(int64_t groupId, const cloud::FileId& id, const cloud::Dirkey& parent,
                     cloud::ResultBlock block);
  /// The cache follows for the pictures that the service has moved.
  void movePicToGroup(std::unique_ptr<zelvar::DiskPicGroupIDMoveMsgReq> request,
                      cloud::ResultBlock block);
  void deleteGroup(int64_t groupId, const std::string& name, cloud::ResultBlock block);

  void reset() {}
};
