#include <gtest/gtest.h>

#include "sdk/link/session/testing/LinkMachine.h"

namespace {

using namespace std::chrono_literals;

TEST(Link, SignsInAndAnswersABusinessRequest) {
  LinkMachine machine;
  const auto login = machine.signIn();
  EXPECT_TRUE(machine.runUntil([&] { return login->successes > 0; }, 10s));
  const auto answer = machine.ask("hello");
  EXPECT_TRUE(machine.runUntil([&] { return answer->ends() > 0; }, 10s));
  EXPECT_EQ(answer->data, "hello");
  EXPECT_EQ(machine.current(), "10.0.0.1 Tcp");
}

}  // namespace
