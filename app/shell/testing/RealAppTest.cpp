#include "app/shell/testing/RealAppTest.h"

#include "app/shell/AppDelegate.h"

namespace app::testing {

PhoneOptions realApp(PhoneOptions options, base::Block prepare) {
  options.app = [prepare = std::move(prepare)](ui::Window& window) {
    if (prepare) prepare();
    AppDelegate::launch(window);
  };
  return options;
}

}  // namespace app::testing
