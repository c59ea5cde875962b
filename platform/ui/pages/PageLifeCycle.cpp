#include "platform/ui/pages/PageLifeCycle.h"

#include "base/Process.h"

namespace ui {
namespace {

struct Installed {
  std::shared_ptr<PageLifeCycle> calls = std::make_shared<PageLifeCycle>();
};

}  // namespace

void PageLifeCycle::install(std::shared_ptr<PageLifeCycle> calls) {
  base::shared<Installed>()->calls = std::move(calls);
}

PageLifeCycle& PageLifeCycle::current() {
  return *base::shared<Installed>()->calls;
}

}  // namespace ui
