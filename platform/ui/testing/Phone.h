#pragma once

#include "base/Simulation.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Window.h"

namespace ui::testing {

/// A phone in a simulation with one window: screens are made and used as a person would, and no
/// real time passes. Everything that touches views runs inside run().
class Phone {
 public:
  explicit Phone(uint64_t seed = 1);
  ~Phone();

  void run(const std::function<void()>& block) { driver.run(block); }
  /// Makes the page inside the program and shows it in the key window.
  void show(const std::function<PagePtr()>& make);
  Window& window() { return *window_; }
  ImageHost& host() { return *host_; }

 private:
  base::Simulation machine_;
  base::Simulation::Program program_;
  std::shared_ptr<ImageHost> host_;
  std::shared_ptr<Window> window_;

 public:
  const Driver driver;
};

}  // namespace ui::testing
