#include "app/shell/MissingScreens.h"

#include "app/routes/Photos.h"
#include "app/routes/PlaceEditor.h"
#include "app/routes/Routes.h"
#include "app/views/ZVMessageTip.h"

namespace shell {
namespace {

template <class Route>
void answer(const QString& feature) {
  if (routes::has<Route>()) return;
  routes::add<Route>(
      [=](ui::ViewController&, const Route&) { ZVMessageTip::tip("此版本还没有" + feature); });
}

}  // namespace

void answerRoutesWithoutScreen() {
  answer<route::Photos>("照片页面");
  answer<route::PlaceEditor>("地点编辑");
}

}  // namespace shell
