#include "base/testing/Seeds.h"
#include "service/login/tests/LoginWorld.h"

namespace service::testing {
namespace {

TEST(LoginFaults, WithTheFirstServerDeadTheNextIsReachedOverHttp) {
  World world;
  base::Deployment settings = SimulatedHome::deployment();
  settings.setText("login.tcp.addresses", "10.0.0.9:443,10.0.0.9:443,10.0.0.9:443");
  world.network->setConditions("10.0.0.9", {.answer = runtime::SimulatedNetwork::Answer::silent});
  Phone phone(world, settings);
  ASSERT_EQ(phone.logIn(), "success");
  EXPECT_EQ(phone.session->exchanges.back().cNetwork, 1);
  EXPECT_EQ(phone.session->exchanges.back().wTry, 1);
}

TEST(LoginFaults, ARefusedKeyExchangeIsLeftOutOfTheRepeat) {
  World world;
  Phone phone(world);
  world.home.loginFaults().add({LoginFault::code, 180});
  ASSERT_EQ(phone.logIn(), "failed 256");
  EXPECT_EQ(phone.logIn(), "success");
}

TEST(LoginFaults, ANoticeExplainsAFailureOnlyIfTheServiceHasSignedIt) {
  World world;
  world.home.login().setNotice({"Closed", "Back at noon"});
  Phone phone(world);
  EXPECT_EQ(phone.logIn("wrong"), "failed 257");
  EXPECT_EQ(phone.session->error.sErrorTitle + phone.session->error.sErrorMsg,
            "ClosedBack at noon");

  base::Deployment settings = SimulatedHome::deployment();
  settings.setBytes("login.notice.key", *platform::RsaKey::generate(1024)->publicPem());
  EXPECT_EQ(Phone(world, settings).logIn("wrong"), "failed 16");
}

void strike(World& world) {
  using Answer = runtime::SimulatedNetwork::Answer;
  base::RandomSource& chance = world.machine.random();
  switch (chance.below(6)) {
    case 0:
      return world.network->cut();
    case 1:
      return world.network->forget();
    case 2:
      return world.network->setConditions({.answer = static_cast<Answer>(chance.below(4))});
    case 3:
      world.home.kill();
      world.machine.runFor(base::Millis(chance.below(300)));
      return world.home.start();
    default:
      return world.home.loginFaults().add({.kind = static_cast<LoginFault::Kind>(chance.below(4)),
                                           .times = static_cast<int>(chance.below(5))});
  }
}

TEST(LoginFaults, EveryStepEndsExactlyOnceAndACancelledOneNever) {
  std::set<std::string> kindsOfEnd;
  base::testing::forSeeds(12, [&](uint64_t seed) {
    World world(seed);
    Phone phone(world);
    base::RandomSource& chance = world.machine.random();
    std::vector<std::string>& ends = phone.session->ends;
    for (int round = 0; round < 20; ++round) {
      ends.clear();
      if (chance.below(2)) strike(world);
      phone.run([&] {
        Phone::begin(*phone.engine);
        ASSERT_EQ(Phone::sendPassword(*phone.engine, world.home.password()), 0);
      });
      for (uint64_t n = chance.below(3); n > 0; --n) {
        world.machine.runFor(base::Millis(chance.below(70)));
        strike(world);
      }
      size_t expected = 1;
      if (chance.below(4) == 0) {
        phone.run([&] {
          phone.engine->resetProtocol();
          expected = ends.size();
        });
      }
      world.machine.runFor(3min);
      ASSERT_EQ(ends.size(), expected) << round;
      kindsOfEnd.insert(ends.begin(), ends.end());
    }
    world.network->setConditions({});
    world.home.loginFaults().clear();
    EXPECT_EQ(phone.logIn(), "success");
  });
  EXPECT_TRUE(kindsOfEnd.contains("success"));
  EXPECT_GT(kindsOfEnd.size(), 1u);
}

}  // namespace
}  // namespace service::testing
