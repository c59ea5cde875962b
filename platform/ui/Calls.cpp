#include "platform/ui/Calls.h"

#include "base/Process.h"

namespace ui {
namespace {

struct Installed {
  std::shared_ptr<Calls> calls = std::make_shared<Calls>();
};

}  // namespace

void Calls::install(std::shared_ptr<Calls> calls) {
  base::shared<Installed>()->calls = std::move(calls);
}

Calls& Calls::current() {
  return *base::shared<Installed>()->calls;
}

}  // namespace ui
