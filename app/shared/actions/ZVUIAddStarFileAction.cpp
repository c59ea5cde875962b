#include "app/shared/actions/ZVUIAddStarFileAction.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"

bool ZVUIAddStarFileAction::checkNetwork() {
  if (CloudNetworkUtils::isNetworkEnable()) return true;
  ZVMessageTip::error(CloudNetworkUtils::noNetworkErrorDescription());
  return false;
}

void ZVUIAddStarFileAction::starFile(const ZelvarFileList& files, bool starStatus,
                                     actions::Completion completion) {
  if (files.isEmpty() || !checkNetwork()) return;
  ZVMessageTip::loading();
  const auto done = actions::onMain([=](const platform::Error& error) {
    if (error) {
      actions::logFailure("收藏文件失败：", error);
      ZVMessageTip::error(cloudErrorDesc(error, "收藏失败"));
    } else {
      ZVMessageTip::success(starStatus ? "收藏成功" : "取消收藏成功");
    }
    if (completion) completion(error);
  });
  const auto& sdk = base::shared<ZelvarSDK>();
  for (const ZelvarFilePtr& file : files) {
    if (dynamic_cast<ZelvarNote*>(file.get())) return sdk->starNote(file->fid(), starStatus, done);
  }
  sdk->starFile(files, starStatus, done);
}
