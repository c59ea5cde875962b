#include "app/shell/MissingScreens.h"

#include "app/account/ZVLoginManager.h"
#include "app/routes/Clipboard.h"
#include "app/routes/Photos.h"
#include "app/routes/PlaceEditor.h"
#include "app/routes/Routes.h"
#include "app/routes/Search.h"
#include "app/routes/Security.h"
#include "app/routes/SeparatePassword.h"
#include "app/views/ZVMessageTip.h"

namespace shell {
namespace {

template <class Route>
void answer(const QString& feature, void (*giveUp)() = nullptr) {
  if (routes::has<Route>()) return;
  routes::add<Route>([=](ui::ViewController&, const Route&) {
    if (giveUp) giveUp();
    ZVMessageTip::tip("此版本还没有" + feature);
  });
}

}  // namespace

void answerRoutesWithoutScreen() {
  answer<route::Clipboard>("剪贴板");
  answer<route::Photos>("照片页面");
  answer<route::PlaceEditor>("地点编辑");
  answer<route::Search>("搜索");
  answer<route::Security>("安全与隐私");
  answer<route::SeparatePassword>("独立密码登录",
                                  [] { ZVLoginManager::sharedInstance()->cancelLogin(); });
}

}  // namespace shell
