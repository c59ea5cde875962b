#include "app/features/login/LoginGabbloWarningViewController.h"

#include "app/features/login/LoginControls.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Fonts.h"

using namespace login;

LoginGabbloWarningViewController::LoginGabbloWarningViewController()
    : LoginPage("绑定KX号", Qt::white) {}

void LoginGabbloWarningViewController::viewDidLoad() {
  navigationItem()->setRightItem(
      ui::BarItem::text("关闭", weakly([this](ui::BarItem&) { closeAction(); })));

  const auto icon = view()->add(pictureView("gabblo_warn_img.png"));
  ui::Pin(icon).top(90).centerX();
  const auto title = view()->add(centeredLabel("使用Gabblo登录，需要您在Gabblo里绑定KX号",
                                               ui::systemFont(15), colors::formText));
  acrossPage(title).below(icon.get(), 28).height(24);
  const auto detail = view()->add(
      centeredLabel("打开Gabblo>我>设置>帐号与安全>KX号", ui::systemFont(15), colors::button));
  acrossPage(detail).below(title.get(), 8).height(24);
}

void LoginGabbloWarningViewController::closeAction() {
  if (const auto target = delegate.lock()) target->loginGabbloWarningViewControllerDidClose(*this);
}
