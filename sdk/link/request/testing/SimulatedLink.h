#pragma once

#include <gtest/gtest.h>

#include <memory>

#include "base/Simulation.h"
#include "base/testing/QuietLog.h"
#include "sdk/link/request/testing/TestLink.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/testing/SimulatedNetwork.h"

/// A link in a simulated phone: its steps run on the SDK task, and time passes only when a test
/// says so.
class SimulatedLink {
 public:
  explicit SimulatedLink(uint64_t seed = 1) : machine(seed), phone(machine.start("phone")) {
    machine.call(phone, [this] {
      network_->join();
      link_ = std::make_unique<TestLink>();
    });
  }
  ~SimulatedLink() {
    machine.call(phone, [this] { link_.reset(); });
  }

  TestLink& operator*() { return *link_; }
  TestLink* operator->() { return link_.get(); }

  void onTask(const std::function<void()>& step) {
    machine.call(phone,
                 [&] { CXPTaskBase::RunAndWait(link_->context.task, link_->context.task, step); });
  }
  void pass(base::Millis time) { machine.runFor(time); }

  base::Simulation machine;
  const base::Simulation::Program phone;

 private:
  const std::shared_ptr<runtime::SimulatedNetwork> network_ = runtime::SimulatedNetwork::make();
  std::unique_ptr<TestLink> link_;
};
