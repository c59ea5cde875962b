#pragma once

#include <memory>
#include <vector>

#include "app/testing/Phone.h"
#include "service/simulated/SimulatedHome.h"

namespace service {
class CloudCaller;
}

namespace app::testing {

/// One simulated machine with the real service and any number of phones. Drive it from the test's
/// thread. Scripted faults go to `home.faults()` and `network`, and those of transfers to
/// PhoneOptions; `home.kill()` and `home.start()` restart the service.
class World {
 public:
  static constexpr uint64_t kUser = service::SimulatedHome::kUser;
  static constexpr uint64_t kOtherUser = kUser + 1;

  explicit World(uint64_t seed = 1);
  ~World();

  /// A new, running phone. The user gets an account if there is none yet.
  Phone& addPhone(PhoneOptions options = {});

  /// Talks to the service as this user, past all phones: to prepare files and to check results.
  void inCloud(const std::function<void(service::CloudCaller&)>& block, uint64_t user = kUser);
  /// A file whose content can be downloaded; gives its id. An empty parent is the user's root.
  std::string addFile(const std::string& name, const std::string& content,
                      const std::string& parent = {}, uint64_t user = kUser);
  /// Gives its key.
  std::string addFolder(const std::string& name, const std::string& parent = {},
                        uint64_t user = kUser);

  /// The service refuses the next requests of this command with the code and does nothing.
  void refuse(const std::string& command, int code = 77777, int times = 1);
  /// Takes the network away from all phones and tells them, or brings it back.
  void setOnline(bool online);
  bool isOnline() const { return isOnline_; }

  base::Simulation machine;
  const std::shared_ptr<runtime::SimulatedNetwork> network = runtime::SimulatedNetwork::make();
  service::SimulatedHome home{machine, network};

 private:
  bool isOnline_ = true;
  std::vector<std::unique_ptr<Phone>> phones_;
};

}  // namespace app::testing
