#include "app/shared/actions/ZVUIAddStarFileAction.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/actions/BatchedRun.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace {

/// As many files as fit into a request with the longest names.
constexpr uint64_t kFilesOfRequest = 500;

/// Files in batches, and one request for each note.
std::vector<BatchedRun::Request> starRequests(const ZelvarFileList& items, bool stars) {
  std::vector<BatchedRun::Request> requests;
  ZelvarItemList files;
  for (const ZelvarFilePtr& item : items) {
    if (!dynamic_cast<const ZelvarNote*>(item.get())) {
      files << item;
      continue;
    }
    requests.push_back([id = item->fid(), stars](BatchedRun::Done done) {
      base::shared<ZelvarSDK>()->starNote(id, stars, std::move(done));
    });
  }
  for (const ZelvarItemList& batch : BatchedRun::split(files, kFilesOfRequest)) {
    requests.push_back([batch, stars](BatchedRun::Done done) {
      base::shared<ZelvarSDK>()->starFile(actions::itemsOf<ZelvarFile>(batch), stars,
                                          std::move(done));
    });
  }
  return requests;
}

}  // namespace

bool ZVUIAddStarFileAction::checkNetwork() {
  if (CloudNetworkUtils::isNetworkEnable()) return true;
  ZVMessageTip::error(CloudNetworkUtils::noNetworkErrorDescription());
  return false;
}

void ZVUIAddStarFileAction::starFile(const ZelvarFileList& files, bool starStatus,
                                     std::function<void()> takenBack) {
  if (files.isEmpty() || !checkNetwork()) return;
  ZelvarFileList marked = files;
  marked.removeIf([=](const ZelvarFilePtr& file) { return file->isStared() == starStatus; });
  for (const ZelvarFilePtr& file : marked) file->setIsStared(starStatus);
  ZVMessageTip::loading();
  const auto finished = [=](const BatchedRun::Result& result) {
    if (!result.firstError) return ZVMessageTip::success(starStatus ? "收藏成功" : "取消收藏成功");
    actions::showFailure(result.firstError, "收藏失败");
    for (const ZelvarFilePtr& file : marked) file->setIsStared(!starStatus);
    if (takenBack) takenBack();
  };
  BatchedRun::start(starRequests(files, starStatus), "收藏文件失败：", finished);
}
