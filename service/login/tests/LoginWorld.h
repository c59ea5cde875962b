#pragma once

#include <gtest/gtest.h>

#include "base/testing/QuietLog.h"
#include "sdk/login/engine/testing/EnginePhone.h"
#include "service/login/LoginServer.h"
#include "service/simulated/SimulatedHome.h"

namespace service::testing {

using namespace std::chrono_literals;

constexpr uint32_t kUser = SimulatedHome::kUser;
constexpr uint32_t kAppid = EnginePhone::kAppid;
static_assert(kUser == EnginePhone::kUin);

/// A simulated machine with the cloud at home on it.
struct World {
  explicit World(uint64_t seed = 1) : machine(seed) {}
  void lockAccount() {
    change([](LoginAccount& account) { account.isLocked = true; });
  }
  void change(const std::function<void(LoginAccount&)>& edit) {
    LoginAccount account = home.login().account(kUser).value();
    edit(account);
    home.login().updateAccount(account);
  }

  base::testing::QuietLog quiet;
  base::Simulation machine;
  std::shared_ptr<runtime::SimulatedNetwork> network = runtime::SimulatedNetwork::make();
  SimulatedHome home{machine, network};
};

/// A phone that knows that cloud.
class Phone : public EnginePhone {
 public:
  explicit Phone(World& world, base::Deployment settings = SimulatedHome::deployment())
      : EnginePhone(world.machine, world.network, std::move(settings),
                    [&world] { return world.home.downloads(0); }),
        password_(world.home.password()) {}

  using EnginePhone::logIn;
  std::string logIn() { return logIn(password_); }

 private:
  const QString password_;
};

}  // namespace service::testing
