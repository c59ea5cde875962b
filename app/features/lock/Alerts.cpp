#include "app/features/lock/Alerts.h"

#include "platform/ui/pages/Alert.h"

namespace lock {

void showAlert(ui::ViewController& over, const QString& text, std::function<void()> then) {
  const auto alert = ui::Alert::make(text);
  alert->addCancel("确定", std::move(then));
  alert->show(&over);
}

void showFinalAlert(ui::ViewController& over, const QString& text, std::function<void()> then) {
  const auto alert = ui::Alert::make(text);
  alert->addCancel("确定");
  alert->setGone([then = std::move(then)](int) { then(); });
  alert->show(&over);
}

}  // namespace lock
