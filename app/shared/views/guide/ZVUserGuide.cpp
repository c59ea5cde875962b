#include "app/shared/views/guide/ZVUserGuide.h"

#include "app/shared/views/guide/ZVTabbarGuiderView.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"

namespace {

const QString kMarksKey = QStringLiteral("ZVUserGuideMark");

QVariantMap marks() {
  return platform::UserDefaults::standard()->value(kMarksKey).toMap();
}

void showOnce(const QString& guideId, ui::View* host, const ui::ViewPtr& guider) {
  if (!host) host = ui::Screen::main().keyWindow();
  if (!host) return;
  const auto show = [&] {
    guider->setFrame(host->bounds());
    guider->setAlpha(0);
    host->add(guider);
    ui::animate(ZVTabbarGuiderView::kFadeSeconds, [&] { guider->setAlpha(1); });
  };
  ZVUserGuide::performGuideWithBlock(show, guideId);
}

}  // namespace

bool ZVUserGuide::isGuiderExecuted(const QString& guideId) {
  return marks().value(guideId).toBool();
}

void ZVUserGuide::markGuiderExecuted(const QString& guideId) {
  QVariantMap all = marks();
  all[guideId] = true;
  platform::UserDefaults::standard()->set(kMarksKey, all);
}

bool ZVUserGuide::performGuideWithBlock(const std::function<void()>& block,
                                        const QString& guideId) {
  if (isGuiderExecuted(guideId)) return false;
  if (block) block();
  markGuiderExecuted(guideId);
  return true;
}

void ZVUserGuide::resetPresentedHelpers() {
  platform::UserDefaults::standard()->remove(kMarksKey);
}

void ZVUserGuide::showTabbarGuideAtView(ui::View* host, double focusX) {
  const auto guider = std::make_shared<ZVTabbarGuiderView>();
  guider->setFocusX(focusX);
  showOnce("_ZVTabbarGuiderViewMark", host, guider);
}

void ZVUserGuide::showNavItemGuideAtView(ui::View* host) {
  showOnce("_ZVNavItemGuiderView_3.9", host, std::make_shared<ZVNavItemGuiderView>());
}
