#include "app/shell/splash/LaunchPage.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Pictures.h"

void LaunchPage::viewDidLoad() {
  view()->setBackgroundColor(Qt::white);
  const double width = view()->width();
  const double middle = view()->height() * 0.4;

  const auto picture = view()->add(std::make_shared<ui::ImageView>(ui::namedPicture("AppLaunch")));
  picture->setCenter({width / 2, middle});

  const auto addText = [&](const QString& text, const QFont& font, double top) {
    const auto label = view()->add(std::make_shared<ui::Label>(text, font, colors::caption));
    label->setAlignment(Qt::AlignCenter);
    label->setLines(0);
    label->setFrame({30, top, width - 60, label->sizeThatFits({width - 60, 0}).height()});
  };
  addText("Zelvar", ui::mediumFont(22), middle + 52);
  if (!notice_.isEmpty()) addText(notice_, ui::systemFont(15), middle + 110);
}

void LaunchPage::viewWillAppear(bool animated) {
  if (auto* stack = navigationController()) stack->setBarHidden(true, animated);
}

void LaunchPage::viewWillDisappear(bool animated) {
  if (auto* stack = navigationController()) stack->setBarHidden(false, animated);
}
