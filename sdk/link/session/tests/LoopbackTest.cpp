#include <gtest/gtest.h>

#include "base/Wait.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "sdk/link/session/testing/LinkMachine.h"
#include "service/access/AccessPort.h"

namespace {

using namespace std::chrono_literals;

/// The same once without a simulation: real threads, sockets and time.
TEST(Loopback, ASignedInUserIsAnsweredAlsoAfterTheServerCameBack) {
  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  service::Cloud cloud(folder / "cloud");
  cloud.addUser(AccessNetwork::kUser, "Ada");
  service::AccessServer server(cloud, {"sixteen byte key", "a secret of the service"});
  const auto notFound = [](auto&, auto&) { return base::HttpResponse{404, {}, ""}; };
  auto port = std::make_unique<service::AccessPort>(server, notFound);
  const uint16_t number = port->port();

  base::Deployment deployment = AccessNetwork::deployment("127.0.0.1", "");
  deployment.setNumber("access.ports", number);
  const auto phone = std::make_shared<TestPhone>();
  phone->facts = {{"networkstatus", "5"}, {"apn", "4"}, {"wifibssid", "home"}};
  WholeLink link(phone, folder / "phone", deployment);
  const auto login = link.signIn(server.authorise(AccessNetwork::kUser));
  const auto ask = [&](const std::string& command, const std::string& data) {
    const auto arrival = std::make_shared<Arrival>();
    link.send(command, data, arrival);
    return arrival;
  };

  const auto who = ask("zelvar.disk_get.2201",
                       *zelvar::packRequest(nullptr, 2201, zelvar::DiskUserInfoGetMsgReq()));
  ASSERT_TRUE(who->ended.wait(20s));
  zelvar::DiskUserInfoGetMsgRsp user;
  EXPECT_TRUE(zelvar::unpackAnswer(who->data, 2201, user));
  EXPECT_EQ(user.nickname(), "Ada");
  link.onTask([&] { EXPECT_EQ(login->successes, 1); });

  port = nullptr;
  const auto waiting = ask("qeltest/echo", "held");
  base::pause(300ms);
  port = std::make_unique<service::AccessPort>(server, notFound, number);
  ASSERT_TRUE(waiting->ended.wait(20s));
  EXPECT_EQ(waiting->data, "held");
}

}  // namespace
