#include "app/shared/actions/ZVUIDownloadAction.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/services/account/reports/ZVUserOperateNotifyUtils.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/records/ZVDownloadTaskInfo.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/Alert.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

void askToContinue(const QString& question, ui::ViewController* page, std::function<void()> goOn) {
  const auto alert = ui::Alert::make(question);
  alert->addCancel("取消");
  alert->addButton("继续", ui::AlertButton::normal, std::move(goOn));
  alert->show(page);
}

void downloadOnThisNetwork(const ZelvarFileList& files, ui::ViewController* page) {
  if (!CloudNetworkUtils::is3G()) return ZVUIDownloadAction::continueDownload(files, false);
  askToContinue("当前在非WiFi网络下，点击继续可传输，但会产生流量费用", page,
                [files] { ZVUIDownloadAction::continueDownload(files, true); });
}

}  // namespace

void ZVUIDownloadAction::downloadFiles(const ZelvarItemList& items, ui::ViewController& page) {
  if (items.isEmpty()) return;
  const ZelvarFileList files = actions::itemsOf<ZelvarFile>(items);
  if (files.size() == items.size()) return downloadOnThisNetwork(files, &page);
  if (!files.isEmpty()) {
    return askToContinue("文件夹暂不支持存到本地，是否继续下载其它文件", &page,
                         [files] { downloadOnThisNetwork(files, nullptr); });
  }
  const auto alert = ui::Alert::make("文件夹暂时不支持存到本地");
  alert->addCancel("确定");
  alert->show(&page);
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
