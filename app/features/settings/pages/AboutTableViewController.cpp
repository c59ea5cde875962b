#include "app/features/settings/pages/AboutTableViewController.h"

#include "app/common/device/CloudDeviceManager.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

void AboutTableViewController::viewDidLoad() {
  setTitle("关于Zelvar");
  view()->setBackgroundColor(colors::settingsPage);
  const auto addLabel = [this](const QString& text, const QFont& font, const QColor& color) {
    return view()->add(std::make_shared<ui::Label>(text, font, color));
  };
  icon_ = view()->add(std::make_shared<ui::ImageView>(ui::Image::named("AppLaunch")));
  nameLabel_ = addLabel("Zelvar", ui::mediumFont(22), ui::Theme::text);
  versionLabel_ =
      addLabel('v' + CloudDeviceManager::appDisplayVersion(), ui::systemFont(14), colors::faint);
  copyrightLabel_ = addLabel("Copyright © Zelvar", ui::systemFont(12), colors::faint);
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
