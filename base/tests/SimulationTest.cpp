#include "base/Simulation.h"

#include <gtest/gtest.h>

#include <ctime>

#include "base/Wait.h"

namespace base {
namespace {

/// A counter that reads, lets others run, then writes: the classic lost update.
struct Account {
  int balance = 0;
};

/// Three queues pay in, each with a pause between reading and writing. True when money was lost.
bool losesMoney(uint64_t seed) {
  Simulation machine(seed);
  const auto program = machine.start("bank");
  int paid = 0;
  int balance = 0;
  machine.call(program, [&] {
    for (const char* name : {"a", "b", "c"}) {
      const ExecutorPtr queue = makeExecutor(name);
      queue->postAfter(Millis(random().below(3)), [&, queue] {
        const int read = shared<Account>()->balance;
        queue->post([&, read] {
          shared<Account>()->balance = read + 1;
          ++paid;
        });
      });
    }
    wait([&] { return paid == 3; });
    balance = shared<Account>()->balance;
  });
  return balance != 3;
}

TEST(Simulation, FindsAPlantedRaceAndTheSameSeedFindsItAgain) {
  std::vector<uint64_t> bad;
  for (uint64_t seed = 0; seed < 200; ++seed) {
    if (losesMoney(seed)) bad.push_back(seed);
  }
  EXPECT_GT(bad.size(), 10u);
  EXPECT_LT(bad.size(), 200u);
  for (const uint64_t seed : bad) EXPECT_TRUE(losesMoney(seed)) << seed;
}

TEST(Simulation, RunsThousandsOfSeedsInSeconds) {
  // Processor time, of which a busy machine and the thread sanitizer take several times as much.
  const std::clock_t begin = std::clock();
  for (uint64_t seed = 0; seed < 2'000; ++seed) losesMoney(seed);
  EXPECT_LT((std::clock() - begin) / CLOCKS_PER_SEC, 60);
}

TEST(Simulation, JumpsThroughAWeekAndWaitsNestInAnyOrder) {
  Simulation machine(7);
  const auto program = machine.start("week");
  std::string order;
  machine.call(program, [&] {
    Signal early;
    Signal late;
    makeExecutor("one")->post([&, late] {
      late.wait();
      order += '2';
    });
    makeExecutor("two")->post([&, early] {
      early.wait();
      order += '1';
    });
    const ExecutorPtr timer = makeExecutor("timer");
    timer->postAfter(std::chrono::hours(1), [early] { early.raise(); });
    timer->postAfter(std::chrono::hours(24 * 7), [late] { late.raise(); });
    EXPECT_FALSE(wait([] { return false; }, std::chrono::hours(24 * 8)));
    EXPECT_EQ(clock().monotonicMs(), int64_t{8} * 24 * 3600 * 1000);
  });
  EXPECT_EQ(order, "12");
}

TEST(Simulation, ReportsADeadlock) {
  Simulation machine(1);
  const auto program = machine.start("stuck");
  machine.post(program, [] { makeExecutor("lonely")->post([] { Signal().wait(); }); });
  try {
    machine.run();
    FAIL() << "nobody noticed";
  } catch (const std::logic_error& error) {
    EXPECT_NE(std::string(error.what()).find("lonely"), std::string::npos);
  }
}

TEST(Simulation, KillEndsOneProgramWhereItStands) {
  struct Witness {
    ~Witness() {
      if (gone) ++*gone;
    }
    int* gone = nullptr;
  };
  int gone = 0;
  int after = 0;
  Simulation machine(3);
  const auto phone = machine.start("phone");
  const auto other = machine.start("other");
  machine.call(phone, [&] {
    shared<Witness>()->gone = &gone;
    makeExecutor("waiting")->post([&] {
      Witness held{&gone};
      Signal().wait();
      ++after;
    });
    postToMain([&after, held = std::make_shared<Witness>(&gone)] {
      pause(1s);
      ++after;
    });
  });
  machine.runFor(10ms);
  int alive = 0;
  machine.post(other, [&] { mainExecutor()->postAfter(5s, [&] { ++alive; }); });
  machine.kill(phone);
  EXPECT_EQ(gone, 3);
  machine.run();
  EXPECT_EQ(after, 0);
  EXPECT_EQ(alive, 1);

  const auto again = machine.start("phone");
  machine.call(again, [] { EXPECT_EQ(shared<Witness>()->gone, nullptr) << "starts afresh"; });
}

TEST(Simulation, AKillUnwindsThroughADestructorThatWaits) {
  struct Flusher {
    ~Flusher() {
      runAndWait(worker, [this] { steps += "written "; });
      steps += "gone";
    }
    ExecutorPtr worker;
    std::string& steps;
  };
  std::string steps;
  Simulation machine(3);
  const auto phone = machine.start("phone");
  machine.post(phone, [&] {
    const Flusher flusher{makeExecutor("worker"), steps};
    pause(1s);
  });
  machine.runFor(10ms);
  machine.kill(phone);
  EXPECT_EQ(steps, "gone");
}

}  // namespace
}  // namespace base
