#include "platform/ui/testing/Phone.h"

#include "platform/ui/pages/ViewController.h"

namespace ui::testing {

Phone::Phone(uint64_t seed)
    : machine_(seed), program_(machine_.start("phone")), driver(machine_, program_) {
  run([this] {
    host_ = std::make_shared<ImageHost>();
    window_ = std::make_shared<Window>();
    window_->makeKeyAndVisible();
  });
}

Phone::~Phone() {
  run([this] {
    window_->setHidden(true);
    window_->setRootController(nullptr);
    window_.reset();
    host_.reset();
  });
}

void Phone::show(const std::function<PagePtr()>& make) {
  run([&] { window_->setRootController(make()); });
  driver.settle();
}

}  // namespace ui::testing
