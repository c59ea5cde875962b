#include "app/features/preview/media/ZVPreviewCloudVideoPreloadViewController.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/features/preview/media/PlayerView.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "base/Process.h"
#include "platform/ui/pages/NavigationItem.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

using PreloadPage = ZVPreviewCloudVideoPreloadViewController;

namespace {

/// The address is the service's answer, never a part of the link.
void findSourceOfLink(const QVariantMap& link, const PlayerView::SourceBlock& found) {
  const auto file = std::make_shared<ZelvarFile>();
  file->setFid(link["file_id"].toString());
  file->setName(link["file_name"].toString());
  file->setSize(link["file_size"].toULongLong());
  file->setPdirkey(QByteArray::fromHex(link["pdir_key"].toByteArray()));
  base::shared<ZelvarSDK>()->checkDownloadShareFile(
      file, link["share_key"].toString(),
      [found](const QString& url, const platform::Error& error) {
        platform::HttpRequest request;
        request.url = url;
        found(request, error);
      });
}

}  // namespace

ui::PagePtr PreloadPage::viewControllerWithUserInfos(const QVariantMap& params) {
  const auto page = std::make_shared<PreloadPage>(params);
  page->setTitle(params["file_name"].toString());
  page->navigationItem()->setLeftItem(ui::BarItem::text(
      "关闭", page->weakly([&page = *page](ui::BarItem&) { page.dismiss(true); })));
  return page;
}

PreloadPage::ZVPreviewCloudVideoPreloadViewController(QVariantMap outlinkInfo)
    : outlinkInfo_(std::move(outlinkInfo)) {}

void PreloadPage::viewDidLoad() {
  playerView_ = view()->add(std::make_shared<PlayerView>(PlayerView::Media{
      .findSource = std::bind_front(findSourceOfLink, outlinkInfo_),
      .unreadable = weakly([this] { showUnreadable(); }),
  }));
  playerView_->setFrame(view()->bounds());
  playerView_->setResizing(ui::kFills);
  if (!CloudNetworkUtils::is3G()) playerView_->play();
}

void PreloadPage::viewWillDisappear(bool) {
  playerView_->pause();
}

void PreloadPage::showUnreadable() {
  playerView_->setHidden(true);
  view()->setBackgroundColor(Qt::white);
  view()->add(ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_video"), "无法预览此文件",
                                              "文件已损坏或格式不支持"));
}
