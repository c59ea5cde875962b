#include "app/shared/pager/testing/PicturePage.h"

#include "app/common/items/CloudItems.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "sdk/cloud/model/ZelvarSDKModel.h"

namespace app::testing {

void PicturePage::install() {
  ZVContainerViewController::registDefaultAbilityList(
      {PreviewAbility::of<PicturePage>(), PreviewAbility::of<ZVPreviewBaseViewController>()});
}

bool PicturePage::canPreviewItem(const ListItem& item) {
  const auto file = item.as<ZelvarFile>();
  return file && isImageFile(*file);
}

void PicturePage::viewDidLoad() {
  picture->setFrame(view()->bounds());
  picture->setResizing(ui::kFills);
  view()->add(picture);
}

void PicturePage::setPreviewItem(const ListItem& item) {
  ZVPreviewBaseViewController::setPreviewItem(item);
  const auto file = item.as<ZelvarFile>();
  setTitle(file ? file->name() : QString());
  picture->setFile(file);
}

void PicturePage::willShowInContainerViewController(ZVContainerViewController& container,
                                                    ui::TapGesture& tap) {
  tap.waitFor(picture->doubleTap());
  picture->setVerticalPopPan(container.transitionAnimationDownGesture());
}

}  // namespace app::testing
