#pragma once

#include "base/Simulation.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Window.h"

namespace ui::testing {

/// A phone in a simulation with one window: screens are used as a person would, and no real time
/// passes. Asking for a picture that does not exist fails the test. Drive it from the test's
/// thread; everything that touches views runs inside run().
class Phone {
 public:
  /// Alone on a machine of its own, for tests that need no other program.
  explicit Phone(uint64_t seed = 1);
  /// One program among others. `prepare` runs first in each of its processes.
  Phone(base::Simulation& machine, std::string name, base::Block prepare = {});
  ~Phone();

  void run(const std::function<void()>& block) { driver.run(block); }
  /// Makes the page inside the program and shows it in the key window.
  void show(const std::function<PagePtr()>& make);
  Window& window() { return *window_; }
  ImageHost& host() { return *host_; }
  const base::Simulation::Program& program() const { return program_; }

  /// Ends the process where it stands; no page is told. Hold no view of it any more.
  void kill();
  /// A new process with an empty window.
  void start();
  bool isRunning() const { return program_ != nullptr; }

  /// Follows the phone across restarts.
  Driver driver;

 private:
  const std::unique_ptr<base::Simulation> ownMachine_;
  base::Simulation& machine_;
  const std::string name_ = "phone";
  const base::Block prepare_;
  base::Simulation::Program program_;
  // Owned by the process, so that they die with it.
  ImageHost* host_ = nullptr;
  Window* window_ = nullptr;
};

}  // namespace ui::testing
