#include "app/shared/actions/ZVUIDownloadAction.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/services/account/reports/ZVUserOperateNotifyUtils.h"
#include "app/services/tasks/CellularQuestion.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/records/ZVDownloadTaskInfo.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/Question.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

void downloadOnThisNetwork(const ZelvarFileList& files, ui::ViewController* page) {
  if (!CloudNetworkUtils::is3G()) return ZVUIDownloadAction::continueDownload(files, false);
  askForCellular([files] { ZVUIDownloadAction::continueDownload(files, true); }, page);
}

}  // namespace

void ZVUIDownloadAction::downloadFiles(const ZelvarItemList& items, ui::ViewController& page) {
  if (items.isEmpty()) return;
  const ZelvarFileList files = actions::itemsOf<ZelvarFile>(items);
  if (files.size() == items.size()) return downloadOnThisNetwork(files, &page);
  if (files.isEmpty()) {
    const auto alert = ui::Alert::make("文件夹暂时不支持存到本地");
    alert->addCancel("确定");
    return alert->show(&page);
  }
  ui::Question{.title = "文件夹暂不支持存到本地，是否继续下载其它文件", .button = "继续"}.ask(
      [files] { downloadOnThisNetwork(files, nullptr); }, &page);
}

void ZVUIDownloadAction::continueDownload(const ZelvarFileList& files, bool force) {
  ZVMessageTip::tip("已添加到下载队列");
  const int32_t flags =
      ZVDownloadTaskInfo::saveToAlbum | (force ? ZVDownloadTaskInfo::allowCellular : 0);
  const auto& manager = ZVDownloadManager::sharedInstance();
  manager->taskQueue().async([=] {
    for (const ZelvarFilePtr& file : files) {
      manager->startTask(std::make_shared<ZVDownloadTaskInfo>(file, flags));
    }
    ZVUserOperateNotifyUtils::notifyOperateWithFiles({files.begin(), files.end()},
                                                     ZVUserOperateNotifyUtils::downloaded);
  });
}
