#include <gtest/gtest.h>

#include "base/testing/Seeds.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelHeartbeats.h"
#include "sdk/link/request/QelPushManager.h"
#include "sdk/link/session/QelHorseRaceManager.h"
#include "sdk/link/session/testing/LinkMachine.h"

namespace {

using namespace std::chrono_literals;
using Conditions = runtime::SimulatedNetwork::Conditions;
using Answer = runtime::SimulatedNetwork::Answer;
using Kind = service::AccessFault::Kind;

/// An hour in which everything goes wrong that networks, servers and phones can do, drawn from a
/// seed, while the application keeps asking.
class Storm {
 public:
  explicit Storm(uint64_t seed) : machine_(seed, seed % 2 ? "access.home" : "10.0.0.1") {}

  void run() {
    const auto login = machine_.signIn();
    ASSERT_TRUE(machine_.runUntil([&] { return login->successes > 0; }, 60s));
    for (int step = 0; step < 60; ++step) {
      trouble();
      ask();
      machine_.pass(base::Millis(pick(3) == 0 ? pick(120'000) : pick(3000)));
    }
    calm();
    machine_.pass(90s);
    for (const Asked& asked : asked_) {
      ASSERT_EQ(ends(*asked.outcome), 1) << asked.data;
      ASSERT_EQ(asked.outcome->received, asked.outcome->successes ? asked.data : "");
    }
    const int64_t begin = machine_.machine.clock().monotonicMs();
    for (bool answered = false; !answered;) {
      ask();
      const auto outcome = asked_.back().outcome;
      machine_.runUntil([&] { return ends(*outcome) > 0; }, 40s);
      answered = outcome->successes == 1;
      ASSERT_LT(machine_.machine.clock().monotonicMs() - begin, 300'000);
    }
    machine_.pass(5min);  // TCP is tried every three
    ASSERT_TRUE(machine_.current().ends_with("Tcp")) << machine_.current();
    const auto pushes = std::make_shared<Pushes>();
    machine_.onTask([&](WholeLink& link) { link.context.pushManager->addListener(pushes); });
    machine_.onCloud([](auto& net) { net.server().push(AccessNetwork::kUser, "note", "new"); });
    machine_.pass(1s);
    ASSERT_EQ(pushes->count, 1);
  }

 private:
  struct Asked {
    std::string data;
    std::shared_ptr<TransferRecorder> outcome;
  };
  struct Pushes final : QelPushListener {
    int count = 0;
    void pushArrived(const std::string&) override { ++count; }
  };

  uint64_t pick(uint64_t limit) { return machine_.machine.random().below(limit); }
  std::string server() { return "10.0.0." + std::to_string(1 + pick(4)); }

  void ask() {
    const std::string data = "question " + std::to_string(++questions_);
    asked_.push_back({data, machine_.ask(data)});
  }

  void trouble() {
    if (pick(20) == 0) return restart();
    switch (pick(11)) {
      case 0:
        return machine_.network->cut(server());
      case 1:
        return pick(2) ? machine_.network->cut() : machine_.network->forget();
      case 2:
      case 3: {
        constexpr Answer answers[] = {Answer::accept, Answer::refuse, Answer::silent,
                                      Answer::offline};
        return machine_.network->setConditions(server(),
                                               {answers[pick(4)], base::Millis(pick(900))});
      }
      case 4:
        return calm();
      case 5:
        return pick(2) ? machine_.setNetwork("5", "4", "wifi" + std::to_string(pick(2)))
                       : machine_.setNetwork("4", std::to_string(1 + pick(3)));
      case 6:
        return machine_.setNetwork("1", "-1");
      case 7:
        return restart();
      case 8:
        setAll({Answer::refuse, 20ms});
        return machine_.network->cut();
      case 9:
        letThrough(pick(3) ? AccessNetwork::Speaks::http : AccessNetwork::Speaks::all);
        return machine_.network->cut();
      default:
        return fault();
    }
  }

  void fault() {
    if (pick(4) == 0) {
      constexpr int codes[] = {1053, 1065, 2450};  // identify again, ticket expired, refused
      return machine_.servers->faults().add({.kind = Kind::code, .value = codes[pick(3)]});
    }
    constexpr Kind kinds[] = {Kind::late,   Kind::never,    Kind::damaged,
                              Kind::cutOff, Kind::close,    Kind::closeAfter,
                              Kind::twice,  Kind::overload, Kind::empty};
    machine_.servers->faults().add({.kind = kinds[pick(std::size(kinds))],
                                    .value = static_cast<int64_t>(pick(20'000)),
                                    .times = static_cast<int>(1 + pick(3))});
  }

  void setAll(Conditions conditions) {
    for (int i = 1; i <= 4; ++i) {
      machine_.network->setConditions("10.0.0." + std::to_string(i), conditions);
    }
  }
  void letThrough(AccessNetwork::Speaks speaks) {
    machine_.onCloud([&](AccessNetwork& servers) {
      for (int i = 1; i <= 4; ++i) servers.open("10.0.0." + std::to_string(i), speaks);
    });
  }

  void calm() {
    letThrough(AccessNetwork::Speaks::all);
    setAll({Answer::accept, 20ms});
    machine_.servers->faults().clear();
    machine_.setNetwork("5", "4", "home");
  }

  /// The application is killed; nobody hears any more what became of its requests.
  void restart() {
    machine_.kill();
    asked_.clear();
    machine_.start();
    machine_.onTask(
        [](WholeLink& link) { link.signInAgain(std::to_string(AccessNetwork::kUser)); });
  }

  LinkMachine machine_;
  std::vector<Asked> asked_;
  int questions_ = 0;
};

TEST(Storm, EveryRequestEndsOnceAndTheLinkComesBack) {
  base::testing::forSeeds(25, [](uint64_t seed) { Storm(seed).run(); });
}

}  // namespace
