#pragma once

#include <memory>
#include <string>

#include "base/Simulation.h"
#include "base/testing/QuietLog.h"
#include "sdk/link/session/testing/AccessNetwork.h"
#include "sdk/link/session/testing/WholeLink.h"

/// A phone and four access servers on one simulated network. Drive it from the test's own thread.
class LinkMachine {
 public:
  /// The domain is where clients look first; "access.home" is the name of 10.0.0.1.
  explicit LinkMachine(uint64_t seed = 1, const std::string& domain = "10.0.0.1");
  ~LinkMachine();

  /// The phone's program, on what it has stored before.
  void start();
  /// In good order; kill() ends it where it stands.
  void stop();
  void kill();

  std::shared_ptr<LoginOutcome> signIn();
  /// The server sends the data back.
  std::shared_ptr<TransferRecorder> ask(const std::string& data,
                                        base::Millis timeout = std::chrono::seconds(30));
  void onTask(const std::function<void(WholeLink&)>& step);
  /// On the phone's main thread, beside the SDK task.
  void onMain(const std::function<void(WholeLink&)>& step);
  /// Changes what the servers do.
  void onCloud(const std::function<void(AccessNetwork&)>& step);
  void setNetwork(const std::string& status, const std::string& apn, const std::string& bssid = "");
  bool runUntil(const std::function<bool()>& condition, base::Millis limit) {
    return machine.runUntil(condition, limit);
  }
  void pass(base::Millis time) { machine.runFor(time); }
  bool isAvailable() const { return link && link->sessions->isAvaliable(); }
  /// The address and protocol of the current session, such as "10.0.0.1 Tcp"; empty without one.
  std::string current();

  const base::testing::QuietLog quiet;
  base::testing::TempFolder folder;
  base::Simulation machine;
  const std::shared_ptr<runtime::SimulatedNetwork> network = runtime::SimulatedNetwork::make();
  std::unique_ptr<AccessNetwork> servers;
  base::Deployment deployment;
  const std::shared_ptr<TestPhone> phone = std::make_shared<TestPhone>();
  std::unique_ptr<WholeLink> link;

 private:
  const base::Simulation::Program cloud_ = machine.start("cloud");
  base::Simulation::Program device_;
};
