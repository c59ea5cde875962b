#include "base/net/SocketFolder.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <unistd.h>

#include "base/net/LoopbackServer.h"
#include "base/testing/QuietLog.h"
#include "base/testing/TempFolder.h"

namespace base {
namespace {

constexpr uint16_t kPort = 4711;

class SocketFolderTest : public ::testing::Test {
 protected:
  SocketFolderTest() { SocketFolder::use(folder / "sockets"); }
  ~SocketFolderTest() override { SocketFolder::use({}); }

  static bool isReached() { return Connection::open("127.0.0.1", kPort) != nullptr; }

  const testing::QuietLog quiet;
  const testing::TempFolder folder;
};

TEST_F(SocketFolderTest, WhoeverIsAboutToConnectStillFindsItWhenItIsNamedAgain) {
  const PrivateSocket server(folder / "sockets", kPort);
  const sockaddr_in port{.sin_family = AF_INET,
                         .sin_port = htons(kPort),
                         .sin_addr = {htonl(INADDR_LOOPBACK)},
                         .sin_zero = {}};
  const auto address = SocketFolder::insteadOf(reinterpret_cast<const sockaddr&>(port));
  SocketFolder::use(folder / "sockets");
  const int phone = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  EXPECT_EQ(::connect(phone, reinterpret_cast<const sockaddr*>(&*address), sizeof *address), 0);
  ::close(phone);
}

TEST_F(SocketFolderTest, NoAddressOfThisMachineLeadsPastIt) {
  const LoopbackServer other([](Connection&) {});
  for (const char* const address : {"127.0.0.1", "127.0.0.2", "0.0.0.0"}) {
    EXPECT_FALSE(Connection::open(address, other.port())) << address;
  }
}

TEST_F(SocketFolderTest, ADeletedSocketIsMadeAgainAndFoundByThoseThatKnewIt) {
  PrivateSocket server(folder / "sockets", kPort);
  EXPECT_TRUE(isReached());
  for (const char* const deleted : {"sockets/4711", "sockets"}) {
    std::filesystem::remove_all(folder / deleted);
    EXPECT_FALSE(isReached());
    server.restore();
    EXPECT_TRUE(isReached()) << deleted;
  }
}

TEST_F(SocketFolderTest, TouchesNothingButItsOwnSocket) {
  std::filesystem::create_directories(folder / "photos/4711");
  std::filesystem::create_directory_symlink(folder / "photos", folder / "sockets");
  {
    const PrivateSocket server(folder / "sockets", kPort);
    EXPECT_TRUE(isReached());
    std::filesystem::create_directory(folder / "sockets/index");
    // As a server that was killed leaves it.
    std::filesystem::create_hard_link(folder / "sockets/4711", folder / "sockets/4712");
  }
  EXPECT_FALSE(isReached());
  const PrivateSocket other(folder / "sockets", kPort + 1);
  EXPECT_TRUE(std::filesystem::exists(folder / "sockets/index"));
  EXPECT_TRUE(std::filesystem::exists(folder / "photos/4711"));
  EXPECT_THROW(PrivateSocket(folder / "photos", kPort), std::system_error) << "a folder is there";
}

}  // namespace
}  // namespace base
