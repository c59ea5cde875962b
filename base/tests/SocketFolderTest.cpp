#include "base/net/SocketFolder.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <unistd.h>

#include "base/testing/TempFolder.h"

namespace base {
namespace {

TEST(SocketFolder, WhoeverIsAboutToConnectStillFindsItWhenItIsNamedAgain) {
  const testing::TempFolder folder;
  const PrivateSocket server(folder.path(), 4711);
  SocketFolder::use(folder.path());
  const sockaddr_in port{.sin_family = AF_INET,
                         .sin_port = htons(4711),
                         .sin_addr = {htonl(INADDR_LOOPBACK)},
                         .sin_zero = {}};
  const auto address = SocketFolder::insteadOf(reinterpret_cast<const sockaddr&>(port));
  SocketFolder::use(folder.path());
  const int phone = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  EXPECT_EQ(::connect(phone, reinterpret_cast<const sockaddr*>(&*address), sizeof *address), 0);
  ::close(phone);
  SocketFolder::use({});
}

}  // namespace
}  // namespace base
