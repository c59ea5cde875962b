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
  const QuietLog quiet;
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
  const auto answered = [&](const TransferRecorder& request) {
    return base::wait([&] { return ends(request) > 0; }, 20s) && request.successes == 1;
  };

  const auto who = link.ask("zelvar.disk_get.2201",
                            *zelvar::packRequest(nullptr, 2201, zelvar::DiskUserInfoGetMsgReq()));
  ASSERT_TRUE(answered(*who));
  EXPECT_EQ(login->successes, 1);
  zelvar::DiskUserInfoGetMsgRsp user;
  EXPECT_TRUE(zelvar::unpackAnswer(who->received, 2201, user));
  EXPECT_EQ(user.nickname(), "Ada");

  port = nullptr;
  const auto waiting = link.ask("qeltest/echo", "held");
  base::pause(300ms);
  port = std::make_unique<service::AccessPort>(server, notFound, number);
  EXPECT_TRUE(answered(*waiting));
  EXPECT_EQ(waiting->received, "held");
}

}  // namespace
