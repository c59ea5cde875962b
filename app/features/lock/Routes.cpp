#include "app/features/lock/Routes.h"

#include "app/features/lock/SecuritySettingTableViewController.h"
#include "app/features/lock/password/LoginSeparatePasswordViewController.h"
#include "app/routes/Routes.h"
#include "app/routes/Security.h"
#include "app/routes/SeparatePassword.h"
#include "platform/ui/pages/NavigationController.h"

namespace lock {

void addRoutes() {
  routes::add<route::Security>([](ui::ViewController& from, const route::Security&) {
    from.navigationController()->push(std::make_shared<SecuritySettingTableViewController>(), true);
  });
  routes::add<route::SeparatePassword>([](ui::ViewController& from, const auto& route) {
    // An animated push would be dropped while the last page is still sliding in.
    from.navigationController()->push(
        std::make_shared<LoginSeparatePasswordViewController>(route.completion),
        !from.isAnimating());
  });
}

}  // namespace lock
