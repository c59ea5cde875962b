#include "app/features/preview/Viewers.h"

#include "app/features/preview/ZVPreviewFileInfoDetailViewController.h"
#include "app/features/preview/ZVPreviewImageViewController.h"
#include "app/features/preview/ZVPreviewUnsupportedFileViewController.h"
#include "app/features/preview/archive/ZVPreviewCompressFileViewController.h"
#include "app/features/preview/media/ZVCloudVideoViewController.h"
#include "app/features/preview/media/ZVPreviewAudioPlayerViewController.h"
#include "app/features/preview/office/ZVPreviewDocumentFileViewController.h"
#include "app/features/preview/pdf/ZVPreviewPDFFileViewController.h"
#include "app/features/preview/text/ZVPreviewTextFileViewController.h"
#include "app/routes/FileInfo.h"
#include "app/routes/Routes.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/picker/ZVPreviewAssetImageViewController.h"

namespace preview {
namespace {

/// The first viewer that takes an item shows it.
void commonInit() {
  ZVContainerViewController::registDefaultAbilityList({
      PreviewAbility::of<ZVPreviewImageViewController>(),
      PreviewAbility::of<ZVPreviewAssetImageViewController>(),
      PreviewAbility::of<ZVPreviewCompressFileViewController>(),
      PreviewAbility::of<ZVPreviewPDFFileViewController>(),
      PreviewAbility::of<ZVPreviewTextFileViewController>(),
      PreviewAbility::of<ZVPreviewAudioPlayerViewController>(),
      PreviewAbility::of<ZVCloudVideoViewController>(),
      PreviewAbility::of<ZVPreviewUnsupportedFileViewController>(),
      PreviewAbility::of<ZVPreviewDocumentFileViewController>(),
      PreviewAbility::of<ZVPreviewBaseFileViewController>(),
  });
}

void openFileInfo(ui::ViewController& from, const route::FileInfo& route) {
  if (ui::NavigationController* navigation = from.navigationController()) {
    navigation->push(std::make_shared<ZVPreviewFileInfoDetailViewController>(route.file), true);
  }
}

}  // namespace

void start() {
  commonInit();
  routes::add<route::FileInfo>(openFileInfo);
}

}  // namespace preview
