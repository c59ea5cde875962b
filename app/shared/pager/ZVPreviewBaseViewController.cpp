#include "app/shared/pager/ZVPreviewBaseViewController.h"

#include "app/common/text/CloudDateFormatUtils.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/model/ZelvarSDKModel.h"

ZVPreviewBaseViewController::AttributedText ZVPreviewBaseViewController::attributeTitle(
    int64_t unixSeconds) {
  const auto time = static_cast<double>(unixSeconds);
  return {{CloudDateFormatUtils::fullyFormatedChineseYearDate(time) + '\n', ui::systemFont(14),
           Qt::black},
          {CloudDateFormatUtils::formatedHourAndMinute(time), ui::systemFont(10), Qt::black}};
}

ui::ViewPtr ZVPreviewBaseViewController::makeView() {
  const ui::ViewPtr view = ZVTransitionViewController::makeView();
  view->setBackgroundColor(Qt::transparent);
  return view;
}

void ZVPreviewBaseViewController::setPreviewItem(const ListItem& item) {
  previewItem_ = item;
  const auto file = item.as<ZelvarFile>();
  showEmptyView(file && static_cast<int>(file->type()) == 0);
}

void ZVPreviewBaseViewController::showEmptyView(bool shows) {
  if (shows == showsEmptyView()) return;
  if (shows) {
    emptyView_ = view()->add(
        ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_photo"), "无法预览此文件", {}));
    emptyView_->setFrame(view()->bounds());
    emptyView_->setResizing(ui::kFills);
  } else {
    std::exchange(emptyView_, nullptr)->removeFromParent();
  }
  barsChanged();
}

ZVContainerViewController* ZVPreviewBaseViewController::container() const {
  return dynamic_cast<ZVContainerViewController*>(parent());
}

void ZVPreviewBaseViewController::setTitle(const QString& title) {
  ZVTransitionViewController::setTitle(title);
  barsChanged();
}

void ZVPreviewBaseViewController::setAttributedTitle(AttributedText title) {
  attributedTitle_ = std::move(title);
  barsChanged();
}

void ZVPreviewBaseViewController::setRightBarButtonItems(ui::BarItems items) {
  rightBarButtonItems_ = std::move(items);
  barsChanged();
}

void ZVPreviewBaseViewController::setToolbarItems(ui::BarItems items) {
  toolbarItems_ = std::move(items);
  barsChanged();
}

void ZVPreviewBaseViewController::setHidesBottomToolBar(bool hides) {
  hidesBottomToolBar_ = hides;
  barsChanged();
}

void ZVPreviewBaseViewController::barsChanged() {
  ZVContainerViewController* owner = container();
  if (owner && owner->currentPreviewViewController() == this) owner->reloadBars();
}
