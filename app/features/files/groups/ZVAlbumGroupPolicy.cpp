#include "app/features/files/groups/ZVAlbumGroupPolicy.h"

#include <algorithm>

#include "app/common/files/ZVFileUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarGroup.h"

namespace {

constexpr qsizetype kLongestName = 128;

}  // namespace

std::shared_ptr<ZVAlbumGroupPolicy> ZVAlbumGroupPolicy::make() {
  const auto policy = std::make_shared<ZVAlbumGroupPolicy>();
  base::shared<ZelvarSDK>()->fetchGroupList(platform::onMain(
      [weak = std::weak_ptr(policy)](const ZelvarGroupList& groups, const platform::Error&) {
        if (const auto policy = weak.lock()) policy->groupInfos_ = groups;
      }));
  return policy;
}

platform::Error ZVAlbumGroupPolicy::checkAlbumGroupName(const QString& name) const {
  if (name.isEmpty()) return cloudErrorWithCodeDesc(1, "相册分组名称不能为空");
  if (name.size() > kLongestName) return cloudErrorWithCodeDesc(2, "名称长度超过128个字符");
  if (ZVFileUtils::checkNameValid(name) != ZVFileUtils::valid) {
    return cloudErrorWithCodeDesc(3, "名称存在非法字符，请重新输入");
  }
  if (isDuplicatedName(name)) return cloudErrorWithCodeDesc(0, "存在重名相册，请重新输入");
  return {};
}

bool ZVAlbumGroupPolicy::isDuplicatedName(const QString& name) const {
  return std::ranges::any_of(groupInfos_, [&](const ZelvarGroupPtr& group) {
    return group->groupName().compare(name, Qt::CaseInsensitive) == 0;
  });
}
