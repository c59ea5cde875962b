#include "sdk/runtime/net/Network.h"

#include "base/Process.h"
#include "sdk/runtime/net/MachineNetwork.h"

namespace runtime {
namespace {

/// The network that a program was told to use.
struct Chosen {
  std::shared_ptr<Network> network = std::make_shared<MachineNetwork>();
};

}  // namespace

Network& Network::current() {
  return *base::shared<Chosen>()->network;
}

void Network::use(std::shared_ptr<Network> network) {
  base::shared<Chosen>()->network =
      network ? std::move(network) : std::make_shared<MachineNetwork>();
}

}  // namespace runtime
