#include "app/shared/views/Autorotate.h"

#include "app/common/device/DeviceEx.h"
#include "platform/ui/pages/NavigationController.h"

namespace views {

namespace {

/// Null when the device's rule holds.
const RotatingPage* decider(const ui::ViewController* page) {
  if (const auto* own = dynamic_cast<const RotatingPage*>(page)) return own;
  const auto* stack = dynamic_cast<const ui::NavigationController*>(page);
  return stack && !device::isIPad() ? decider(stack->topPage()) : nullptr;
}

}  // namespace

bool shouldAutorotate(const ui::ViewController& page) {
  const RotatingPage* const own = decider(&page);
  return own ? own->shouldAutorotate() : device::isIPad();
}

unsigned supportedInterfaceOrientations(const ui::ViewController& page) {
  if (const RotatingPage* const own = decider(&page)) return own->supportedInterfaceOrientations();
  return device::isIPad() ? kOrientationsAll : kOrientationPortrait;
}

}  // namespace views
