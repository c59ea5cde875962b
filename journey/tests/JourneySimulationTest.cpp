#include <gtest/gtest.h>

#include "base/Executor.h"
#include "base/Files.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "base/testing/Seeds.h"
#include "journey/Folders.h"
#include "service/account/CloudCaller.h"
#include "service/simulated/SimulatedHome.h"

namespace journey {
namespace {

using namespace std::chrono_literals;
using service::SimulatedHome;
namespace fs = std::filesystem;

/// One machine with a phone that travels while everything around it fails.
class World {
 public:
  explicit World(uint64_t seed) : machine(seed) {
    for (const char* const day : {"one", "two"}) {
      for (uint64_t file = machine.random().below(4); file > 0; --file) {
        EXPECT_TRUE(base::replaceFile(folder / "trip" / day / (std::to_string(file) + ".jpg"),
                                      machine.random().bytes(machine.random().below(3000)),
                                      base::Durable::process));
      }
    }
    EXPECT_TRUE(base::replaceFile(folder / "trip" / "empty.txt", "", base::Durable::process));
    // Several blocks, so that channels and half-done uploads are part of it.
    EXPECT_TRUE(base::replaceFile(folder / "trip" / "film.mp4", machine.random().bytes(1'300'000),
                                  base::Durable::process));
  }

  void startPhone() {
    phone = machine.start("phone");
    machine.post(phone, [this] {
      network->join();
      UploadTransport::setShared(home.uploads(10));
      platform::HttpClient::setSharedTransport(home.downloads(10));
      // The main queue has to stay free for those who answer there.
      base::globalExecutor()->post([this] { travel(); });
    });
  }

  void travel() {
    Phone traveller(SimulatedHome::deployment(), folder / "phone");
    const auto account = traveller.signIn([this] { return home.authorise(); });
    const Progress nobody = [](const std::string&, int64_t, bool) {};
    const QByteArray sent = sendFolder(traveller, folder / "trip", account->mainkey(), nobody);
    fetchFolder(traveller, sent, folder / "back", nobody);
    hasArrived = true;
  }

  void disturb() {
    switch (machine.random().below(4)) {
      case 0:
        machine.kill(phone);
        machine.runFor(base::Millis(machine.random().below(2000)));
        return startPhone();
      case 1:
        home.kill();
        machine.runFor(base::Millis(machine.random().below(20'000)));
        return home.start();
      case 2:
        return network->cut();
      default:
        network->setConditions({runtime::SimulatedNetwork::Answer::silent, 20ms});
        machine.runFor(base::Millis(machine.random().below(60'000)));
        network->setConditions({runtime::SimulatedNetwork::Answer::accept, 20ms});
    }
  }

  /// All that lies in the root, as the cloud itself tells it.
  size_t entriesInRoot() {
    size_t count = 0;
    const auto asker = machine.start("asker");
    machine.call(asker, [&] {
      service::CloudCaller caller(home.cloud(), SimulatedHome::kUser);
      zelvar::DiskDirFileInfoListMsgReq request;
      request.set_dirkey(caller.root());
      request.set_load_type(1);
      const auto reply = caller.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request);
      count = static_cast<size_t>(reply.dirs_size() + reply.files_size());
    });
    return count;
  }

  const base::testing::TempFolder folder;
  base::Simulation machine;
  const std::shared_ptr<runtime::SimulatedNetwork> network = runtime::SimulatedNetwork::make();
  SimulatedHome home{machine, network};
  base::Simulation::Program phone;
  bool hasArrived = false;
};

TEST(JourneySimulation, NothingIsLostAndNothingDoubledWhateverFails) {
  // Broken connections are what this is about; nobody has to read of each.
  base::setLogHook([](const base::LogLine&) {});
  base::testing::forSeeds(25, [](uint64_t seed) {
    World world(seed);
    world.startPhone();
    for (uint64_t faults = world.machine.random().below(6); faults > 0; --faults) {
      world.machine.runFor(base::Millis(world.machine.random().below(3000)));
      world.disturb();
    }
    ASSERT_TRUE(world.machine.runUntil([&] { return world.hasArrived; }, 2h));
    EXPECT_EQ(contentsOf(world.folder / "trip"), contentsOf(world.folder / "back"));
    EXPECT_EQ(world.entriesInRoot(), 1u);
    world.machine.kill(world.phone);
  });
}

}  // namespace
}  // namespace journey
