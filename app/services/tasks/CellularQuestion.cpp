#include "app/services/tasks/CellularQuestion.h"

#include <list>

#include "app/common/device/CloudNetworkUtils.h"
#include "base/Process.h"
#include "platform/ui/pages/Alert.h"

namespace {

/// A list, because it may grow while they run.
using Askers = std::list<std::function<void()>>;

struct CellularQuestion {
  /// Owned by the alert's button, so there until the answer has been given.
  std::weak_ptr<Askers> askers;
};

}  // namespace

void askForCellular(const std::function<void()>& agreed, ui::ViewController* page) {
  const auto& question = base::shared<CellularQuestion>();
  if (const auto askers = question->askers.lock()) return askers->push_back(agreed);
  const auto askers = std::make_shared<Askers>(1, agreed);
  question->askers = askers;
  const auto alert = ui::Alert::make({}, CloudNetworkUtils::noWifiWarningDescription());
  alert->addCancel("取消");
  alert->addButton("继续", ui::AlertButton::normal, [askers] {
    for (const auto& agreed : *askers) agreed();
  });
  alert->show(page);
}
