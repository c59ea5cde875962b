#include "platform/ui/testing/Phone.h"

#include <gtest/gtest.h>

#include "platform/ui/view/Pictures.h"

namespace ui::testing {
namespace {

struct Display {
  ImageHost host;
  const std::shared_ptr<Window> window = std::make_shared<Window>();
};

}  // namespace

Phone::Phone(uint64_t seed)
    : ownMachine_(std::make_unique<base::Simulation>(seed)), machine_(*ownMachine_) {
  start();
}

Phone::Phone(base::Simulation& machine, std::string name, base::Block prepare)
    : machine_(machine), name_(std::move(name)), prepare_(std::move(prepare)) {
  start();
}

Phone::~Phone() {
  if (!isRunning()) return;
  run([this] {
    window_->setHidden(true);
    window_->setRootController(nullptr);
  });
  kill();
}

void Phone::start() {
  program_ = machine_.start(name_);
  driver = Driver(machine_, program_);
  run([this] {
    if (prepare_) prepare_();
    Display& display = *base::shared<Display>();
    host_ = &display.host;
    window_ = display.window.get();
    window_->makeKeyAndVisible();
  });
}

void Phone::kill() {
  if (!isRunning()) return;
  run([] { EXPECT_EQ(takeUnknownPictures().join(' ').toStdString(), "") << "unknown pictures"; });
  machine_.kill(std::exchange(program_, nullptr));
  host_ = nullptr;
  window_ = nullptr;
}

void Phone::show(const std::function<PagePtr()>& make) {
  run([&] { window_->setRootController(make()); });
  driver.settle();
}

}  // namespace ui::testing
