#include "app/features/settings/pages/AboutTableViewController.h"

#include "app/common/device/CloudDeviceManager.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

void AboutTableViewController::viewDidLoad() {
  setTitle("关于Zelvar");
  view()->setBackgroundColor(ui::rgb(0xF7F7F7));
  const auto addLabel = [this](const QString& text, const QFont& font, uint32_t color) {
    return view()->add(std::make_shared<ui::Label>(text, font, ui::rgb(color)));
  };
  icon_ = view()->add(std::make_shared<ui::ImageView>(ui::Image::named("AppLaunch")));
  nameLabel_ = addLabel("Zelvar", ui::mediumFont(22), 0x22272F);
  versionLabel_ =
      addLabel('v' + CloudDeviceManager::appDisplayVersion(), ui::systemFont(14), 0xB7BFCB);
  copyrightLabel_ = addLabel("Copyright © Zelvar", ui::systemFont(12), 0xB7BFCB);
  for (const ui::ViewPtr& child : view()->children()) child->sizeToFit();
}

void AboutTableViewController::viewDidLayoutSubviews() {
  const QRectF area = view()->bounds().marginsRemoved(barInsets());
  const double x = area.center().x();
  icon_->setCenter({x, area.top() + 120});
  nameLabel_->setCenter({x, area.top() + 190});
  versionLabel_->setCenter({x, area.top() + 220});
  copyrightLabel_->setCenter({x, area.bottom() - 30});
}
