#include "app/services/tasks/CellularQuestion.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "base/Process.h"
#include "platform/ui/pages/Alert.h"

namespace {

struct CellularQuestion {
  std::weak_ptr<ui::Alert> alert;
  std::vector<std::function<void()>> agreed;
  bool isAgreed = false;  // while they run
};

}  // namespace

void askForCellular(const std::function<void()>& agreed, ui::ViewController* page) {
  const auto& question = base::shared<CellularQuestion>();
  if (question->isAgreed) return agreed();
  const auto open = question->alert.lock();
  if (open && open->isOpen()) return question->agreed.push_back(agreed);
  question->agreed = {agreed};
  const auto alert = ui::Alert::make({}, CloudNetworkUtils::noWifiWarningDescription());
  alert->addCancel("取消");
  alert->addButton("继续", ui::AlertButton::normal, [question] {
    question->isAgreed = true;
    for (const auto& each : std::exchange(question->agreed, {})) each();
    question->isAgreed = false;
  });
  alert->show(page);
  question->alert = alert;
}
