#include "app/shared/actions/ZVUIMoveFileAction.h"

#include <map>

#include "app/common/items/CloudItems.h"
#include "app/shared/actions/BatchedRun.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

/// The service looks for an item only in the folder that the request names.
std::vector<BatchedRun::Request> requestsFor(const ZelvarItemList& items, const QByteArray& toDir) {
  std::map<QByteArray, ZelvarItemList> bySource;
  for (const ZelvarItemPtr& item : items) bySource[item->pdirkey()] << item;
  bySource.erase(toDir);

  const ZelvarUserPtr user = currentLoginUser();
  std::vector<BatchedRun::Request> requests;
  for (const auto& [source, group] : bySource) {
    for (const auto& batch : BatchedRun::split(group, user ? user->maxBatchFileMoveNumber() : 0)) {
      requests.push_back([batch, source = source, toDir](BatchedRun::Done done) {
        base::shared<ZelvarSDK>()->moveDir(actions::itemsOf<ZelvarDir>(batch),
                                           actions::itemsOf<ZelvarFile>(batch), source, toDir,
                                           std::move(done));
      });
    }
  }
  return requests;
}

}  // namespace

bool ZVUIMoveFileAction::moveItems(const ZelvarItemList& items, const QByteArray& toDir,
                                   actions::Completion completion) {
  const auto requests = requestsFor(items, toDir);
  if (requests.empty()) {
    const bool hasNone = items.isEmpty();  // they have left the list while the folder was chosen
    ZVMessageTip::error(hasNone ? "文件移动失败" : "无法移动，源目录与目的目录相同");
    return hasNone;
  }
  ZVMessageTip::loading();
  const auto finished = [completion](const BatchedRun::Result& result) {
    if (result.firstError) {
      ZVMessageTip::error(result.failureText("文件移动失败", "部分文件移动失败"));
    } else {
      ZVMessageTip::success("移动成功");
    }
    if (completion) completion(result.firstError);
  };
  BatchedRun::start(requests, "移动文件失败：", finished);
  return true;
}
