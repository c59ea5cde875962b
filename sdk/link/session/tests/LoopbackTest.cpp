#include <gtest/gtest.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include "base/Wait.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "sdk/link/session/QelHTTPConnection.h"
#include "sdk/link/session/QelTcpConnection.h"
#include "sdk/link/session/testing/LinkMachine.h"
#include "service/access/PhoneProtocols.h"

namespace {

using namespace std::chrono_literals;

/// The same once without a simulation: real threads, sockets and time.
TEST(Loopback, ASignedInUserIsAnsweredAlsoAfterTheServerCameBack) {
  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  service::Cloud cloud(folder / "cloud");
  cloud.addUser(AccessNetwork::kUser, "Ada");
  service::AccessServer server(cloud, {"sixteen byte key", "a secret of the service"});
  service::PhoneProtocols protocols(server, [](auto&, auto&) { return base::HttpResponse{404}; });
  const auto serve = [&](base::Connection& peer) { protocols.serve(peer); };
  const base::HeldPort held;
  auto port = std::make_unique<base::LoopbackServer>(serve, base::HeldPort(held.port()));

  base::Deployment deployment = AccessNetwork::deployment("127.0.0.1", "");
  deployment.setNumber("access.ports", held.port());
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
  EXPECT_TRUE(zelvar::unpackResponse(who->data, 2201, user));
  EXPECT_EQ(user.nickname(), "Ada");
  link.onTask([&] { EXPECT_EQ(login->successes, 1); });

  port = nullptr;
  const auto waiting = ask("qeltest/echo", "held");
  ASSERT_TRUE(base::wait(
      [&] {
        bool isAvailable = true;
        link.onTask([&] { isAvailable = link.sessions->isAvaliable(); });
        return !isAvailable;
      },
      20s));
  port = std::make_unique<base::LoopbackServer>(serve, base::HeldPort(held.port()));
  ASSERT_TRUE(waiting->ended.wait(20s));
  EXPECT_EQ(waiting->data, "held");
}

TEST(Loopback, SegmentsAreSmallOnWifiAlone) {
  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  std::atomic<int> size = 0;
  const base::LoopbackServer server([&](base::Connection& peer) {
    int used = 0;
    socklen_t length = sizeof used;
    getsockopt(peer.descriptor(), IPPROTO_TCP, TCP_MAXSEG, &used, &length);
    size = used;
    peer.readSome();
  });
  const auto phone = std::make_shared<TestPhone>();
  phone->facts = {{"networkstatus", "5"}, {"apn", "4"}, {"wifibssid", "home"}};
  WholeLink link(phone, folder.path(), AccessNetwork::deployment("127.0.0.1", ""));
  /// Of the segments that the server may send over a new connection.
  const auto segmentSize = [&](QelProtocol protocol) {
    std::shared_ptr<QelConnectionBase> connection;
    size = 0;
    link.onTask([&] {
      if (protocol == QelProtocol::Tcp) {
        const auto tcp = std::make_shared<QelTcpConnection>(&link.context);
        tcp->connect("127.0.0.1", server.port(), 5s);
        connection = tcp;
      } else {
        const auto http = std::make_shared<QelHTTPConnection>(&link.context);
        http->connect("127.0.0.1", server.port());
        connection = http;
      }
      const auto frame = std::make_shared<QelData>();
      frame->data = "a frame";
      connection->send(frame, 1, 1, 5s);
    });
    EXPECT_TRUE(base::wait([&] { return size > 0; }, 5s));
    link.onTask([&] { connection = nullptr; });
    return size.load();
  };
  for (const QelProtocol protocol : {QelProtocol::Tcp, QelProtocol::Http}) {
    phone->facts["networkstatus"] = "5";
    EXPECT_LE(segmentSize(protocol), 1424) << ToString(protocol);
    phone->facts["networkstatus"] = "4";
    EXPECT_GT(segmentSize(protocol), 1424) << ToString(protocol);
  }
}

}  // namespace
